import { create } from 'zustand';
import { onLocalChange, readLocal, writeLocal } from '@/base/storage';

const THEME_KEY = 'vrel.theme';

export type ThemeMode = 'light' | 'dark';

interface ThemeState {
  mode: ThemeMode;
  setDarkMode(on: boolean): void;
}

function applyTheme(mode: ThemeMode): void {
  if (typeof document === 'undefined') return;
  document.documentElement.classList.toggle('dark', mode === 'dark');
  document.documentElement.style.colorScheme = mode;
}

const readMode = (): ThemeMode => (readLocal(THEME_KEY) === 'dark' ? 'dark' : 'light');

export const useThemeStore = create<ThemeState>()(() => ({
  mode: readMode(),
  setDarkMode: (on) => void writeLocal(THEME_KEY, on ? 'dark' : 'light'),
}));

applyTheme(useThemeStore.getState().mode);
useThemeStore.subscribe(({ mode }) => applyTheme(mode));
onLocalChange(
  () => THEME_KEY,
  () => useThemeStore.setState({ mode: readMode() }),
);
