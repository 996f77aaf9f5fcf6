import { VrelDevice } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { type ThemeMode, useThemeStore } from '@/store/useThemeStore';

/** Tells the phone shell which theme the user picked, now and whenever it changes. */
export function pushThemeToShell(): void {
  if (!isAndroidShell) return;
  const send = (mode: ThemeMode) => {
    VrelDevice.setThemeMode({ mode }).catch((error: unknown) => {
      console.warn('[shell-theme] setThemeMode failed', mode, error);
    });
  };
  send(useThemeStore.getState().mode);
  useThemeStore.subscribe(({ mode }, previous) => {
    if (mode !== previous.mode) send(mode);
  });
}
