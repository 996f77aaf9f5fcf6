import { useEffect, useMemo } from 'react';
import {
  DISPLAY_NAME_FALLBACK_KEYS,
  isSystemAdminUser,
  type NamedUser,
  OFFICIAL_ACCOUNT_ID,
  resolveDisplayName,
} from '@/format/names';
import { isBlankName } from '@/format/text';
import { t } from '@/i18n/i18n';
import type { ImGroupMember } from '@/im/types';
import { ensureGroupMemberName, getGroupMemberName, useGroupMemberNamesVersion } from './groupMemberNames';
import { useBlockedFriendsStore } from './useBlockedFriendsStore';
import { findFriend, useContactStore } from './useContactStore';
import { isInGroup, useIsInGroup } from './useMembershipStore';
import { ensurePeople, usePeopleStore } from './usePeopleStore';
import { useSelfUserID, useUserStore } from './useUserStore';

/** How accounts are called that show no name of their own. */
export const fallbackNames = (translate: (key: string) => string = t) => ({
  official: translate(DISPLAY_NAME_FALLBACK_KEYS.official),
  deleted: translate(DISPLAY_NAME_FALLBACK_KEYS.deleted),
  unknown: translate(DISPLAY_NAME_FALLBACK_KEYS.unknown),
});

/** The one name under which a person is shown. */
export const displayNameOf = (user: NamedUser): string => resolveDisplayName(user, fallbackNames());

/** A person as a message, a notice or a request names them: the name is a copy, and may be an old one. */
export interface NamedPerson {
  userID?: string;
  nickname?: string;
  /** names them as a member of this group */
  groupID?: string;
}

function knownUser(userID: string): NamedUser | undefined {
  const { selfInfo } = useUserStore.getState();
  if (userID && userID === selfInfo.userID) return { userID, nickname: selfInfo.nickname };
  const person = usePeopleStore.getState().people[userID];
  if (person === null) return { userID, deleted: true };
  const friend = findFriend(useContactStore.getState().friendList, userID);
  if (friend) return { userID, remark: friend.remark, nickname: friend.nickname, ex: friend.ex };
  const blocked = useBlockedFriendsStore.getState()[userID];
  if (blocked) return { userID, remark: blocked.remark, nickname: person?.nickname || blocked.nickname };
  return person && { userID, nickname: person.nickname };
}

/**
 * A copy that differs from the name of the account is the name in the group, or an old one: the record of the member
 * tells.
 */
function nameInGroup(groupID: string, userID: string, accountName: string, copy: string): string {
  const member = getGroupMemberName(groupID, userID);
  if (member) return member.name;
  if (!isInGroup(groupID)) return '';
  const mayBeOld = accountName !== '' && copy !== accountName;
  if (isBlankName(copy) || mayBeOld) ensureGroupMemberName(groupID, userID);
  return copy;
}

/** What a person is called: what is known now comes first, the copy last. Nothing for somebody not met yet. */
export function knownNameOf({ userID = '', nickname = '', groupID = '' }: NamedPerson): string | undefined {
  const known = knownUser(userID);
  const groupNickname = groupID && userID ? nameInGroup(groupID, userID, known?.nickname ?? '', nickname) : '';
  if (!known && isBlankName(groupNickname) && isBlankName(nickname)) return undefined;
  return displayNameOf({ ...known, userID, groupNickname, nickname: known?.nickname || nickname });
}

/** As `knownNameOf`, by the record of a member. */
export const memberNameOf = ({ userID, nickname, ex }: Pick<ImGroupMember, 'userID' | 'nickname' | 'ex'>): string =>
  displayNameOf({ ...knownUser(userID), userID, groupNickname: nickname, ex });

/** What a person calls themselves, for whatever others will read: a remark is for its owner only. */
export function publicNameOf({ userID = '', nickname = '' }: NamedPerson): string {
  const known = knownUser(userID);
  return displayNameOf({ ...known, userID, remark: undefined, nickname: known?.nickname || nickname });
}

/**
 * Changes whenever somebody may have got another name, or only when this one person may. Here stands every store that
 * `knownUser` and `nameInGroup` read.
 */
export function useNamesVersion(one?: { userID: string; groupID: string }): object {
  const self = useUserStore(({ selfInfo }) => (!one || selfInfo.userID === one.userID ? selfInfo.nickname : ''));
  const friends = useContactStore(({ friendList }) => (one ? findFriend(friendList, one.userID) : friendList));
  const blocked = useBlockedFriendsStore((all) => (one ? all[one.userID] : all));
  const people = usePeopleStore((state) => (one ? state.people[one.userID] : state.namesVersion));
  const members = useGroupMemberNamesVersion(({ version }) =>
    one ? one.groupID && getGroupMemberName(one.groupID, one.userID)?.name : version,
  );
  return useMemo(() => ({ self, friends, blocked, people, members }), [self, friends, blocked, people, members]);
}

/** Learns what these people are called now, and whether their accounts still exist. The official account has a fixed name. */
export function useKnowing(people: readonly NamedPerson[]): void {
  const selfUserID = useSelfUserID();
  const known = [undefined, '', selfUserID, OFFICIAL_ACCOUNT_ID];
  const others = people.filter((person) => !known.includes(person.userID) && !isSystemAdminUser(person));
  // Whoever sends a contact card writes its ID: one with commas in it is not thousands.
  const key = JSON.stringify([...new Set(others.map(({ userID }) => userID))]);
  useEffect(() => ensurePeople(JSON.parse(key)), [key]);
}

/** `copy`: the name that came with a message, for somebody who is not known yet. */
export function useDisplayName(
  userID: string | undefined,
  { groupID = '', copy = '' }: { groupID?: string; copy?: string } = {},
): string {
  const id = userID ?? '';
  useNamesVersion({ userID: id, groupID });
  useKnowing([{ userID: id }]);
  const isMember = useIsInGroup(groupID);
  useEffect(() => {
    if (isMember) ensureGroupMemberName(groupID, id);
  }, [groupID, isMember, id]);
  return knownNameOf({ userID: id, nickname: copy, groupID }) ?? fallbackNames().unknown;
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
  return new Map(ids.map((userID) => [userID, knownNameOf({ userID }) ?? null]));
}

/** The names of the users in their order, null while unknown. */
export function useDisplayNames(userIDs: string[]): (string | null)[] {
  const key = userIDs.join(',');
  const names = useNamesVersion();
  useEffect(() => ensurePeople(key.split(',').filter((userID) => !knownUser(userID))), [key]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names are read from the stores
  return useMemo(() => (key ? key.split(',').map((userID) => knownNameOf({ userID }) ?? null) : []), [key, names]);
}
