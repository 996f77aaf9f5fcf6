import { AppPlugin } from './plugins';
import { isAndroidShell } from './runtime';

/** Runs the handler whenever the phone shell brings the app back to the front; gives the function that stops it. */
export function onAppResume(handler: () => void): () => void {
  if (!isAndroidShell) return () => {};
  const listening = AppPlugin.addListener('resume', handler).catch(() => undefined);
  return () => void listening.then((listener) => listener?.remove());
}

/** Runs the handler whenever the page can be seen again; gives the function that stops it. */
export function onPageVisible(handler: () => void): () => void {
  const look = () => {
    if (document.visibilityState === 'visible') handler();
  };
  document.addEventListener('visibilitychange', look);
  return () => document.removeEventListener('visibilitychange', look);
}

/** Moves the app to the background; outside the phone shell there is nothing to minimise. */
export function minimizeShellApp(): void {
  if (isAndroidShell) AppPlugin.minimizeApp().catch(() => {});
}
