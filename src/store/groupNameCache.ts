/*
 * Keeps up to 1000 group names for one user at a time, in memory and in local storage. The first
 * rememberGroupNames call for a user loads the stored list, so lookup finds stored names only
 * after it.
 */
import { readLocalList, writeLocal } from '@/base/storage';

const GROUP_NAME_CACHE_LIMIT = 1000;

const isPair = (pair: unknown): pair is [string, string] =>
  Array.isArray(pair) && pair.length === 2 && pair.every((text) => typeof text === 'string');

/** Names of a user's groups, for the times in which a conversation comes without one. */
function createGroupNameCache() {
  let owner = '';
  /** oldest first */
  let names = new Map<string, string>();
  const keyOf = (userID: string) => `vrel:groupnames:${userID}` as const;

  function remember(groupID: string, showName: string): boolean {
    const name = showName.trim();
    // An unchanged name keeps its place; a changed one is put in again below as the newest.
    if (!groupID || !name || names.get(groupID) === name) return false;
    names.delete(groupID);
    names.set(groupID, name);
    for (const oldest of names.keys()) {
      if (names.size <= GROUP_NAME_CACHE_LIMIT) break;
      names.delete(oldest);
    }
    return true;
  }

  return {
    lookup: (groupID: string): string | undefined => names.get(groupID),
    rememberGroupNames(userID: string, conversations: readonly { groupID: string; showName: string }[]): void {
      if (userID !== owner) {
        owner = userID;
        names = new Map(userID ? readLocalList(keyOf(userID)).filter(isPair) : []);
      }
      let changed = false;
      // remember stands before the ||, since the other order would skip the remaining groups after
      // the first change.
      for (const { groupID, showName } of conversations) changed = remember(groupID, showName ?? '') || changed;
      // Without a signed-in user, names stay in memory only.
      if (changed && owner) writeLocal(keyOf(owner), JSON.stringify([...names]));
    },
  };
}

export const groupNameCache = createGroupNameCache();
