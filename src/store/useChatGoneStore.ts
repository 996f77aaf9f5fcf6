/*
 * Decides whether a chat can still be used or only read, and keeps for each group how it ended.
 * These marks live in the store and are mirrored to local storage under a key that holds the user
 * ID; a watcher on the user store loads them when another user signs in. `goneStatus` works out
 * the answer from the marks, the chat's latest message and the people store. `chatGoneStatusOf`
 * reads these sources once, for code outside React, and `useChatGoneStatus` subscribes to them, so
 * both give the same answer for the same facts.
 */
import { useMemo } from 'react';
import { create } from 'zustand';
import { readLocal, writeLocal } from '@/base/storage';
import { isDeletedUser, isGroupDismissedNotice } from '@/format/names';
import type { ImMessage } from '@/im/types';
import { usePeopleStore } from './usePeopleStore';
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
  setGroupGone(groupID: string, kind?: GroupGoneKind): void;
  clearGroup(groupID: string): void;
  syncGroupGone(kinds: Record<string, GroupGoneKind>, clear: string[]): void;
  hydrateGroupGone(userID: string): void;
  reset(): void;
}

const goneKey = (userID: string) => `vrel.groupGone.${userID}`;

/**
 * Unreadable JSON or a stored value that is no object gives an empty map. Bad entries are dropped
 * singly: `{"g1":"left","g2":"x"}` still yields g1.
 */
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
  // The way by which changed marks reach both storage and state. Without a user ID the state
  // changes but nothing is stored, as the key would belong to nobody.
  const publishGroups = (groupGone: Record<string, GroupGoneKind>) => {
    const { userID } = useUserStore.getState().selfInfo;
    if (userID) writeLocal(goneKey(userID), JSON.stringify(groupGone));
    set({ groupGone });
  };

  return {
    groupGone: {},

    // Without a kind the mark is removed, which is how `clearGroup` works. A kind that `mayBecome`
    // refuses is ignored, so a repeated signal neither writes nor wakes subscribers.
    setGroupGone: (groupID, kind) => {
      const { groupGone } = get();
      if (!groupID) return;
      if (kind) {
        if (mayBecome(groupGone[groupID], kind)) publishGroups({ ...groupGone, [groupID]: kind });
        return;
      }
      if (!groupGone[groupID]) return;
      // A copy without the group, because the old object is still the state that subscribers
      // compare with.
      const { [groupID]: _, ...rest } = groupGone;
      publishGroups(rest);
    },
    clearGroup: (groupID) => get().setGroupGone(groupID),

    // Gathers all changes in one copy and publishes at most once. `clear` is applied after
    // `kinds`, so a group named in both ends up without a mark.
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

    // Marks already in memory win over stored ones: a signal may have come before the stored marks
    // were read. It sets the state directly, as there is nothing new to write back.
    hydrateGroupGone: (userID) => set(({ groupGone }) => ({ groupGone: { ...readGoneGroups(userID), ...groupGone } })),

    // Empties the memory only; what is stored stays for the next `hydrateGroupGone`.
    reset: () => set({ groupGone: {} }),
  };
});

let owner = '';
/**
 * The user store reports every change of its state, also a new nickname, so the ID is compared
 * first. An empty ID is noted as well: the same user signing in again is then a change and loads
 * the marks anew.
 */
function watchOwner(userID: string): void {
  if (userID === owner) return;
  owner = userID;
  if (userID) useChatGoneStore.getState().hydrateGroupGone(userID);
}
// `subscribe` reports later changes only, so a user who is already there has to be handled by
// hand.
watchOwner(useUserStore.getState().selfInfo.userID);
useUserStore.subscribe(({ selfInfo }) => watchOwner(selfInfo.userID));

const MEMBER_QUIT = 1504;
const MEMBER_KICKED = 1508;

interface MemberNotice {
  kickedUserList?: unknown;
  quitUser?: { userID?: string };
}

