import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { SESSION_TYPE, type SessionType } from '@/im/types';

export type ChatKind = 'single' | 'group' | 'official' | 'saved';

export const ALL_CHAT_KINDS: readonly ChatKind[] = ['single', 'group', 'official', 'saved'];
/** Chats without another person in them. */
export const NON_PERSONAL_CHAT_KINDS: readonly ChatKind[] = ['official', 'saved'];

export function chatKindOf(
  { conversationType = SESSION_TYPE.single, userID }: { conversationType?: SessionType; userID?: string } = {},
  selfUserID: string,
): ChatKind {
  if (conversationType === SESSION_TYPE.notices) return 'official';
  if (conversationType !== SESSION_TYPE.single) return 'group';
  if (userID === OFFICIAL_ACCOUNT_ID) return 'official';
  return userID && userID === selfUserID ? 'saved' : 'single';
}
