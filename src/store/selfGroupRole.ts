import { useEffect } from 'react';
import { create } from 'zustand';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroupMember } from '@/im/types';
import { type GroupRole, groupRoleOf } from './capabilities';
import { clearRecentlyJoinedGroup, isRecentlyJoinedGroup, subscribeGroupJoined } from './groupJoinMarks';
import { useConnectionStore } from './useConnectionStore';
import { isGroupMembershipKnown, useContactStore } from './useContactStore';
import { onUserCleared } from './userScope';
import { useUserStore } from './useUserStore';

/** "left" only when it is certain; "unknown" until it can be told. */
export type SelfGroupRole = GroupRole | 'left' | 'unknown';

interface SelfRole {
  roleLevel: number;
  at: number;
  /** the user's own member record exists */
  found: boolean;
}

const FRESH_MS = 60_000;

const useSelfRoleStore = create<{ roles: Record<string, SelfRole> }>()(() => ({ roles: {} }));
const inFlight = new Set<string>();

onUserCleared(() => useSelfRoleStore.setState({ roles: {} }));

const selfUserID = () => useUserStore.getState().selfInfo.userID;

const storeRole = (groupID: string, roleLevel: number, found: boolean) =>
  useSelfRoleStore.setState(({ roles }) => ({ roles: { ...roles, [groupID]: { roleLevel, at: Date.now(), found } } }));

export function setSelfRoleFromMember(member: Pick<ImGroupMember, 'groupID' | 'userID' | 'roleLevel'>): void {
  if (member.userID && member.userID === selfUserID()) storeRole(member.groupID, member.roleLevel ?? 0, true);
}

async function readSelfMember(groupID: string): Promise<ImGroupMember | undefined> {
  const [member] = (await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList: [selfUserID()] })).data;
  if (member) {
    clearRecentlyJoinedGroup(groupID);
    setSelfRoleFromMember(member);
  }
  return member;
}

export async function refreshSelfGroupRole(groupID: string): Promise<void> {
  if (!groupID || !selfUserID() || inFlight.has(groupID)) return;
  inFlight.add(groupID);
  try {
    const member = await readSelfMember(groupID);
    if (!member && isGroupMembershipKnown() && !isRecentlyJoinedGroup(groupID)) storeRole(groupID, 0, false);
  } catch (error) {
    diagLog(`entities self role fetch failed: ${describeError(error)}`, 'warn');
  } finally {
    inFlight.delete(groupID);
  }
}

/** Asks once; a failure is passed on. */
export async function probeSelfMembership(groupID: string): Promise<SelfGroupRole> {
  if (!groupID || !selfUserID()) return 'unknown';
  const member = await readSelfMember(groupID);
  if (member) return groupRoleOf(member.roleLevel);
  return isGroupMembershipKnown() && !isRecentlyJoinedGroup(groupID) ? 'left' : 'unknown';
}

subscribeGroupJoined((groupID) => {
  useSelfRoleStore.setState(({ roles: { [groupID]: _, ...roles } }) => ({ roles }));
  void refreshSelfGroupRole(groupID);
});

function useMembershipKnown(): boolean {
  const isGroupListReady = useContactStore((state) => state.groupListLoadState === 'ready');
  const isSettled = useConnectionStore(({ state, firstSyncSettled }) => state === 'connected' && firstSyncSettled);
  return isGroupListReady && isSettled;
}

function useSelfRole(groupID: string): { role: SelfRole | undefined; isKnown: boolean } {
  const role = useSelfRoleStore((state) => state.roles[groupID]);
  const isKnown = useMembershipKnown();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once membership can be told, a missing role is asked for again
  useEffect(() => {
    const held = useSelfRoleStore.getState().roles[groupID];
    if (!held || Date.now() - held.at >= FRESH_MS) void refreshSelfGroupRole(groupID);
  }, [groupID, isKnown]);
  return { role, isKnown };
}

export function useSelfGroupRole(groupID: string | undefined): SelfGroupRole {
  const { role, isKnown } = useSelfRole(groupID ?? '');
  if (!groupID || !role) return 'unknown';
  if (role.found) return groupRoleOf(role.roleLevel);
  return isKnown ? 'left' : 'unknown';
}

export function useSelfRoleLevel(groupID: string | undefined): number | undefined {
  const { role } = useSelfRole(groupID ?? '');
  return role?.found ? role.roleLevel : undefined;
}