/**
 * The notice is JSON within JSON: `detail` is a string inside the parsed message. The content type
 * is checked first, so that other messages are spared the second parse. Whatever cannot be parsed
 * gives null.
 */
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

/**
 * The list comes out of parsed JSON and may have any shape, hence the array check and the `?.` for
 * null entries.
 */
const wasKicked = (detail: MemberNotice, userID: string) =>
  Array.isArray(detail.kickedUserList) && detail.kickedUserList.some((user) => user?.userID === userID);

/** Whether the chat's latest message tells that this user left the group or was removed. */
function isSelfGoneByNotice(latestMsg: string | undefined, selfUserID: string): boolean {
  // Without an own ID nobody could be matched, so the message is not even parsed.
  const notice = latestMsg && selfUserID ? readNotice(latestMsg) : null;
  if (!notice) return false;
  if (notice.contentType === MEMBER_KICKED) return wasKicked(notice.detail, selfUserID);
  return notice.detail.quitUser?.userID === selfUserID;
}

/**
 * Gives 'removed' only if the message itself names this user among the kicked. Everything else,
 * also a missing message, counts as 'left'.
 */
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
  // A group ID decides which rules hold: such a record is not checked for a deleted account,
  // whatever its `userID` says.
  if (record.groupID) {
    // Tested before leaving, so that a group which the user left and which was then disbanded
    // shows as disbanded.
    if (groupGone === 'dismissed' || isGroupDismissedNotice(record.latestMsg ?? '')) return 'groupDismissed';
    return groupGone === 'left' || isSelfGoneByNotice(record.latestMsg, selfUserID) ? 'groupLeft' : null;
  }
  const isDeleted = isUserDeleted || isDeletedUser({ showName: record.showName, ex: record.userEx });
  return isDeleted ? 'deletedAccount' : null;
}

export function chatGoneStatusOf(record: GoneRecord): ChatGoneStatus {
  // A user counts as deleted here only if the people store holds null. One it does not know gives
  // undefined and stays usable.
  return goneStatus(record, {
    groupGone: useChatGoneStore.getState().groupGone[record.groupID ?? ''],
    isUserDeleted: usePeopleStore.getState().people[record.userID ?? ''] === null,
    selfUserID: useUserStore.getState().selfInfo.userID,
  });
}

export function useChatGoneStatus(record: GoneRecord | null | undefined): ChatGoneStatus {
  // The selectors pick single values, so a change to another group or person does not render this
  // component again.
  const groupGone = useChatGoneStore((state) => state.groupGone[record?.groupID ?? '']);
  const isUserDeleted = usePeopleStore((state) => state.people[record?.userID ?? ''] === null);
  const selfUserID = useUserStore((state) => state.selfInfo.userID);
  // Spares parsing the latest message on each render. The record is compared by identity: one
  // changed in place would keep its old status.
  return useMemo(
    () => (record ? goneStatus(record, { groupGone, isUserDeleted, selfUserID }) : null),
    [record, groupGone, isUserDeleted, selfUserID],
  );
}

/**
 * No `ex` is passed, so the people store and the nickname have to tell whether the account is
 * deleted.
 */
export const isUserReachable = ({ userID, nickname }: { userID: string; nickname?: string }): boolean =>
  chatGoneStatusOf({ userID, showName: nickname }) === null;

export const isConversationReachable = (conversation: GoneRecord): boolean => chatGoneStatusOf(conversation) === null;

/** The text that stands in the list instead of a gone group's last message. */
export function chatGonePreviewKey(status: ChatGoneStatus, leaveKind: GroupLeaveKind = 'left'): string | null {
  // Null means that no text replaces the last message, which is so for usable chats and for
  // deleted accounts. `leaveKind` matters for 'groupLeft' alone.
  if (status === 'groupDismissed') return 'chatGone.groupDismissedPreview';
  if (status !== 'groupLeft') return null;
  return leaveKind === 'removed' ? 'chatGone.groupRemovedPreview' : 'chatGone.groupLeftPreview';
}
