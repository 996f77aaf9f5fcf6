import { getSnapshotUnreadTotal } from '@/im/session/conversationSnapshot';
import { totalUnreadOf } from '@/notifications/badges';
import { useConversationStore } from '@/store/useConversationStore';

/** The number on the chats tab; until the list has loaded, the one that was stored with the last session's list. */
export const useChatsUnreadTotal = (): number =>
  useConversationStore(({ conversationList, conversationListLoaded }) => {
    const stored = conversationListLoaded ? null : getSnapshotUnreadTotal();
    return stored ?? totalUnreadOf(conversationList);
  });
