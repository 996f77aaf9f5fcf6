import { diagLog } from '@/diagnostics/diagLog';
import { useConversationStore } from '@/store/useConversationStore';

/** A conversation that is gone is no longer the open one; the page itself stays where it is. */
export function leaveConversation(conversationID: string): void {
  const { currentConversation, updateCurrentConversation } = useConversationStore.getState();
  if (!conversationID || currentConversation?.conversationID !== conversationID) return;
  diagLog(`leaveConversation ${conversationID}`);
  updateCurrentConversation();
}
