import { apiBase } from '@/base/config';
import { isAndroidShell, isDesktopShell } from '@/base/runtime';
import { businessApi } from './client';
import { getChatToken } from './credentials';

const canUseWebPush = () =>
  typeof navigator !== 'undefined' &&
  'serviceWorker' in navigator &&
  'PushManager' in globalThis &&
  !isAndroidShell &&
  !isDesktopShell;

/** Tells the server where to push while no page is open. Never fails: without permission or a key there is no push. */
export async function subscribeWebPush(): Promise<void> {
  if (!canUseWebPush() || typeof Notification === 'undefined' || Notification.permission !== 'granted') return;
  try {
    const { pushManager } = await navigator.serviceWorker.ready;
    const subscription = (await pushManager.getSubscription()) ?? (await subscribeAt(pushManager));
    const { endpoint, keys } = subscription?.toJSON() ?? {};
    if (!endpoint || !keys || !getChatToken()) return;
    await businessApi.post('/push/subscribe', { endpoint, keys, ua: navigator.userAgent });
  } catch {
    // Push is an extra: the next sign-in announces the subscription again.
  }
}

/** Ends the pushes to this browser, on the server as far as it can be reached. Never fails. */
export async function unsubscribeWebPush(): Promise<void> {
  if (!canUseWebPush()) return;
  try {
    const registration = await navigator.serviceWorker.getRegistration();
    const subscription = await registration?.pushManager.getSubscription();
    if (!subscription) return;
    const { endpoint } = subscription;
    const told = getChatToken() && businessApi.post('/push/unsubscribe', { endpoint }).catch(() => undefined);
    // At once: the server may take its time, and the person may close the app.
    await subscription.unsubscribe();
    await told;
  } catch {
    // Nothing left to end.
  }
}

async function subscribeAt(pushManager: PushManager): Promise<PushSubscription | null> {
  const answer = await fetch(`${apiBase}/push/vapid_public_key`);
  const { data }: { data?: { publicKey?: string } } = await answer.json();
  if (!data?.publicKey) return null;
  return pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: bytesOf(data.publicKey) });
}

function bytesOf(urlSafeBase64: string): Uint8Array<ArrayBuffer> {
  const binary = atob(urlSafeBase64.replaceAll('-', '+').replaceAll('_', '/'));
  return Uint8Array.from(binary, (char) => char.charCodeAt(0));
}
