import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { SESSION_TYPE, type SessionType } from '@/im/types';

export type ChatKind = 'single' | 'group' | 'official' | 'saved' | 'ai' | 'system';

export const ALL_CHAT_KINDS: readonly ChatKind[] = ['single', 'group', 'official', 'saved', 'ai', 'system'];
/** Chats without another person in them. */
export const NON_PERSONAL_CHAT_KINDS: readonly ChatKind[] = ['official', 'saved', 'ai', 'system'];

export function chatKindOf(chat: {
  sessionType?: SessionType;
  userID?: string;
  isAI?: boolean;
  selfUserID?: string;
}): ChatKind {
  const { sessionType = SESSION_TYPE.single, userID, isAI, selfUserID } = chat;
  if (sessionType === SESSION_TYPE.notices) return 'system';
  if (sessionType !== SESSION_TYPE.single) return 'group';
  if (userID === OFFICIAL_ACCOUNT_ID) return 'official';
  if (isAI) return 'ai';
  return userID && userID === selfUserID ? 'saved' : 'single';
}
