import { openGroupConversation } from '@/conversations/openChat';
import { showRelationFailure } from './relationFailure';

/** Opens the chat of a group, or says why it does not open. */
export const enterGroupChat = (groupID: string): Promise<void> =>
  openGroupConversation(groupID).catch((error) => showRelationFailure('opening a group', error));
