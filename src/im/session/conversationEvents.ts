import { latestMessageOf } from '@/im/latestMessage';
import type { ImConversation } from '@/im/types';
import { clearStoredConversation, useMessageStore } from '@/messages/useMessageStore';
import { clearConversationNotification } from '@/notifications/conversationNotifications';
import { useConversationStore } from '@/store/useConversationStore';
import { resyncActiveConversationIfStale } from './openChatCatchUp';

const RESYNC_DELAY_MS = 600;

export function onConversationsChanged(changed: ImConversation[]): void {
  useConversationStore.getState().updateConversationList(changed, 'filter');
  clearReadNotifications(changed);
  // The history may have been cleared on another device.
  for (const { conversationID, minSeq } of changed) clearStoredConversation(conversationID, minSeq - 1);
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
