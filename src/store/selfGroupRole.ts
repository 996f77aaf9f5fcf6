import { useEffect } from 'react';
import type { ImGroupMember } from '@/im/types';
import { type GroupRole, groupRoleOf } from './capabilities';
import { isRecentlyJoinedGroup } from './groupJoinMarks';
import { useConnectionStore } from './useConnectionStore';
import {
  ensureOwnMember,
  type GroupEnd,
  isGroupEnd,
  isMembershipKnown,
  readOwnMember,
  useMembershipStore,
} from './useMembershipStore';
import { selfUserID } from './useUserStore';

/** "left" only when it is certain; "unknown" until it can be told. */
export type SelfGroupRole = GroupRole | 'left' | 'unknown';

const roleOf = (membership: ImGroupMember | GroupEnd | undefined): SelfGroupRole => {
  if (!membership) return 'unknown';
  return isGroupEnd(membership) ? 'left' : groupRoleOf(membership.roleLevel);
};

/** Asks once; a failure is passed on. */
export async function probeSelfMembership(groupID: string): Promise<SelfGroupRole> {
  if (!groupID || !selfUserID()) return 'unknown';
  const member = await readOwnMember(groupID);
  if (member) return roleOf(member);
  return isMembershipKnown() && !isRecentlyJoinedGroup(groupID) ? 'left' : 'unknown';
}

function useMembership(groupID: string): ImGroupMember | GroupEnd | undefined {
  const isListed = useMembershipStore((state) => state.isListed);
  const isSettled = useConnectionStore(({ state, firstSyncSettled }) => state === 'connected' && firstSyncSettled);
  const isKnown = isListed && isSettled;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once membership can be told, a missing record is asked for again
  useEffect(() => {
    ensureOwnMember(groupID);
  }, [groupID, isKnown]);
  return useMembershipStore((state) => state.memberships[groupID]);
}

export const useSelfGroupRole = (groupID: string | undefined): SelfGroupRole => roleOf(useMembership(groupID ?? ''));

/** The signed-in user's own record in a group that they belong to. */
export function useOwnMember(groupID: string | undefined): ImGroupMember | undefined {
  const membership = useMembership(groupID ?? '');
  return isGroupEnd(membership) ? undefined : membership;
}

export const useSelfRoleLevel = (groupID: string | undefined): number | undefined => useOwnMember(groupID)?.roleLevel;
