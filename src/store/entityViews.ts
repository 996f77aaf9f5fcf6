/*
 * Merges what several stores know about one user or one group into a single view that changes with
 * them. For a user the signed-in account's own record comes first; otherwise names come from the
 * friend entry, or else from the looked-up person. For a group the joined entry wins over the
 * cached one, and a group that is not joined is requested after the render. Both hooks give
 * undefined until something is known.
 */
import { useEffect, useMemo } from 'react';
import { isDeletedUser } from '@/format/names';
import { findFriend, useContactStore } from './useContactStore';
import { ensureGroup, type GroupView, toGroupView, useEntityStore } from './useEntityStore';
import { useLightStatusStore } from './useLightStatusStore';
import { usePerson } from './usePeopleStore';
import { type SelfInfo, useUserStore } from './useUserStore';

export type { GroupView };

/** One person as screens show them, whatever they are to the signed-in user. */
interface UserView {
  userID: string;
  nickname: string;
  faceURL: string;
  /** only friends have one, and not '' */
  remark?: string;
  signature?: string;
  status: number;
  isFriend: boolean;
  isSelf: boolean;
  /** the account no longer exists */
  deleted: boolean;
  /** 1 = takes friend requests */
  allowAddFriend?: number;
}

export const useSelfInfo = (): SelfInfo => useUserStore((state) => state.selfInfo);

/** Nothing while the user is unknown. */
export function useUserView(userID: string | undefined): UserView | undefined {
  const id = userID ?? '';
  // Without the check on id, a missing userID would match a selfInfo whose own userID is ''.
  const self = useUserStore(({ selfInfo }) => (id && selfInfo.userID === id ? selfInfo : undefined));
  const friend = useContactStore(({ friendList }) => findFriend(friendList, id));
  // Hooks must run in the same order on every render, so for oneself the lookup gets '' instead of
  // being skipped.
  const person = usePerson(self ? '' : id);
  const status = useLightStatusStore((state) => state.statusOf(id));

  return useMemo(() => {
    if (self) {
      const { nickname = '', faceURL = '', signature = '' } = self;
      return {
        userID: id,
        nickname,
        faceURL,
        signature,
        status: self.status ?? status,
        isFriend: false,
        isSelf: true,
        deleted: false,
      };
    }
    // Undefined means not known yet, whereas null means the account is gone. Null passes on and
    // gives a view with empty names and deleted set.
    if (!friend && person === undefined) return undefined;
    const { nickname = '', faceURL = '' } = friend ?? person ?? {};
    return {
      userID: id,
      nickname,
      faceURL,
      remark: friend?.remark || undefined,
      signature: person?.signature,
      allowAddFriend: person?.allowAddFriend,
      status,
      isFriend: friend !== undefined,
      isSelf: false,
      deleted: person === null || isDeletedUser({ ex: friend?.ex }),
    };
  }, [id, self, friend, person, status]);
}

export function useGroupView(groupID: string | undefined): GroupView | undefined {
  const id = groupID ?? '';
  const joined = useContactStore(({ groupList }) => groupList.find((group) => group.groupID === id));
  const cached = useEntityStore((state) => state.groups[id]);
  // The effect depends on this boolean and not on the entry, so a renamed group does not run it
  // again, but leaving the group does.
  const isJoined = joined !== undefined;
  useEffect(() => {
    if (!isJoined) ensureGroup(id);
  }, [id, isJoined]);
  return useMemo(() => (joined ? toGroupView(joined, true) : cached), [joined, cached]);
}
