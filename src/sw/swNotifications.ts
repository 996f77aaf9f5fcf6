import { createLane } from '@/base/lane';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { type PushEvent, scope, type WindowClient, warn } from './swScope';
import { readDisplayName, readLocale, readShowDetail, savePendingNavigation } from './swState';
import { type SwTexts, textsOf } from './swTexts';

/** The app may live in a subfolder. */
const addressOf = (path: string) => new URL(path, scope.registration.scope).href;
const iconOf = () => addressOf('pwa-192.png');
const PROBE_TIMEOUT_MS = 300;
const ALL_PROBES_TIMEOUT_MS = 350;
/** These push services let a worker show nothing while a page is visible. */
const MAY_STAY_SILENT = ['googleapis.com', 'notify.windows.com'];

interface PushData {
  conversationID?: string;
  senderID?: string;
  titleI18nKey?: string;
  text?: string;
  customType?: number | string;
  contentType?: number;
  url?: string;
  /** no message yet: a call that rings, and leaves one if it is missed */
  isRinging?: boolean;
  /** how many messages a shown notification stands for */
  mergedCount?: number;
}

interface PushPayload {
  title?: string;
  body?: string;
  badge?: number;
  data?: PushData;
}

/** Not in the project's types of a page's notifications. */
type ShownOptions = NotificationOptions & { renotify: boolean };

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
const tagOf = (conversationID: unknown) => `conv-${isText(conversationID) ? conversationID : 'general'}`;
const dataOf = ({ data }: Notification) => (data ?? {}) as PushData;
const countOf = (notification: Notification) => {
  const { mergedCount: count = 0, isRinging } = dataOf(notification);
  return (count > 0 ? count : 1) - (isRinging ? 1 : 0);
};

function readPayload({ data }: PushEvent): PushPayload {
  try {
    return (data?.json() ?? {}) as PushPayload;
  } catch {
    return { body: data?.text() };
  }
}

async function titleOf({ title }: PushPayload, data: PushData, texts: SwTexts): Promise<string> {
  if (data.senderID === OFFICIAL_ACCOUNT_ID) return texts.officialAccountName;
  const name = isText(data.senderID) ? await readDisplayName(data.senderID) : '';
  if (name) return name;
  return data.titleI18nKey !== 'newMessagePush' && isText(title) ? title : texts.fallback;
}

function messageOf({ body }: PushPayload, data: PushData, texts: SwTexts): string {
  const { text, customType, contentType } = data;
  if (isText(text)) return text;
  const custom = customType === undefined || customType === null ? '' : texts.ofCustomType(String(customType));
  return custom || texts.ofContentType(String(contentType)) || (isText(body) ? body : '') || texts.fallback;
}

async function shownNotifications(tag: string): Promise<Notification[]> {
  try {
    return await scope.registration.getNotifications({ tag });
  } catch (error) {
    warn('getNotifications failed:', error);
    return [];
  }
}

/** Gives how many messages the closed notifications stood for. */
async function closeByTag(tag: string): Promise<number> {
  const shown = await shownNotifications(tag);
  for (const notification of shown) notification.close();
  return shown.reduce((sum, notification) => sum + countOf(notification), 0);
}

export const closeConversationNotifications = (conversationID: string) => closeByTag(tagOf(conversationID));

const after = <T>(ms: number, value: T) => new Promise<T>((resolve) => setTimeout(() => resolve(value), ms));

interface PageAnswer {
  visible: boolean;
  conversationID: string;
}
const NOT_VISIBLE: PageAnswer = { visible: false, conversationID: '' };

function askPage(page: WindowClient): Promise<PageAnswer> {
  const { port1, port2 } = new MessageChannel();
  const answer = new Promise<PageAnswer>((resolve) => {
    port1.onmessage = ({ data }: MessageEvent<Partial<PageAnswer> | null>) =>
      resolve({
        visible: data?.visible === true,
        conversationID: isText(data?.conversationID) ? data.conversationID : '',
      });
    page.postMessage({ type: 'VREL_FG_PROBE' }, [port2]);
  });
  return Promise.race([answer, after(PROBE_TIMEOUT_MS, NOT_VISIBLE)]);
}

/** Whether somebody looks at the app, and at which conversations. */
async function probePages(): Promise<{ isVisible: boolean; conversationIDs: string[] }> {
  const startedAt = Date.now();
  let answers: PageAnswer[] = [];
  try {
    const pages = await scope.clients.matchAll({ type: 'window', includeUncontrolled: true });
    answers = await Promise.race([Promise.all(pages.map(askPage)), after(ALL_PROBES_TIMEOUT_MS, [])]);
  } catch (error) {
    warn('fg probe failed:', error);
  }
  const visible = answers.filter((answer) => answer.visible);
  const conversationIDs = visible.map(({ conversationID }) => conversationID).filter(Boolean);
  const took = Date.now() - startedAt;
  console.log(`[SW] fg probe: visible=${visible.length > 0 ? 1 : 0} conv=[${conversationIDs.join(',')}] in ${took}ms`);
  return { isVisible: visible.length > 0, conversationIDs };
}

