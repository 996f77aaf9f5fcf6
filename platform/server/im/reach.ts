import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { GROUP_STATUS, ROLE_LEVEL } from '@/im/types';
import { CODE } from './codes';
import { areFriends, isBlocked } from './friends';
import { groupRow, memberRow } from './groups';
import type { Im } from './im';
import { existingUser } from './users';

/** 0, or the code that refuses a message to this person. It waits for its reader, who may have been suspended. */
export function refusalByPerson(im: Im, userID: string, recvID: string): number {
  if (recvID === OFFICIAL_ACCOUNT_ID) return CODE.officialReadOnly;
  if (recvID === userID) return 0;
  if (!existingUser(im, recvID)) return CODE.noReceiver;
  if (isBlocked(im, recvID, userID)) return CODE.blocked;
  return areFriends(im, userID, recvID) ? 0 : CODE.notFriends;
}

/** The same for a group. */
export function refusalByGroup(im: Im, userID: string, groupID: string): number {
  const group = groupRow(im, groupID);
  if (!group) return CODE.noGroup;
  if (group.status === GROUP_STATUS.dismissed) return CODE.dismissed;
  const member = memberRow(im, groupID, userID);
  if (!member) return CODE.notMember;
  if (member.roleLevel !== ROLE_LEVEL.owner && member.muteEndTime > im.now()) return CODE.muted;
  return group.status === GROUP_STATUS.muted && member.roleLevel === ROLE_LEVEL.member ? CODE.allMuted : 0;
}

/**
 * May this person act, and that one or that group be acted on, now? 0, or the code of the refusal. To be asked by
 * everything but a message that one person's deed changes for another.
 */
export function refusalToReach(im: Im, userID: string, to: string): number {
  if (to === userID) return 0;
  if (groupRow(im, to)) return im.host.isActive(userID) ? refusalByGroup(im, userID, to) : CODE.noPermission;
  return refusalByPerson(im, userID, to) || refusalBetween(im, userID, to);
}

/** What keeps people apart who need not be friends, such as members of one group. */
export function refusalBetween(im: Im, userID: string, otherID: string): number {
  if (!im.host.isActive(userID) || !im.host.isActive(otherID)) return CODE.noPermission;
  return isBlocked(im, userID, otherID) || isBlocked(im, otherID, userID) ? CODE.blocked : 0;
}
