import { useEffect, useMemo } from 'react';
import type { BusinessUser } from '@/api/userApi';
import { DISPLAY_NAME_FALLBACK_KEYS, type NamedUser, resolveDisplayName } from '@/format/names';
import { t } from '@/i18n/i18n';
import type { ImFriend } from '@/im/types';
import { ensureGroupMemberName, getGroupMemberName, useGroupMemberNamesVersion } from './groupMemberNames';
import { findFriend, useContactStore } from './useContactStore';
import { ensurePeople, usePeopleStore, usePerson } from './usePeopleStore';
import { useUserStore } from './useUserStore';

/** How accounts are called that show no name of their own. */
export const fallbackNames = (translate: (key: string) => string = t) => ({
  official: translate(DISPLAY_NAME_FALLBACK_KEYS.official),
  deleted: translate(DISPLAY_NAME_FALLBACK_KEYS.deleted),
  unknown: translate(DISPLAY_NAME_FALLBACK_KEYS.unknown),
});

/** The one name under which a person is shown. */
export const displayNameOf = (user: NamedUser): string => resolveDisplayName(user, fallbackNames());

function namedPerson(userID: string, friend: ImFriend | undefined, person: BusinessUser | null | undefined) {
  if (person === null) return { userID, deleted: true };
  if (friend) return { userID, remark: friend.remark, nickname: friend.nickname, ex: friend.ex };
  return person && { userID, nickname: person.nickname };
}

function knownUser(userID: string): NamedUser | undefined {
  const { selfInfo } = useUserStore.getState();
  if (userID && userID === selfInfo.userID) return { userID, nickname: selfInfo.nickname };
  const friend = findFriend(useContactStore.getState().friendList, userID);
  return namedPerson(userID, friend, usePeopleStore.getState().people[userID]);
}

/** The name by what is held now; nothing for somebody not met yet. */
export function displayNameFromCache(userID: string): string | undefined {
  const user = knownUser(userID);
  return user && displayNameOf(user);
}

export function useDisplayName(userID: string | undefined, { groupID = '' }: { groupID?: string } = {}): string {
  const id = userID ?? '';
  const selfNickname = useUserStore(({ selfInfo }) => (id && selfInfo.userID === id ? selfInfo.nickname : undefined));
  const friend = useContactStore(({ friendList }) => findFriend(friendList, id));
  const isSelf = selfNickname !== undefined;
  const person = usePerson(isSelf ? '' : id);
  const groupNickname = useGroupMemberNamesVersion(() => (groupID ? getGroupMemberName(groupID, id)?.name : undefined));
  useEffect(() => {
    if (groupID) ensureGroupMemberName(groupID, id);
  }, [groupID, id]);
  const known = isSelf ? { nickname: selfNickname } : namedPerson(id, friend, person);
  return displayNameOf({ ...known, userID: id, groupNickname });
}

/** The names of many users at once; null for whoever is still unknown when the time is up. Never fails. */
export async function resolveDisplayNames(userIDs: string[], limitMs = 4000): Promise<Map<string, string | null>> {
  const ids = [...new Set(userIDs.filter(Boolean))];
  const missing = () => ids.filter((userID) => !knownUser(userID));
  ensurePeople(missing());
  await new Promise<void>((resolve) => {
    const stops = [() => clearTimeout(timer), usePeopleStore.subscribe(() => missing().length === 0 && finish())];
    const finish = () => {
      for (const stop of stops) stop();
      resolve();
    };
    const timer = setTimeout(finish, limitMs);
    if (missing().length === 0) finish();
  });
  return new Map(ids.map((userID) => [userID, displayNameFromCache(userID) ?? null]));
}

/** The names of the users in their order, null while unknown. */
export function useDisplayNames(userIDs: string[]): (string | null)[] {
  const key = userIDs.join(',');
  const selfInfo = useUserStore((state) => state.selfInfo);
  const friendList = useContactStore((state) => state.friendList);
  const people = usePeopleStore((state) => state.people);
  useEffect(() => ensurePeople(key.split(',').filter((userID) => !knownUser(userID))), [key]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names are read from these three stores
  return useMemo(
    () => (key ? key.split(',').map((userID) => displayNameFromCache(userID) ?? null) : []),
    [key, selfInfo, friendList, people],
  );
}
