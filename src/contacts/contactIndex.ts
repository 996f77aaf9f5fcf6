/*
 * Turns the friend list into rows grouped by index letter. Each row carries a separate sort key,
 * so a deleted account can show a neutral name and still be filed under its old one.
 */
import { groupByIndexLetter, type LetterGroup } from '@/format/letterIndex';
import { isDeletedUser, resolveDisplayName } from '@/format/names';
import type { ImFriend } from '@/im/types';

export interface ContactRow {
  userID: string;
  name: string;
  faceURL: string;
  deleted: boolean;
}

/** A deleted account stays where the user knew it. */
const filedUnder = ({ remark, nickname }: ImFriend) => remark?.trim() || nickname || '';

/** The friends under the letters of their names. */
export function buildContactIndex(
  friends: readonly ImFriend[],
  texts: Parameters<typeof resolveDisplayName>[1],
): LetterGroup<ContactRow>[] {
  const rows = new Map<string, ContactRow & { key: string }>();
  for (const friend of friends) {
    const { userID, faceURL } = friend;
    // Entries without a userID are skipped, and of duplicates the first one wins.
    if (!userID || rows.has(userID)) continue;
    const deleted = isDeletedUser(friend);
    const name = resolveDisplayName(friend, texts);
    // For a living account the key is the shown name, so letter and name agree.
    rows.set(userID, { userID, name, faceURL: faceURL || '', deleted, key: deleted ? filedUnder(friend) : name });
  }
  return groupByIndexLetter([...rows.values()], ({ key }) => key);
}
