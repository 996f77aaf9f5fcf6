import { useMemo } from 'react';
import { create } from 'zustand';
import { findUsersFull } from '@/api/userApi';
import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { isDeletedUser, isGroupDismissedNotice, OFFICIAL_ACCOUNT_ID } from '@/format/names';
import type { ImMessage } from '@/im/types';
import { useUserStore } from './useUserStore';

export type GroupGoneKind = 'dismissed' | 'left';
/** Why a chat can only be read; null while it is usable. */
export type ChatGoneStatus = 'groupDismissed' | 'groupLeft' | 'deletedAccount' | null;
type GroupLeaveKind = 'removed' | 'left';

/** What a conversation, a friend or a search hit tells about its chat. */
interface GoneRecord {
  groupID?: string;
  userID?: string;
  showName?: string;
  /** the peer's `ex` */
  userEx?: string;
  latestMsg?: string;
}

interface ChatGoneState {
  groupGone: Record<string, GroupGoneKind>;
  /** peers whose account no longer exists */
  deletedUsers: Record<string, true>;
  setGroupGone(groupID: string, kind?: GroupGoneKind): void;
  clearGroup(groupID: string): void;
  syncGroupGone(kinds: Record<string, GroupGoneKind>, clear: string[]): void;
  hydrateGroupGone(userID: string): void;
  markUserDeleted(userID: string): void;
  probeUserDeleted(userID: string): Promise<void>;
  ensureUsersChecked(userIDs: string[], selfUserID: string): void;
  reset(): void;
}

const LOOKUP_BATCH = 200;
const CONFIRMED_FRESH_MS = 60_000;
const FIRST_BACKOFF_MS = 2000;
const MAX_BACKOFF_MS = 60_000;

const createLookups = () => ({
  confirmedAt: new Map<string, number>(),
  backoffs: new Map<string, { failures: number; nextAt: number }>(),
  inFlight: new Set<string>(),
});

/** Replaced as a whole at a reset, so that late answers find nobody listening. */
let lookups = createLookups();

const goneKey = (userID: string) => `vrel.groupGone.${userID}`;

function readGoneGroups(userID: string): Record<string, GroupGoneKind> {
  try {
    const stored: unknown = JSON.parse(readLocal(goneKey(userID)) ?? '{}');
    if (typeof stored !== 'object' || stored === null) return {};
    const isGone = ([groupID, kind]: [string, unknown]) => groupID !== '' && (kind === 'dismissed' || kind === 'left');
    return Object.fromEntries(Object.entries(stored).filter(isGone)) as Record<string, GroupGoneKind>;
  } catch {
    return {};
  }
}

/** Whether a group may go over to this kind: who left a group still learns that it was disbanded, not the reverse. */
const mayBecome = (current: GroupGoneKind | undefined, kind: GroupGoneKind) =>
  current !== kind && !(kind === 'left' && current === 'dismissed');

export const useChatGoneStore = create<ChatGoneState>()((set, get) => {
  const publishGroups = (groupGone: Record<string, GroupGoneKind>) => {
    const { userID } = useUserStore.getState().selfInfo;
    if (userID) writeLocal(goneKey(userID), JSON.stringify(groupGone));
    set({ groupGone });
  };

  /** Asks the server which of the users exist; no answer decides nothing. */
  const lookUp = async (userIDs: string[]) => {
    const memory = lookups;
    for (const id of userIDs) memory.inFlight.add(id);
    let found: Set<string> | null = null;
    try {
      const { users } = (await findUsersFull(userIDs)).data;
      found = new Set(users.map((user) => user.userID));
    } catch (error) {
      diagLog(`peer existence lookup failed: ${describeError(error)}`, 'warn');
    }
    if (memory !== lookups) return;
    const now = Date.now();
    const missing: string[] = [];
    for (const id of userIDs) {
      memory.inFlight.delete(id);
      if (!found) {
        const failures = (memory.backoffs.get(id)?.failures ?? 0) + 1;
        const wait = Math.min(FIRST_BACKOFF_MS * 2 ** (failures - 1), MAX_BACKOFF_MS);
        memory.backoffs.set(id, { failures, nextAt: now + wait });
        continue;
      }
      memory.backoffs.delete(id);
      if (found.has(id)) memory.confirmedAt.set(id, now);
      else missing.push(id);
    }
    if (missing.length === 0) return;
    const gone = Object.fromEntries(missing.map((id) => [id, true as const]));
    set(({ deletedUsers }) => ({ deletedUsers: { ...deletedUsers, ...gone } }));
  };

  return {
    groupGone: {},
    deletedUsers: {},

    setGroupGone: (groupID, kind) => {
      const { groupGone } = get();
      if (!groupID) return;
      if (kind) {
        if (mayBecome(groupGone[groupID], kind)) publishGroups({ ...groupGone, [groupID]: kind });
        return;
      }
      if (!groupGone[groupID]) return;
      const { [groupID]: _, ...rest } = groupGone;
      publishGroups(rest);
    },
    clearGroup: (groupID) => get().setGroupGone(groupID),

    syncGroupGone: (kinds, clear) => {
      const groupGone = { ...get().groupGone };
      let changed = false;
      for (const [groupID, kind] of Object.entries(kinds)) {
        if (!mayBecome(groupGone[groupID], kind)) continue;
        groupGone[groupID] = kind;
        changed = true;
      }
      for (const groupID of clear) {
        if (!groupGone[groupID]) continue;
        delete groupGone[groupID];
        changed = true;
      }
      if (changed) publishGroups(groupGone);
    },

    hydrateGroupGone: (userID) => set(({ groupGone }) => ({ groupGone: { ...readGoneGroups(userID), ...groupGone } })),

    markUserDeleted: (userID) => {
      if (!userID || get().deletedUsers[userID]) return;
      set(({ deletedUsers }) => ({ deletedUsers: { ...deletedUsers, [userID]: true } }));
    },

    probeUserDeleted: async (userID) => {
      if (!userID || get().deletedUsers[userID] || lookups.inFlight.has(userID)) return;
      await lookUp([userID]);
    },

    ensureUsersChecked: (userIDs, selfUserID) => {
      const now = Date.now();
      const { deletedUsers } = get();
      const candidates = [...new Set(userIDs)].filter(
        (id) =>
          id &&
          id !== selfUserID &&
          id !== OFFICIAL_ACCOUNT_ID &&
          !deletedUsers[id] &&
          !lookups.inFlight.has(id) &&
          now - (lookups.confirmedAt.get(id) ?? Number.NEGATIVE_INFINITY) >= CONFIRMED_FRESH_MS &&
          (lookups.backoffs.get(id)?.nextAt ?? 0) <= now,
      );
      for (let start = 0; start < candidates.length; start += LOOKUP_BATCH) {
        void lookUp(candidates.slice(start, start + LOOKUP_BATCH));
      }
    },

    reset: () => {
      lookups = createLookups();
      set({ groupGone: {}, deletedUsers: {} });
    },
  };
});

