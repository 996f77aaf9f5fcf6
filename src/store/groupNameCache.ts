import { readLocal, writeLocal } from '@/base/storage';
import type { StoredKey } from '@/base/storedKeys';

const GROUP_NAME_CACHE_LIMIT = 1000;

interface TextStorage {
  read(key: StoredKey): string | null;
  write(key: StoredKey, text: string): void;
}

function parsePairs(text: string | null): [string, string][] {
  try {
    const stored: unknown = JSON.parse(text ?? '[]');
    if (!Array.isArray(stored)) return [];
    return stored.filter(
      (pair): pair is [string, string] =>
        Array.isArray(pair) && pair.length === 2 && typeof pair[0] === 'string' && typeof pair[1] === 'string',
    );
  } catch {
    return [];
  }
}

/** Names of a user's groups, for the times in which a conversation comes without one. */
function createGroupNameCache(storage: TextStorage, limit = GROUP_NAME_CACHE_LIMIT) {
  let owner = '';
  /** oldest first */
  let names = new Map<string, string>();
  const keyOf = (userID: string) => `vrel:groupnames:${userID}` as const;

  function remember(groupID: string, showName: string): boolean {
    const name = showName.trim();
    if (!groupID || !name || names.get(groupID) === name) return false;
    names.delete(groupID);
    names.set(groupID, name);
    for (const oldest of names.keys()) {
      if (names.size <= limit) break;
      names.delete(oldest);
    }
    return true;
  }

  return {
    lookup: (groupID: string): string | undefined => names.get(groupID),
    rememberGroupNames(userID: string, conversations: readonly { groupID: string; showName: string }[]): void {
      if (userID !== owner) {
        owner = userID;
        names = new Map(userID ? parsePairs(storage.read(keyOf(userID))) : []);
      }
      let changed = false;
      for (const { groupID, showName } of conversations) changed = remember(groupID, showName ?? '') || changed;
      if (changed && owner) storage.write(keyOf(owner), JSON.stringify([...names]));
    },
  };
}

export const groupNameCache = createGroupNameCache({ read: readLocal, write: writeLocal });
