import { phoneShell } from './plugins';

type ShellRuntime = 'android-shell' | 'ios-pwa' | 'ios-browser' | 'web';

const hasPage = typeof window !== 'undefined';
const nativePlatform = () => {
  try {
    return phoneShell()?.getPlatform?.();
  } catch {
    return undefined;
  }
};

/** The page runs as an app of its own, started from the home screen. */
export const isStandalone = () =>
  hasPage &&
  ((navigator as { standalone?: boolean }).standalone === true ||
    window.matchMedia?.('(display-mode: standalone)').matches === true);

function detectRuntime(): ShellRuntime {
  if (nativePlatform() === 'android') return 'android-shell';
  if (hasPage && /iphone|ipad|ipod/i.test(navigator.userAgent)) return isStandalone() ? 'ios-pwa' : 'ios-browser';
  return 'web';
}

/** What the page runs in: fixed for its life. */
export const shellRuntime: ShellRuntime = detectRuntime();
export const isAndroidShell = shellRuntime === 'android-shell';
export const isIos = shellRuntime === 'ios-pwa' || shellRuntime === 'ios-browser';

interface DesktopShell {
  ipcInvoke(channel: string, ...args: unknown[]): Promise<unknown>;
  subscribe(channel: string, handler: (payload: unknown) => void): () => void;
  getPlatform?(): number;
  getDataPath?(name: string): string;
  getPathForFile?(file: File): string | undefined;
  /** gives the path of the copy */
  saveFileToDisk?(request: { file: File; sync: boolean }): Promise<string | undefined>;
}
interface DesktopImBridge {
  imMethodsInvoke(method: string, ...args: unknown[]): Promise<unknown>;
  subscribe?(channel: string, handler: (...args: unknown[]) => void): () => void;
}

declare global {
  var electronAPI: DesktopShell | undefined;
  var imRenderApi: DesktopImBridge | undefined;
}

export const desktopShell = (): DesktopShell | undefined => globalThis.electronAPI;
export const desktopImBridge = (): DesktopImBridge | undefined =>
  typeof globalThis.imRenderApi?.imMethodsInvoke === 'function' ? globalThis.imRenderApi : undefined;
export const isDesktopShell = desktopShell() !== undefined || desktopImBridge() !== undefined;

/** The phone shell brings a message core of its own. */
export function hasNativeImPlugin(): boolean {
  try {
    const shell = phoneShell();
    return shell?.isNativePlatform?.() === true && shell.isPluginAvailable?.('VrelImSdk') === true;
  } catch {
    return false;
  }
}
