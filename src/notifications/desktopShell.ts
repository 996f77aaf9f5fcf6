import { desktopInvoke, onDesktopEvent } from '@/base/desktopIpc';
import { isDesktopShell } from '@/base/runtime';
import { describeError, diagLog } from '@/diagnostics/diagLog';

interface DesktopNotification {
  conversationID: string;
  title: string;
  body: string;
  /** only brings a notification up to date that is still shown */
  refreshOnly?: true;
}

async function invokeQuietly(step: string, channel: string, payload: unknown): Promise<void> {
  if (!isDesktopShell) return;
  try {
    await desktopInvoke(channel, payload);
  } catch (error) {
    diagLog(`electronNotify: ${step} failed: ${describeError(error)}`, 'warn');
  }
}

export const showInDesktopShell = (notification: DesktopNotification) =>
  invokeQuietly(notification.refreshOnly ? 'refresh' : 'show', 'notification:show', notification);

export async function clearDesktopNotification(conversationID: string): Promise<void> {
  if (conversationID) await invokeQuietly('clear', 'notification:clear', conversationID);
}

export const setDesktopBadge = (count: number) => invokeQuietly('setBadge', 'notification:setBadge', count);

export const subscribeDesktopNotificationClick = (listener: (conversationID: string) => void): (() => void) =>
  onDesktopEvent('notification:click', (conversationID) => {
    if (typeof conversationID === 'string' && conversationID) listener(conversationID);
  });