async function maySkipNotification(): Promise<boolean> {
  try {
    const subscription = await scope.registration.pushManager.getSubscription();
    const host = subscription ? new URL(subscription.endpoint).hostname : '';
    return MAY_STAY_SILENT.some((domain) => host === domain || host.endsWith(`.${domain}`));
  } catch (error) {
    warn('endpoint check failed, fallback to must-show:', error);
    return false;
  }
}

async function setBadge(count: unknown): Promise<void> {
  if (typeof count !== 'number') return;
  try {
    await navigator.setAppBadge?.(count);
  } catch (error) {
    warn('set badge failed:', error);
  }
}

/** A phone that comes online gets its pushes at once: handled side by side, each would count only itself. */
const inTurn = createLane();

export const handlePush = (event: PushEvent) => inTurn(() => showPush(event));

/** Shows one notification per conversation, whatever the number of its new messages. */
async function showPush(event: PushEvent): Promise<void> {
  const payload = readPayload(event);
  const data = payload.data ?? {};
  const texts = textsOf(await readLocale());
  const title = await titleOf(payload, data, texts);
  const { isVisible, conversationIDs } = await probePages();
  // A visible page keeps the badge itself, and may have read the message before this push came.
  if (!isVisible) await setBadge(payload.badge);
  const tag = tagOf(data.conversationID);
  const mergedCount = (await closeByTag(tag)) + 1;
  const options: ShownOptions = {
    body: texts.body(messageOf(payload, data, texts), mergedCount, await readShowDetail()),
    icon: iconOf(),
    badge: iconOf(),
    tag,
    data: { ...data, mergedCount },
    renotify: true,
    silent: isVisible,
    requireInteraction: false,
  };
  if (isVisible && (await maySkipNotification())) {
    console.log(`[SW] foreground suppressed (chromium): ${tag}`);
    return;
  }
  await scope.registration.showNotification(title, options);
  if (!isVisible || !isText(data.conversationID) || !conversationIDs.includes(data.conversationID)) return;
  console.log(`[SW] reading this conversation, collapse away: ${tag}`);
  await closeByTag(tag);
}

/** Messages were read or have disappeared: the notification stands for what is left. */
export const retractNotification = (conversationID: string, remaining: number, latestText: string) =>
  inTurn(() => rebuildNotification(conversationID, remaining, latestText));

async function rebuildNotification(conversationID: string, remaining: number, latestText: string): Promise<void> {
  const tag = tagOf(conversationID);
  const shown = await shownNotifications(tag);
  const last = shown.at(-1);
  if (!last) return;
  const count = Math.min(Math.max(0, Math.floor(remaining)), countOf(last));
  if (count > 0) {
    try {
      const texts = textsOf(await readLocale());
      const options: ShownOptions = {
        body: texts.body(latestText || texts.fallback, count, await readShowDetail()),
        icon: iconOf(),
        badge: iconOf(),
        tag,
        data: { ...dataOf(last), mergedCount: count },
        renotify: false,
        silent: true,
      };
      await scope.registration.showNotification(last.title, options);
      return;
    } catch (error) {
      warn('retract: rebuild failed, closing:', error);
    }
  }
  await closeByTag(tag);
}

/** Brings a page to the front, or opens one; it asks for the conversation itself. */
export async function handleNotificationClick(notification: Notification): Promise<void> {
  notification.close();
  const { conversationID, url } = dataOf(notification);
  if (isText(conversationID)) await savePendingNavigation(conversationID);
  try {
    const pages = await scope.clients.matchAll({ type: 'window', includeUncontrolled: true });
    const page = pages.find((candidate) => candidate.focus);
    if (page) {
      page.postMessage({ type: 'VREL_NOTIFICATION_CLICK', conversationID });
      await page.focus?.();
      return;
    }
  } catch (error) {
    warn('notificationclick focus failed:', error);
  }
  const chat = isText(conversationID) ? `#/chat/${encodeURIComponent(conversationID)}` : '';
  try {
    await scope.clients.openWindow?.(addressOf(chat || (isText(url) ? url.replace(/^\/+/, '') : '')));
  } catch (error) {
    warn('notificationclick open failed:', error);
  }
}
