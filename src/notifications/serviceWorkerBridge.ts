import { isAndroidShell, isDesktopShell } from '@/base/runtime';
import { raceWithDefault } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { i18n } from '@/i18n/i18n';

export const SW_DISPLAY_NAMES_LIMIT = 200;
const WORKER_WAIT_MS = 2000;

type PageMessage =
  | { type: 'VREL_SET_LOCALE'; locale: string }
  | { type: 'VREL_SET_SHOW_DETAIL'; showDetail: boolean }
  | { type: 'VREL_SET_DISPLAY_NAMES'; displayNames: Record<string, string> }
  | { type: 'VREL_RETRACT_CONVERSATION_NOTIFICATION'; conversationID: string; remaining: number; latestText: string }
  | { type: 'VREL_CLAIM_PENDING_NAV' };

const hasServiceWorkers = () => typeof navigator !== 'undefined' && 'serviceWorker' in navigator && !isDesktopShell;

async function getActiveServiceWorker(): Promise<ServiceWorker | null> {
  if (!hasServiceWorkers()) return null;
  try {
    const { controller, ready } = navigator.serviceWorker;
    if (controller) return controller;
    return (await raceWithDefault(ready, WORKER_WAIT_MS, null))?.active ?? null;
  } catch (error) {
    diagLog(`swBridge: get worker failed: ${describeError(error)}`, 'warn');
    return null;
  }
}

async function postToServiceWorker(message: PageMessage): Promise<void> {
  const worker = await getActiveServiceWorker();
  try {
    worker?.postMessage(message);
  } catch (error) {
    diagLog(`swBridge: post failed: ${describeError(error)}`, 'warn');
  }
}

/** What the worker has to know for its notifications. The first one is ready only long after the page has started. */
async function informServiceWorker(message: PageMessage): Promise<void> {
  // The phone shell has no worker: one would be waited for in vain.
  if (!hasServiceWorkers() || isAndroidShell) return;
  await navigator.serviceWorker.ready;
  await postToServiceWorker(message);
}

/** The conversation whose notification was clicked, or ''; the worker gives it away once. */
export async function claimPendingNavigation(): Promise<string> {
  const worker = await getActiveServiceWorker();
  if (!worker) return '';
  const { port1, port2 } = new MessageChannel();
  try {
    const reply = new Promise<string>((resolve) => {
      port1.onmessage = ({ data }: MessageEvent<{ conversationID?: unknown } | null>) =>
        resolve(typeof data?.conversationID === 'string' ? data.conversationID : '');
    });
    worker.postMessage({ type: 'VREL_CLAIM_PENDING_NAV' } satisfies PageMessage, [port2]);
    return await raceWithDefault(reply, WORKER_WAIT_MS, '');
  } catch (error) {
    diagLog(`swBridge: claim pending nav failed: ${describeError(error)}`, 'warn');
    return '';
  } finally {
    port1.close();
  }
}

/** Tells the worker the app's language, now and whenever it changes; gives the function that stops it. */
export function syncLocaleToServiceWorker(): () => void {
  const post = () => void informServiceWorker({ type: 'VREL_SET_LOCALE', locale: i18n.language });
  post();
  i18n.on('languageChanged', post);
  return () => i18n.off('languageChanged', post);
}

export const postShowDetailToServiceWorker = (showDetail: boolean) =>
  informServiceWorker({ type: 'VREL_SET_SHOW_DETAIL', showDetail });

export const postDisplayNamesToServiceWorker = (displayNames: Record<string, string>) =>
  informServiceWorker({ type: 'VREL_SET_DISPLAY_NAMES', displayNames });

/** Brings a conversation's notification down to the messages that are still unread. */
export async function retractConversationNotification(
  conversationID: string,
  remaining: number,
  latestText: string,
): Promise<void> {
  if (!conversationID) return;
  await postToServiceWorker({
    type: 'VREL_RETRACT_CONVERSATION_NOTIFICATION',
    conversationID,
    remaining,
    latestText,
  });
}

/** Takes away everything that is still shown: it belongs to a user who has signed out. Never fails. */
export async function closeShownNotifications(): Promise<void> {
  if (!hasServiceWorkers()) return;
  try {
    const registration = await navigator.serviceWorker.getRegistration();
    for (const notification of (await registration?.getNotifications()) ?? []) notification.close();
  } catch (error) {
    diagLog(`swBridge: close notifications failed: ${describeError(error)}`, 'warn');
  }
}
