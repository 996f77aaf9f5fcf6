import { type ImConversation, SESSION_TYPE } from '@/im/types';

export const isGroupConversationType = (conversationType: number | undefined): boolean =>
  conversationType === SESSION_TYPE.group;

const sortTimeOf = ({ draftTextTime = 0, latestMsgSendTime = 0 }: ImConversation) =>
  Math.max(draftTextTime, latestMsgSendTime);

/** The first entry of each conversation. */
function withoutDuplicates(list: readonly ImConversation[]): ImConversation[] {
  const seen = new Set<string>();
  return list.filter(({ conversationID }) => !seen.has(conversationID) && seen.add(conversationID));
}

/**
 * Pinned chats first, then the latest message or draft. Of equal ones, those that the previous list did not
 * hold come first and the others keep its order; without a previous list they stay as they come.
 */
export function sortConversations(
  list: readonly ImConversation[],
  previous?: readonly ImConversation[],
): ImConversation[] {
  const places = new Map(previous?.map(({ conversationID }, index) => [conversationID, index]));
  const placeOf = ({ conversationID }: ImConversation) => places.get(conversationID) ?? -1;
  return withoutDuplicates(list).sort(
    (a, b) =>
      Number(b.isPinned === true) - Number(a.isPinned === true) ||
      sortTimeOf(b) - sortTimeOf(a) ||
      placeOf(a) - placeOf(b),
  );
}

/** How many messages were unread when a chat was opened; the IM core may have reset its count by then. */
const carriedUnread = new Map<string, number>();

const wholeCount = (count: number) => Math.max(0, Math.floor(count) || 0);

export function rememberUnreadCarryOver(conversationID: string, count: number): void {
  carriedUnread.set(conversationID, wholeCount(count));
}

export function takeUnreadCarryOver(conversationID: string, count: number): number {
  const carried = carriedUnread.get(conversationID) ?? 0;
  carriedUnread.delete(conversationID);
  return Math.max(carried, wholeCount(count));
}

export function forgetUnreadCarryOver(conversationID: string): void {
  carriedUnread.delete(conversationID);
}
