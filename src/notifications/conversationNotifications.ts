import { isAndroidShell, isDesktopShell } from '@/base/runtime';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { t } from '@/i18n/i18n';
import { IMSDK } from '@/im/imsdk';
import { latestMessageOf } from '@/im/latestMessage';
import type { ImConversation, ImMessage } from '@/im/types';
import { messagePreviewText } from '@/messages/previewText';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import { clearDesktopNotification, showInDesktopShell } from './desktopShell';
import { retractConversationNotification } from './serviceWorkerBridge';

const LIST_WAIT_MS = 2000;

/** `text` is what the newest message says, `count` how many messages the notification stands for. */
export function notificationBody(text: string, count: number, showDetail: boolean): string {
  const body = text || t('messageDescription.newMessagePush');
  if (showDetail) return count > 1 ? t('messageDescription.pushMergedBody', { count, body }) : body;
  return count > 1
    ? t('messageDescription.notificationHiddenBodyMerged', { count })
    : t('messageDescription.notificationHiddenBody');
}

function unreadCountOf(conversation: ImConversation | undefined): number {
  const count = Number(conversation?.unreadCount);
  return Number.isFinite(count) && count > 0 ? Math.floor(count) : 0;
}

/** What a conversation's notification still has to tell. */
export function retractInfoOf(conversation: ImConversation | undefined): { remaining: number; latest?: ImMessage } {
  const remaining = unreadCountOf(conversation);
  return remaining === 0 ? { remaining } : { remaining, latest: latestMessageOf(conversation) };
}

const listedConversation = (conversationID: string) =>
  useConversationStore.getState().conversationList.find((listed) => listed.conversationID === conversationID);

const reflects = (conversation: ImConversation | undefined, { clientMsgID, sendTime }: ImMessage) =>
  conversation !== undefined &&
  ((clientMsgID !== '' && conversation.latestMsg.includes(clientMsgID)) ||
    (conversation.latestMsgSendTime ?? 0) > (sendTime ?? 0));

/** Calls back once with the conversation as it is when the list knows the message, at the latest after two seconds. */
export function awaitConversationUpdate(
  conversationID: string,
  message: ImMessage,
  callback: (conversation: ImConversation | undefined) => void,
): void {
  const current = listedConversation(conversationID);
  if (reflects(current, message)) {
    callback(current);
    return;
  }
  const finish = () => {
    stop();
    clearTimeout(timer);
    callback(listedConversation(conversationID));
  };
  const stop = useConversationStore.subscribe(() => {
    if (reflects(listedConversation(conversationID), message)) finish();
  });
  const timer = setTimeout(finish, LIST_WAIT_MS);
}

const titleOf = (conversation: ImConversation | undefined) =>
  conversation?.showName || t('messageDescription.newMessagePush');

const mayNotify = () => typeof Notification === 'undefined' || Notification.permission === 'granted';

/** Tells of a new message in the desktop shell, which has no pushes. */
export function showDesktopNotification(options: {
  conversationID: string;
  message: ImMessage;
  showMessageDetail: boolean;
}): void {
  const { conversationID, message, showMessageDetail } = options;
  if (!isDesktopShell || !conversationID || !mayNotify()) return;
  awaitConversationUpdate(conversationID, message, (conversation) => {
    const count = Math.max(1, unreadCountOf(conversation));
    const body = notificationBody(messagePreviewText(message), count, showMessageDetail);
    void showInDesktopShell({ conversationID, title: titleOf(conversation), body });
  });
}

/** Nothing of the conversation is unread any more. */
export async function clearConversationNotification(conversationID: string): Promise<void> {
  if (isDesktopShell) await clearDesktopNotification(conversationID);
  // The phone shell's own side keeps its notifications.
  else if (!isAndroidShell) await retractConversationNotification(conversationID, 0, '');
}

/** Brings a conversation's notification up to date after messages were read or have disappeared. */
export async function updateConversationNotification(conversationID: string): Promise<void> {
  if (!conversationID || isAndroidShell) return;
  const conversation = await fetchConversation(conversationID);
  const { remaining, latest } = retractInfoOf(conversation);
  const latestText = latest ? messagePreviewText(latest) : '';
  if (remaining === 0) {
    await clearConversationNotification(conversationID);
  } else if (!isDesktopShell) {
    await retractConversationNotification(conversationID, remaining, latestText);
  } else {
    const { showMessageDetail } = useUserStore.getState().appSettings;
    const body = notificationBody(latestText, remaining, showMessageDetail);
    await showInDesktopShell({ conversationID, title: titleOf(conversation), body, refreshOnly: true });
  }
}

async function fetchConversation(conversationID: string): Promise<ImConversation | undefined> {
  try {
    return (await IMSDK.getMultipleConversation([conversationID])).data[0];
  } catch (error) {
    diagLog(`notificationRetract: getMultipleConversation failed: ${describeError(error)}`, 'warn');
    return undefined;
  }
}
