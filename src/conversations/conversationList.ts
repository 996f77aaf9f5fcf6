import { totalUnreadOf } from '@/notifications/badges';
import { useConversationStore } from '@/store/useConversationStore';

/** The number on the chats tab. */
export const useChatsUnreadTotal = (): number =>
  useConversationStore(({ conversationList }) => totalUnreadOf(conversationList));
