import { create } from 'zustand';
import { readLocal, writeLocal } from '@/base/storage';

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

export const useThemeStore = create<ThemeState>()((set) => ({
  mode: readLocal(THEME_KEY) === 'dark' ? 'dark' : 'light',
  setDarkMode: (on) => {
    const mode = on ? 'dark' : 'light';
    writeLocal(THEME_KEY, mode);
    applyTheme(mode);
    set({ mode });
  },
}));

applyTheme(useThemeStore.getState().mode);
