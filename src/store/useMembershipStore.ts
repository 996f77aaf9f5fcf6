import { create } from 'zustand';
import { fieldsOf, parseRecord } from '@/base/records';
import { createSingleFlight } from '@/base/singleFlight';
import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroupMember } from '@/im/types';
import { clearRecentlyJoinedGroup, isRecentlyJoinedGroup, subscribeGroupJoined } from './groupJoinMarks';
import { sameOr } from './keepUnchanged';
import { onSynced, useConnectionStore } from './useConnectionStore';
import { selfUserID, useUserStore } from './useUserStore';

/** How a group ended for the signed-in user: it was disbanded, or goes on without them. */
export type GroupEnd = 'dismissed' | 'left';

export interface MembershipState {
  /** the signed-in user's own record in each group, or how they came to have none; absent while unknown */
  memberships: Record<string, ImGroupMember | GroupEnd>;
  /** the joined groups have been listed: a missing record can mean "not a member" */
  isListed: boolean;
  /** Takes over a member record if it is the signed-in user's own. */
  setMember(member: ImGroupMember): void;
  endMembership(groupID: string, end: GroupEnd): void;
  forgetMembership(groupID: string): void;
}

const FRESH_MS = 60_000;

const endsKey = (userID: string) => `vrel.groupGone.${userID}` as const;
export const isGroupEnd = (membership: unknown): membership is GroupEnd =>
  membership === 'dismissed' || membership === 'left';

function readEnds(userID: string): Record<string, GroupEnd> {
  const stored = Object.entries(fieldsOf(parseRecord(readLocal(endsKey(userID)))));
  return Object.fromEntries(stored.filter((entry): entry is [string, GroupEnd] => isGroupEnd(entry[1])));
}

const readAt = new Map<string, number>();
const readOnce = createSingleFlight();
export const useMembershipStore = create<MembershipState>()((set, get) => {
  /** How groups ended is kept for the next start: the core no longer tells of them. */
  const publish = (memberships: MembershipState['memberships'], changedEnd?: string) => {
    set({ memberships });
    const userID = selfUserID();
    if (!changedEnd || !userID) return;
    const { [changedEnd]: _, ...others } = readEnds(userID);
    const membership = memberships[changedEnd];
    const ends = isGroupEnd(membership) ? { ...others, [changedEnd]: membership } : others;
    writeLocal(endsKey(userID), JSON.stringify(ends));
  };

  return {
    memberships: {},
    isListed: false,

    setMember: (member) => {
      const { memberships } = get();
      const held = memberships[member.groupID];
      // Everybody still has a record in a group that was disbanded.
      if (!member.userID || member.userID !== selfUserID() || held === 'dismissed') return;
      const next = isGroupEnd(held) ? member : sameOr(held, member);
      if (next !== held)
        publish({ ...memberships, [member.groupID]: next }, isGroupEnd(held) ? member.groupID : undefined);
    },
    endMembership: (groupID, end) => {
      const { memberships } = get();
      const held = memberships[groupID];
      // Who has left a group still learns that it was disbanded, not the reverse.
      if (groupID && held !== end && held !== 'dismissed') publish({ ...memberships, [groupID]: end }, groupID);
    },
    forgetMembership: (groupID) => {
      readAt.delete(groupID);
      const { [groupID]: held, ...memberships } = get().memberships;
      if (held) publish(memberships, isGroupEnd(held) ? groupID : undefined);
    },
  };
});

let owner = '';
function watchOwner(userID: string): void {
  if (userID === owner) return;
  owner = userID;
  if (!userID) return;
  useMembershipStore.setState(({ memberships }) => ({ memberships: { ...readEnds(userID), ...memberships } }));
}
watchOwner(selfUserID());
useUserStore.subscribe(({ selfInfo }) => watchOwner(selfInfo.userID));

const isMember = (membership: ImGroupMember | GroupEnd | undefined) =>
  membership !== undefined && !isGroupEnd(membership);

/** False also while it is not known. */
export const isInGroup = (groupID: string): boolean => isMember(useMembershipStore.getState().memberships[groupID]);
export const useIsInGroup = (groupID: string): boolean =>
  useMembershipStore((state) => isMember(state.memberships[groupID]));

/** Whether a missing record means "not a member" rather than "not known yet". */
export function isMembershipKnown(): boolean {
  const { state, firstSyncSettled } = useConnectionStore.getState();
  return useMembershipStore.getState().isListed && state === 'connected' && firstSyncSettled;
}

/** How often each group was joined in this page's life: what was asked before a joining says nothing of it. */
const joins = new Map<string, number>();

async function askForOwnMember(groupID: string): Promise<ImGroupMember | undefined> {
  const { memberships, setMember, endMembership } = useMembershipStore.getState();
  const joining = joins.get(groupID);
  const [member] = (await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList: [selfUserID()] })).data;
  if (joins.get(groupID) !== joining) return askForOwnMember(groupID);
  if (member) clearRecentlyJoinedGroup(groupID);
  // An event has told something newer.
  if (useMembershipStore.getState().memberships[groupID] !== memberships[groupID]) return member;
  if (member) setMember(member);
  else if (isRecentlyJoinedGroup(groupID) || !isMembershipKnown()) return undefined;
  else endMembership(groupID, 'left');
  readAt.set(groupID, Date.now());
  return member;
}

/** Asks the core for the signed-in user's own record in a group; whoever asks meanwhile shares the answer. */
export const readOwnMember = (groupID: string): Promise<ImGroupMember | undefined> =>
  readOnce(groupID, () => askForOwnMember(groupID));

/** Never fails. */
export async function refreshSelfGroupRole(groupID: string): Promise<void> {
  if (!groupID || !selfUserID()) return;
  try {
    await readOwnMember(groupID);
  } catch (error) {
    diagLog(`entities self role fetch failed: ${describeError(error)}`, 'warn');
  }
}

onSynced(() => {
  const { memberships } = useMembershipStore.getState();
  for (const groupID of Object.keys(memberships)) {
    if (!isGroupEnd(memberships[groupID])) void refreshSelfGroupRole(groupID);
  }
});

subscribeGroupJoined((groupID) => {
  joins.set(groupID, (joins.get(groupID) ?? 0) + 1);
  useMembershipStore.getState().forgetMembership(groupID);
  void refreshSelfGroupRole(groupID);
});

export function ensureOwnMember(groupID: string): void {
  if (Date.now() - (readAt.get(groupID) ?? 0) >= FRESH_MS) void refreshSelfGroupRole(groupID);
}
