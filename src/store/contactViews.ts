import { useEffect, useMemo } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { type ImGroupApplication, ROLE_LEVEL } from '@/im/types';
import { groupApplicationKey, markApplicationsRead } from './applicationReads';
import { useConnectionStore } from './useConnectionStore';
import { type LoadState, useContactStore } from './useContactStore';
import { type GroupView, toGroupView } from './useEntityStore';
import { isGroupEnd, type MembershipState, useMembershipStore } from './useMembershipStore';
import { useSelfUserID } from './useUserStore';

/** No list tells of an error or of emptiness before the first sync has ended. */
export function loadPhaseOf({
  loadState,
  count,
  settled,
}: {
  loadState: LoadState;
  count: number;
  settled: boolean;
}): LoadState {
  if (count > 0) return 'ready';
  return settled ? loadState : 'loading';
}

async function reloadMyGroups(): Promise<void> {
  await useContactStore.getState().getGroupListByReq();
  if (useContactStore.getState().groupListLoadState === 'error') throw new Error('my groups reload failed');
}

/** The joined groups that the user owns ("created"), or the others. */
export function useMyGroups(kind: 'created' | 'joined'): {
  phase: LoadState;
  items: GroupView[];
  reload(): Promise<void>;
} {
  const groupList = useContactStore((state) => state.groupList);
  const loadState = useContactStore((state) => state.groupListLoadState);
  const settled = useConnectionStore((state) => state.firstSyncSettled);
  const selfID = useSelfUserID();
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) void useContactStore.getState().getGroupListByReq();
  }, [mustReload]);
  const items = useMemo(
    () =>
      groupList
        .filter(({ ownerUserID }) => (ownerUserID === selfID) === (kind === 'created'))
        .map((group) => toGroupView(group, true)),
    [groupList, selfID, kind],
  );
  return { phase: loadPhaseOf({ loadState, count: groupList.length, settled }), items, reload: reloadMyGroups };
}

/** Newest first; equal times keep the order in which they were given. */
export const mergeApplicationsByTime = <T>(first: T[], second: T[], timeOf: (application: T) => number): T[] =>
  [...first, ...second].sort((a, b) => timeOf(b) - timeOf(a));

export async function reloadGroupApplicationsSilently(): Promise<void> {
  const contacts = useContactStore.getState();
  try {
    await Promise.all([contacts.getRecvGroupApplicationListByReq(), contacts.getSendGroupApplicationListByReq()]);
    useContactStore.setState({ groupApplicationLoadState: 'ready' });
  } catch (error) {
    diagLog(`reloadGroupApplicationsSilently failed: ${describeError(error)}`, 'warn');
    const { recvGroupApplicationList, sendGroupApplicationList } = useContactStore.getState();
    if (recvGroupApplicationList.length + sendGroupApplicationList.length === 0) {
      useContactStore.setState({ groupApplicationLoadState: 'error' });
    }
    throw error;
  }
}

/** An open request is only for those who manage the group; who has given it away still holds the old ones. */
const isForOthers = ({ groupID, handleResult }: ImGroupApplication, { memberships }: MembershipState): boolean => {
  const membership = memberships[groupID];
  if (handleResult !== 0 || !membership) return false;
  return isGroupEnd(membership) || membership.roleLevel < ROLE_LEVEL.admin;
};

/** The requests of others to come into groups. */
export function useReceivedGroupApplications(): ImGroupApplication[] {
  const received = useContactStore((state) => state.recvGroupApplicationList);
  const memberships = useMembershipStore();
  return useMemo(() => received.filter((request) => !isForOthers(request, memberships)), [received, memberships]);
}

export function useGroupApplications(): {
  phase: LoadState;
  items: ImGroupApplication[];
  selfID: string;
  reload(): Promise<void>;
} {
  const received = useReceivedGroupApplications();
  const sent = useContactStore((state) => state.sendGroupApplicationList);
  const loadState = useContactStore((state) => state.groupApplicationLoadState);
  const settled = useConnectionStore((state) => state.firstSyncSettled);
  const selfID = useSelfUserID();
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) reloadGroupApplicationsSilently().catch(() => {}); // the page shows the load state
  }, [mustReload]);
  const items = useMemo(() => mergeApplicationsByTime(received, sent, ({ reqTime }) => reqTime), [received, sent]);
  return {
    phase: loadPhaseOf({ loadState, count: items.length, settled }),
    items,
    selfID,
    reload: reloadGroupApplicationsSilently,
  };
}

export const markGroupApplicationsRead = (): void =>
  markApplicationsRead('group', useContactStore.getState().recvGroupApplicationList.map(groupApplicationKey));

export const useIsBlocked = (userID: string | undefined): boolean =>
  useContactStore(({ blackList }) => blackList.some((user) => user.userID === userID));

/**
 * Whether only the record of the chat may know how the person named this friend: the friend list leaves out who is
 * blocked, and it is read a while after the start.
 */
export const useIsNamedByRecord = (userID: string | undefined): boolean =>
  useContactStore(
    ({ friendList, friendListLoadState, blackList }) =>
      (friendList.length === 0 && friendListLoadState !== 'ready') || blackList.some((user) => user.userID === userID),
  );

export type RelationKind = 'self' | 'official' | 'friend' | 'stranger';

export function relationKind({
  selfID,
  userID,
  officialID,
  isFriend,
}: {
  selfID: string;
  userID: string;
  officialID: string;
  isFriend: boolean;
}): RelationKind {
  if (selfID && selfID === userID) return 'self';
  if (userID === officialID) return 'official';
  return isFriend ? 'friend' : 'stranger';
}

/** Members may ask each other for friendship unless the group or the person forbids it. */
export const canRequestFriendFromGroup = ({
  kind,
  allowAddFriend,
  groupApplyMemberFriend,
}: {
  kind: RelationKind;
  allowAddFriend?: number;
  groupApplyMemberFriend?: number;
}): boolean => kind === 'stranger' && allowAddFriend === 1 && groupApplyMemberFriend !== 1;
