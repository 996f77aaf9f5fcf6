import { create } from 'zustand';
import { diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroup } from '@/im/types';
import { createAsker } from './batchFetcher';

/** A group as screens show it, whether the user belongs to it or not. */
export type GroupView = Pick<
  ImGroup,
  | 'groupID'
  | 'groupName'
  | 'faceURL'
  | 'memberCount'
  | 'ownerUserID'
  | 'notification'
  | 'status'
  | 'introduction'
  | 'createTime'
  | 'needVerification'
  | 'applyMemberFriend'
  | 'lookMemberInfo'
> & { joined: boolean };

interface EntityState {
  /** groups that the user has not joined */
  groups: Record<string, GroupView & { at: number }>;
}

const FRESH_MS = 60_000;
const GATHERING_MS = 50;
/** over about two minutes */
const FETCH_ATTEMPTS = 8;

export const useEntityStore = create<EntityState>()(() => ({ groups: {} }));

export const toGroupView = (group: ImGroup, joined: boolean): GroupView => ({
  groupID: group.groupID,
  groupName: group.groupName,
  faceURL: group.faceURL,
  memberCount: group.memberCount,
  ownerUserID: group.ownerUserID,
  notification: group.notification,
  status: group.status,
  joined,
  introduction: group.introduction,
  createTime: group.createTime,
  needVerification: group.needVerification,
  applyMemberFriend: group.applyMemberFriend,
  lookMemberInfo: group.lookMemberInfo,
});

function cacheGroups(groups: ImGroup[]): void {
  const at = Date.now();
  const entries = groups.filter(Boolean).map((group) => [group.groupID, { ...toGroupView(group, false), at }]);
  useEntityStore.setState((state) => ({ groups: { ...state.groups, ...Object.fromEntries(entries) } }));
}

export const cacheGroup = (group: ImGroup) => cacheGroups([group]);

/** Gathers the groups that rows ask for as they appear together into one request. */
const askForGroups = createAsker({
  name: 'entities',
  batchWindowMs: GATHERING_MS,
  // An open page waits for the answer: nothing else would ask again once the network is back.
  maxAttempts: FETCH_ATTEMPTS,
  log: (line) => diagLog(line, 'warn'),
  fetch: async (groupIDs) => cacheGroups((await IMSDK.getSpecifiedGroupsInfo(groupIDs)).data),
});

export function ensureGroup(groupID: string): void {
  const held = useEntityStore.getState().groups[groupID];
  if (!held || Date.now() - held.at >= FRESH_MS) askForGroups([groupID]);
}