let owner = '';
function watchOwner(userID: string): void {
  if (userID === owner) return;
  owner = userID;
  if (userID) useChatGoneStore.getState().hydrateGroupGone(userID);
}
watchOwner(useUserStore.getState().selfInfo.userID);
useUserStore.subscribe(({ selfInfo }) => watchOwner(selfInfo.userID));

const MEMBER_QUIT = 1504;
const MEMBER_KICKED = 1508;

interface MemberNotice {
  kickedUserList?: unknown;
  quitUser?: { userID?: string };
}

function readNotice(latestMsg: string): { contentType: number; detail: MemberNotice } | null {
  try {
    const { contentType, notificationElem } = JSON.parse(latestMsg) as Partial<ImMessage>;
    if (contentType !== MEMBER_QUIT && contentType !== MEMBER_KICKED) return null;
    const detail: unknown = JSON.parse(notificationElem?.detail ?? '');
    return typeof detail === 'object' && detail !== null ? { contentType, detail } : null;
  } catch {
    return null;
  }
}

const wasKicked = (detail: MemberNotice, userID: string) =>
  Array.isArray(detail.kickedUserList) && detail.kickedUserList.some((user) => user?.userID === userID);

/** Whether the chat's latest message tells that this user left the group or was removed. */
function isSelfGoneByNotice(latestMsg: string | undefined, selfUserID: string): boolean {
  const notice = latestMsg && selfUserID ? readNotice(latestMsg) : null;
  if (!notice) return false;
  if (notice.contentType === MEMBER_KICKED) return wasKicked(notice.detail, selfUserID);
  return notice.detail.quitUser?.userID === selfUserID;
}

export function groupLeaveKindOf(latestMsg: string | undefined, selfUserID: string): GroupLeaveKind {
  const notice = latestMsg && selfUserID ? readNotice(latestMsg) : null;
  return notice?.contentType === MEMBER_KICKED && wasKicked(notice.detail, selfUserID) ? 'removed' : 'left';
}

interface GoneFacts {
  groupGone: GroupGoneKind | undefined;
  isUserDeleted: boolean;
  selfUserID: string;
}

function goneStatus(record: GoneRecord, { groupGone, isUserDeleted, selfUserID }: GoneFacts): ChatGoneStatus {
  if (record.groupID) {
    if (groupGone === 'dismissed' || isGroupDismissedNotice(record.latestMsg ?? '')) return 'groupDismissed';
    return groupGone === 'left' || isSelfGoneByNotice(record.latestMsg, selfUserID) ? 'groupLeft' : null;
  }
  const isDeleted = isUserDeleted || isDeletedUser({ showName: record.showName, ex: record.userEx });
  return isDeleted ? 'deletedAccount' : null;
}

export function chatGoneStatusOf(record: GoneRecord): ChatGoneStatus {
  const { groupGone, deletedUsers } = useChatGoneStore.getState();
  return goneStatus(record, {
    groupGone: groupGone[record.groupID ?? ''],
    isUserDeleted: deletedUsers[record.userID ?? ''] === true,
    selfUserID: useUserStore.getState().selfInfo.userID,
  });
}

export function useChatGoneStatus(record: GoneRecord | null | undefined): ChatGoneStatus {
  const groupGone = useChatGoneStore((state) => state.groupGone[record?.groupID ?? '']);
  const isUserDeleted = useChatGoneStore((state) => state.deletedUsers[record?.userID ?? ''] === true);
  const selfUserID = useUserStore((state) => state.selfInfo.userID);
  return useMemo(
    () => (record ? goneStatus(record, { groupGone, isUserDeleted, selfUserID }) : null),
    [record, groupGone, isUserDeleted, selfUserID],
  );
}

export const isUserReachable = ({ userID, nickname }: { userID: string; nickname?: string }): boolean =>
  chatGoneStatusOf({ userID, showName: nickname }) === null;

export const isConversationReachable = (conversation: GoneRecord): boolean => chatGoneStatusOf(conversation) === null;

/** The text that stands in the list instead of a gone group's last message. */
export function chatGonePreviewKey(status: ChatGoneStatus, leaveKind: GroupLeaveKind = 'left'): string | null {
  if (status === 'groupDismissed') return 'chatGone.groupDismissedPreview';
  if (status !== 'groupLeft') return null;
  return leaveKind === 'removed' ? 'chatGone.groupRemovedPreview' : 'chatGone.groupLeftPreview';
}
