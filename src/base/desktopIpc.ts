import { desktopShell } from './runtime';

/** Calls the desktop shell; rejects outside it. */
export async function desktopInvoke(channel: string, ...args: unknown[]): Promise<unknown> {
  const shell = desktopShell();
  if (!shell) throw new Error(`no desktop shell for ${channel}`);
  return shell.ipcInvoke(channel, ...args);
}

/** Gives the function that stops listening. */
export const onDesktopEvent = (channel: string, handler: (payload: unknown) => void): (() => void) =>
  desktopShell()?.subscribe(channel, handler) ?? (() => {});
