import { useEffect, useMemo } from 'react';
import { readErrCode } from '@/api/errorText';
import { delay } from '@/base/timers';
import { diagLog } from '@/diagnostics/diagLog';
import { DISPLAY_NAME_FALLBACK_KEYS, type NamedUser, resolveDisplayName } from '@/format/names';
import { t } from '@/i18n/i18n';
import type { ImFriend } from '@/im/types';
import { ensureGroupMemberName, getGroupMemberName, useGroupMemberNamesVersion } from './groupMemberNames';
import { isSyncBusy, useConnectionStore, whenSyncSettled } from './useConnectionStore';
import { findFriend, useContactStore } from './useContactStore';
import { fetchPublicUsers, isFreshEntity, schedulePublicUser, useEntityStore } from './useEntityStore';
import { useUserStore } from './useUserStore';

/** The one name under which a person is shown. */
export const displayNameOf = (user: NamedUser): string =>
  resolveDisplayName(user, {
    official: t(DISPLAY_NAME_FALLBACK_KEYS.official),
    deleted: t(DISPLAY_NAME_FALLBACK_KEYS.deleted),
    unknown: t(DISPLAY_NAME_FALLBACK_KEYS.unknown),
  });

const namedFriend = ({ userID, remark, nickname, ex }: ImFriend): NamedUser => ({ userID, remark, nickname, ex });

function knownUser(userID: string): NamedUser | undefined {
  const { selfInfo } = useUserStore.getState();
  if (userID && userID === selfInfo.userID) return { userID, nickname: selfInfo.nickname };
  const friend = findFriend(useContactStore.getState().friendList, userID);
  return friend ? namedFriend(friend) : useEntityStore.getState().publicUsers[userID];
}

/** The name by what is held now; nothing for somebody not met yet. */
export function displayNameFromCache(userID: string): string | undefined {
  const user = knownUser(userID);
  return user && displayNameOf(user);
}

/** Keeps the public record of somebody who is neither this user nor a friend. */
export function usePublicUser(userID: string, isNeeded: boolean) {
  const user = useEntityStore((state) => state.publicUsers[userID]);
  const isSettled = useConnectionStore((state) => state.firstSyncSettled);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of the first sync is a reason to look again
  useEffect(() => {
    if (isNeeded && userID && !isFreshEntity(useEntityStore.getState().publicUsers[userID])) schedulePublicUser(userID);
  }, [userID, isNeeded, isSettled]);
  return user;
}

export function useDisplayName(userID: string | undefined, { groupID = '' }: { groupID?: string } = {}): string {
  const id = userID ?? '';
  const selfNickname = useUserStore(({ selfInfo }) => (id && selfInfo.userID === id ? selfInfo.nickname : undefined));
  const friend = useContactStore(({ friendList }) => findFriend(friendList, id));
  const isSelf = selfNickname !== undefined;
  const publicUser = usePublicUser(id, !isSelf && !friend);
  const groupNickname = useGroupMemberNamesVersion(() => (groupID ? getGroupMemberName(groupID, id)?.name : undefined));
  useEffect(() => {
    if (groupID) ensureGroupMemberName(groupID, id);
  }, [groupID, id]);
  const known = isSelf ? { nickname: selfNickname } : friend ? namedFriend(friend) : publicUser;
  return displayNameOf({ ...known, userID: id, groupNickname });
}

const ROUND_WAITS_MS = [300, 600, 1200];
const LAST_WAIT_MS = 1200;
const fetches = new Map<string, Promise<void>>();

/** Fetches the users that nobody else is fetching, and waits for all of them. */
async function fetchShared(userIDs: string[]): Promise<void> {
  const fresh = userIDs.filter((userID) => !fetches.has(userID));
  if (fresh.length > 0) {
    const request = fetchPublicUsers(fresh).finally(() => {
      for (const userID of fresh) fetches.delete(userID);
    });
    for (const userID of fresh) fetches.set(userID, request);
  }
  await Promise.all(new Set(userIDs.map((userID) => fetches.get(userID))));
}

/** The names of many users at once; null for whoever is still unknown when the time is up. Never fails. */
export async function resolveDisplayNames(userIDs: string[], limitMs = 4000): Promise<Map<string, string | null>> {
  const ids = [...new Set(userIDs.filter(Boolean))];
  const deadline = Date.now() + limitMs;
  const missing = () => ids.filter((userID) => !knownUser(userID));
  for (let round = 0; missing().length > 0 && Date.now() < deadline; round += 1) {
    const wasSyncing = isSyncBusy();
    const fetching = fetchShared(missing()).catch((error) =>
      diagLog(`entities resolve names failed: ${readErrCode(error)}`, 'warn'),
    );
    await Promise.race([fetching, delay(deadline - Date.now())]);
    const left = deadline - Date.now();
    if (missing().length === 0 || left <= 0) break;
    const wait = delay(Math.min(ROUND_WAITS_MS[round] ?? LAST_WAIT_MS, left));
    await (wasSyncing ? Promise.race([wait, whenSyncSettled()]) : wait);
  }
  return new Map(ids.map((userID) => [userID, displayNameFromCache(userID) ?? null]));
}

/** The names of the users in their order, null while unknown. */
export function useDisplayNames(userIDs: string[]): (string | null)[] {
  const key = userIDs.join(',');
  const selfInfo = useUserStore((state) => state.selfInfo);
  const friendList = useContactStore((state) => state.friendList);
  const publicUsers = useEntityStore((state) => state.publicUsers);
  useEffect(() => {
    if (key) void resolveDisplayNames(key.split(','));
  }, [key]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names are read from these three stores
  return useMemo(
    () => (key ? key.split(',').map((userID) => displayNameFromCache(userID) ?? null) : []),
    [key, selfInfo, friendList, publicUsers],
  );
}
