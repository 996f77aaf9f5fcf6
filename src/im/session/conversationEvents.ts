import { IMSDK } from '@/im/imsdk';
import { latestMessageOf } from '@/im/latestMessage';
import { type ImConversation, type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { useMessageStore } from '@/messages/useMessageStore';
import { clearConversationNotification } from '@/notifications/conversationNotifications';
import { useConversationStore } from '@/store/useConversationStore';
import { selfUserID } from '@/store/useUserStore';
import { resyncActiveConversationIfStale } from './openChatCatchUp';

const RESYNC_DELAY_MS = 600;

const isAcknowledged = (message: ImMessage | undefined) =>
  message !== undefined && (message.seq > 0 || message.status === MESSAGE_STATUS.sent);

/** Who answers in a chat has read it, on whatever device that was. */
export function conversationsReadByOwnSend(changed: readonly ImConversation[]): ImConversation[] {
  const selfID = selfUserID();
  if (!selfID) return [];
  const { conversationList, unlisted } = useConversationStore.getState();
  const known = new Map(conversationList.map((listed) => [listed.conversationID, listed]));
  return changed.filter((conversation) => {
    const { conversationID, unreadCount } = conversation;
    if (conversationID === useMessageStore.getState().activeConversationID || !(unreadCount > 0)) return false;
    const latest = latestMessageOf(conversation);
    if (!latest?.clientMsgID || latest.sendID !== selfID || !isAcknowledged(latest)) return false;
    const before = latestMessageOf(known.get(conversationID) ?? unlisted[conversationID]);
    return before?.clientMsgID !== latest.clientMsgID || !isAcknowledged(before);
  });
}

export function onConversationsChanged(changed: ImConversation[]): void {
  const readIDs = new Set(conversationsReadByOwnSend(changed).map(({ conversationID }) => conversationID));
  const list = changed.map((conversation) =>
    readIDs.has(conversation.conversationID) ? { ...conversation, unreadCount: 0 } : conversation,
  );
  useConversationStore.getState().updateConversationList(list, 'filter');
  // A failure corrects itself: the next change brings the true count.
  for (const conversationID of readIDs) IMSDK.markConversationMessageAsRead(conversationID).catch(() => undefined);
  clearReadNotifications(list);
  for (const conversation of changed) scheduleResync(conversation);
}

/** What was read on another device needs no notification here; the open chat clears its own. */
function clearReadNotifications(conversations: readonly ImConversation[]): void {
  const openID = useMessageStore.getState().activeConversationID;
  for (const { conversationID, unreadCount } of conversations) {
    if (unreadCount === 0 && conversationID !== openID) void clearConversationNotification(conversationID);
  }
}

export const onNewConversations = (conversations: ImConversation[]): void =>
  useConversationStore.getState().updateConversationList(conversations, 'push');

const resyncTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** The message itself normally arrives right after its conversation. */
function scheduleResync(conversation: ImConversation): void {
  const { conversationID } = conversation;
  if (conversationID !== useMessageStore.getState().activeConversationID) return;
  const latestID = latestMessageOf(conversation)?.clientMsgID ?? '';
  clearTimeout(resyncTimers.get(conversationID));
  const resync = () => {
    resyncTimers.delete(conversationID);
    void resyncActiveConversationIfStale(conversationID, latestID);
  };
  resyncTimers.set(conversationID, setTimeout(resync, RESYNC_DELAY_MS));
}
