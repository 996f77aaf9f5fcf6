/*
 * Decides whether a chat can still be used, and if not, why. The facts come from the record
 * itself, including its latest message, and from the membership and people stores. One pure
 * function weighs them; a snapshot reader for plain code and a hook for components both feed it,
 * so the two give the same answer for the same facts.
 */
import { useMemo } from 'react';
import { parseRecord } from '@/base/records';
import { isDeletedUser, isGroupDismissedNotice } from '@/format/names';
import { latestMessageOf } from '@/im/latestMessage';
import { type ImGroupMember, NOTICE_TYPE } from '@/im/types';
import { type GroupEnd, useMembershipStore } from './useMembershipStore';
import { usePeopleStore } from './usePeopleStore';
import { selfUserID, useSelfUserID } from './useUserStore';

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

interface MemberNotice {
  kickedUserList?: unknown;
  quitUser?: { userID?: string };
}

/**
 * Null for other kinds of message and for a detail that cannot be read, so callers treat both as
 * no notice.
 */
function readNotice(latestMsg: string): { contentType: number; detail: MemberNotice } | null {
  const { contentType, notificationElem } = latestMessageOf({ latestMsg }) ?? {};
  if (contentType !== NOTICE_TYPE.memberLeft && contentType !== NOTICE_TYPE.membersRemoved) return null;
  const detail = parseRecord(notificationElem?.detail);
  return detail ? { contentType, detail } : null;
}

/**
 * The list comes from parsed JSON of unknown shape, hence the array check and the optional access
 * to its entries.
 */
const wasKicked = (detail: MemberNotice, userID: string) =>
  Array.isArray(detail.kickedUserList) && detail.kickedUserList.some((user) => user?.userID === userID);

/** Whether the chat's latest message tells that this user left the group or was removed. */
function isSelfGoneByNotice(latestMsg: string | undefined, selfUserID: string): boolean {
  const notice = latestMsg && selfUserID ? readNotice(latestMsg) : null;
  if (!notice) return false;
  if (notice.contentType === NOTICE_TYPE.membersRemoved) return wasKicked(notice.detail, selfUserID);
  return notice.detail.quitUser?.userID === selfUserID;
}

/**
 * Also gives 'left' when there is no notice at all, so the answer means something only once the
 * status is 'groupLeft'.
 */
export function groupLeaveKindOf(latestMsg: string | undefined, selfUserID: string): GroupLeaveKind {
  const notice = latestMsg && selfUserID ? readNotice(latestMsg) : null;
  return notice?.contentType === NOTICE_TYPE.membersRemoved && wasKicked(notice.detail, selfUserID)
    ? 'removed'
    : 'left';
}

interface GoneFacts {
  membership: ImGroupMember | GroupEnd | undefined;
  isUserDeleted: boolean;
  selfUserID: string;
}

/**
 * A groupID decides that the record is a group, and userID is then ignored. Dismissal is tested
 * first: a user removed from a group that was later disbanded sees 'groupDismissed', not
 * 'groupLeft'.
 */
function goneStatus(record: GoneRecord, { membership, isUserDeleted, selfUserID }: GoneFacts): ChatGoneStatus {
  if (record.groupID) {
    if (membership === 'dismissed' || isGroupDismissedNotice(record.latestMsg ?? '')) return 'groupDismissed';
    return membership === 'left' || isSelfGoneByNotice(record.latestMsg, selfUserID) ? 'groupLeft' : null;
  }
  const isDeleted = isUserDeleted || isDeletedUser({ showName: record.showName, ex: record.userEx });
  return isDeleted ? 'deletedAccount' : null;
}

/**
 * Reads the stores once and does not follow them; components need the hook. Only null marks a
 * deleted account, while undefined is somebody not looked up yet.
 */
export function chatGoneStatusOf(record: GoneRecord): ChatGoneStatus {
  return goneStatus(record, {
    membership: useMembershipStore.getState().memberships[record.groupID ?? ''],
    isUserDeleted: usePeopleStore.getState().people[record.userID ?? ''] === null,
    selfUserID: selfUserID(),
  });
}

/**
 * The selectors pick one entry each, so changes to other chats cause no render. The hooks run for
 * an absent record too, as their order must not change between renders.
 */
export function useChatGoneStatus(record: GoneRecord | null | undefined): ChatGoneStatus {
  const membership = useMembershipStore((state) => state.memberships[record?.groupID ?? '']);
  const isUserDeleted = usePeopleStore((state) => state.people[record?.userID ?? ''] === null);
  const selfUserID = useSelfUserID();
  return useMemo(
    () => (record ? goneStatus(record, { membership, isUserDeleted, selfUserID }) : null),
    [record, membership, isUserDeleted, selfUserID],
  );
}

export const isUserReachable = ({ userID, nickname }: { userID: string; nickname?: string }): boolean =>
  chatGoneStatusOf({ userID, showName: nickname }) === null;

export const isConversationReachable = (conversation: GoneRecord): boolean => chatGoneStatusOf(conversation) === null;

/** The text that stands in the list instead of a gone group's last message. */
export function chatGonePreviewKey(status: ChatGoneStatus, leaveKind: GroupLeaveKind = 'left'): string | null {
  // A deleted account gets null below, so the list has no replacement text for it.
  if (status === 'groupDismissed') return 'chatGone.groupDismissedPreview';
  if (status !== 'groupLeft') return null;
  return leaveKind === 'removed' ? 'chatGone.groupRemovedPreview' : 'chatGone.groupLeftPreview';
}
