import { onLocalChange, readLocalList, writeLocal } from '@/base/storage';
import type { ImConversation } from '@/im/types';
import { selfUserID } from './useUserStore';

/** A chat that the person marked as unread, and the time of its latest message then. The core knows nothing of it. */
type UnreadMark = readonly [conversationID: string, latestMsgSendTime: number];

const MAX_MARKS = 100;

const storageKey = () => `vq.unreadMarks.${selfUserID()}` as const;

const isMark = (stored: unknown): stored is UnreadMark =>
  Array.isArray(stored) && typeof stored[0] === 'string' && typeof stored[1] === 'number';

const readMarks = (): UnreadMark[] => readLocalList(storageKey()).filter(isMark);

const without = (marks: UnreadMark[], conversationID: string) => marks.filter(([marked]) => marked !== conversationID);

/** Runs whenever a mark is set or taken away, here or in another tab. */
export const onUnreadMarksChange = (run: () => void) => onLocalChange(storageKey, run);

export function markAsUnread({ conversationID, latestMsgSendTime }: ImConversation): void {
  const marks: UnreadMark[] = [...without(readMarks(), conversationID), [conversationID, latestMsgSendTime]];
  writeLocal(storageKey(), JSON.stringify(marks.slice(-MAX_MARKS)));
}

export function forgetUnreadMark(conversationID: string): void {
  const marks = readMarks();
  const left = without(marks, conversationID);
  if (left.length < marks.length) writeLocal(storageKey(), JSON.stringify(left));
}

/** Lays the marks over what the core tells of the chats. A newer message replaces the mark. */
export function withUnreadMarks(conversations: ImConversation[]): ImConversation[] {
  const marks = new Map(readMarks());
  if (marks.size === 0) return conversations;
  return conversations.map((conversation) => {
    const { conversationID, latestMsgSendTime, unreadCount } = conversation;
    const isMarked = !unreadCount && marks.get(conversationID) === latestMsgSendTime;
    return isMarked ? { ...conversation, unreadCount: 1 } : conversation;
  });
}
