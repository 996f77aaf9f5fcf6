import type { ImConversation } from '@/im/types';
import { clearStoredConversation, useMessageStore } from '@/messages/useMessageStore';
import { clearConversationNotification } from '@/notifications/conversationNotifications';
import { useConversationStore } from '@/store/useConversationStore';

export function onConversationsChanged(changed: ImConversation[]): void {
  useConversationStore.getState().updateConversationList(changed, 'filter');
  clearReadNotifications(changed);
  // The history may have been cleared on another device.
  for (const { conversationID, minSeq } of changed) clearStoredConversation(conversationID, minSeq - 1);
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
