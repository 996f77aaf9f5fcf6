import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isDeletedUser } from '@/format/names';
import { type ImGroupMember, ROLE_LEVEL } from '@/im/types';
import { memberNameOf, useNamesVersion } from '@/store/displayNames';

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
  const names = useNamesVersion();
  // biome-ignore lint/correctness/useExhaustiveDependencies: names follow the language too, where an account has none
  return useMemo(
    () =>
      members.map(({ userID, nickname, faceURL, roleLevel, ex }) => ({
        id: userID,
        name: memberNameOf({ userID, nickname, ex }),
        faceURL,
        deleted: isDeletedUser({ ex }),
        roleLevel,
        isOwner: roleLevel === ROLE_LEVEL.owner || userID === ownerUserID,
      })),
    [members, ownerUserID, names, i18n.language],
  );
}
