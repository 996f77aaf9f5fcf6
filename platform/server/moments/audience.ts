import type { ImPort } from '@platform/server/ports';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';

/** What the reader of one request may see: posts of friends, and what their friends say about them. */
export function createAudience(im: ImPort, readerID: string) {
  const circles = new Map<string, Set<string>>();
  /** a person and everybody who is a friend in both directions */
  const circleOf = (userID: string) => {
    const circle = circles.get(userID) ?? new Set([userID, ...im.mutualFriendsOf(userID)]);
    circles.set(userID, circle);
    return circle;
  };
  const estranged = new Set(im.estrangedFrom(readerID));
  return {
    authors: () => [...circleOf(readerID)],
    sees: (authorID: string) => authorID === OFFICIAL_ACCOUNT_ID || circleOf(readerID).has(authorID),
    /** a like or comment under a post that the reader sees */
    hears: (authorID: string, speakerID: string) => circleOf(authorID).has(speakerID) && !estranged.has(speakerID),
  };
}

export type Audience = ReturnType<typeof createAudience>;
