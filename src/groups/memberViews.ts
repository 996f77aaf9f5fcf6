import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isDeletedUser } from '@/format/names';
import { type ImGroupMember, ROLE_LEVEL } from '@/im/types';
import { displayNameOf } from '@/store/displayNames';
import { findFriend, useContactStore } from '@/store/useContactStore';

/** A member of a group, named as everywhere else. */
export interface MemberView {
  id: string;
  name: string;
  faceURL: string;
  deleted: boolean;
  roleLevel: number;
  isOwner: boolean;
}

/** The members by what the device holds: nothing is asked for, however many there are. */
export function useMemberViews(members: readonly ImGroupMember[], ownerUserID?: string): MemberView[] {
  const { i18n } = useTranslation();
  const friendList = useContactStore((state) => state.friendList);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names of some accounts are words of the language
  return useMemo(
    () =>
      members.map(({ userID, nickname, faceURL, roleLevel, ex }) => ({
        id: userID,
        name: displayNameOf({ userID, remark: findFriend(friendList, userID)?.remark, nickname, ex }),
        faceURL,
        deleted: isDeletedUser({ ex }),
        roleLevel,
        isOwner: roleLevel === ROLE_LEVEL.owner || userID === ownerUserID,
      })),
    [members, ownerUserID, friendList, i18n.language],
  );
}
