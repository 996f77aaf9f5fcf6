/*
 * Carries out what people do with groups, from founding and inviting to muting, handing over and
 * dismissing. An action checks the group and the caller's standing by helpers that throw ImError,
 * then writes, tells the members by an event and, where the conversation should show it, posts a
 * notice. Changes to a member's level, nickname or mute go through changeMember, which stamps a
 * new ver and tells everybody in the group; tellGroup does the same for the fields of the group
 * itself. People enter and leave through the membership module.
 */
import { randomInt } from 'node:crypto';
import { looksLike } from '@platform/server/names';
import type { GroupMembersChoice, ImRequests } from '@platform/wire';
import { groupConversationID } from '@/im/conversationIds';
import { GROUP_INFO_FIELDS, type ImGroup, type ImGroupMember, JOIN_SOURCE, NOTICE_TYPE, ROLE_LEVEL } from '@/im/types';
import { CODE } from './codes';
import { askToJoin, refuseOpenRequests, settleRequest, showOpenRequests } from './groupRequests';
import {
  groupRecord,
  groupRow,
  isManager,
  type MemberRow,
  memberIDs,
  memberRecord,
  memberRow,
  memberRows,
  requireGroup,
  requireManager,
  requireMember,
} from './groups';
import { type Im, tell } from './im';
import { ImError } from './imError';
import { admit, closeMembership, expel, recount, tellConversation } from './membership';
import { markAnnounced } from './messages';
import { postGroupNotice } from './notices';
import { requireOwnPath } from './ownMedia';
import { spendOnOne } from './pace';
import { refusalBetween, refusalToReach } from './reach';
import { named } from './users';

type Argument<M extends keyof ImRequests> = ImRequests[M]['p'];

/**
 * How many members somebody outside the group gets to see, if the group shows them at all.
 */
const OUTSIDERS_SEE = 10;

function newGroupID(im: Im): string {
  // Draws again until the number is free. The upper bound of randomInt is exclusive, so 9999999999
  // is the highest result.
  for (;;) {
    // ten digits, so that it is never a user's
    const groupID = String(randomInt(1_000_000_000, 10_000_000_000));
    if (!groupRow(im, groupID)) return groupID;
  }
}

function requireGroupFace(im: Im, url: string): string {
  const path = requireOwnPath(im, url);
  // it stays for good: whoever has left goes on seeing the group as it was
  im.host.holdFiles(path, path);
  // This path, not the URL that was passed in, is what goes into the group's row.
  return path;
}

export function createGroup(im: Im, userID: string, { groupInfo, memberUserIDs }: Argument<'createGroup'>): ImGroup {
  const groupID = newGroupID(im);
  const ver = im.clock.tick();
  // ?5 makes the founder both creator and owner, and ?7 gives memberVer and ver the same starting
  // value.
  im.db.run(
    `insert into im_groups (groupID, groupName, faceURL, createTime, creatorUserID, ownerUserID, applyMemberFriend,
     memberVer, ver) values (?1, ?2, ?3, ?4, ?5, ?5, ?6, ?7, ?7)`,
    groupID,
    groupInfo.groupName,
    groupInfo.faceURL ? requireGroupFace(im, groupInfo.faceURL) : '',
    im.now(),
    userID,
    groupInfo.applyMemberFriend ?? 0,
    ver,
  );
  // The founder is put in without the reach check, which applies only to the people he names.
  admit(im, groupID, [userID, ...reachable(im, userID, memberUserIDs)], {
    joinSource: JOIN_SOURCE.invitation,
    inviterUserID: userID,
  });
  postGroupNotice(im, groupID, userID, NOTICE_TYPE.groupCreated);
  // Read back from the database, so the answer shows the group as it is after the members came in.
  return groupRecord(requireGroup(im, groupID));
}

/** People bring into groups whom they may reach. The others are left out, or refused when nobody else is named. */
function reachable(im: Im, userID: string, userIDs: string[]): string[] {
  // Duplicates count once. With Dora out of reach, [ben, ben, dora] gives [ben], while [dora]
  // alone throws; an empty list stays empty and throws nothing.
  const found = [...new Set(userIDs)].filter((id) => refusalToReach(im, userID, id) === 0);
  const [refused] = userIDs;
  // The reason that holds for the first person named stands for the whole list.
  if (found.length === 0 && refused) throw new ImError(refusalToReach(im, userID, refused), 'not within your reach');
  for (const id of found) spendOnOne(im, userID, 'invite', id);
  return found;
}

export function inviteToGroup(im: Im, userID: string, { groupID, reason, userIDList }: GroupMembersChoice): void {
  const group = requireGroup(im, groupID);
  const inviter = requireMember(im, groupID, userID);
  const invited = reachable(im, userID, userIDList);
  // In a group with verification, the invitation of a plain member only becomes a request for each
  // person, which a manager has to answer. A manager's own invitation lets them in at once.
  if (group.needVerification === 1 && !isManager(inviter)) {
    for (const invitedID of invited) {
      // Whoever is in the group already needs no request.
      if (memberRow(im, groupID, invitedID)) continue;
      askToJoin(im, groupID, invitedID, { reqMsg: reason, joinSource: JOIN_SOURCE.invitation, inviterUserID: userID });
    }
    return;
  }
  const added = admit(im, groupID, invited, { joinSource: JOIN_SOURCE.invitation, inviterUserID: userID });
  // Nobody new has come in, so there is nothing to announce.
  if (added.length === 0) return;
  for (const addedID of added) {
    // Somebody who had asked to join may still have an open request; it would go on waiting for an
    // answer although he is in. For the others this changes nothing.
    settleRequest(im, groupID, addedID, { handleResult: 1, handleUserID: userID, handledMsg: '' });
  }
  postGroupNotice(im, groupID, userID, NOTICE_TYPE.membersInvited, {
    invitedUserList: added.map((id) => named(im, id)),
  });
}

/** The member that `userID` wants to act on, if his level allows it. */
function requireBelow(im: Im, groupID: string, userID: string, targetID: string): MemberRow {
  const actor = requireMember(im, groupID, userID);
  const target = requireMember(im, groupID, targetID);
  // Equal levels are not enough: an admin cannot act on another admin, and nobody can act on
  // himself.
  if (!isManager(actor) || actor.roleLevel <= target.roleLevel) throw new ImError(CODE.noPermission, 'not below you');
  return target;
}

export function kickMembers(im: Im, userID: string, { groupID, userIDList }: GroupMembersChoice): void {
  requireGroup(im, groupID);
  // Needed beside requireBelow, which is not called at all when none of the named people is in the
  // group.
  requireManager(im, groupID, userID);
  const present = [...new Set(userIDList)].filter((id) => memberRow(im, groupID, id));
  // All are checked before anybody is expelled, so one member who is not below the caller stops
  // the whole removal.
  for (const targetID of present) requireBelow(im, groupID, userID, targetID);
  expel(im, groupID, present, userID, 'removed');
}

export function quitGroup(im: Im, userID: string, groupID: string): void {
  requireGroup(im, groupID);
  const member = requireMember(im, groupID, userID);
  // An owner has to hand the group over or dismiss it instead.
  if (member.roleLevel === ROLE_LEVEL.owner) throw new ImError(CODE.noPermission, 'the owner cannot leave');
  // The host's ban on leaving holds for plain members only; admins may still go.
  if (member.roleLevel === ROLE_LEVEL.member && im.host.disallowLeave(groupID)) {
    throw new ImError(CODE.noPermission, 'members may not leave');
  }
  expel(im, groupID, [userID], userID, 'left');
}

function requireOwner(im: Im, groupID: string, userID: string): void {
  requireGroup(im, groupID);
  if (requireMember(im, groupID, userID).roleLevel !== ROLE_LEVEL.owner) {
    throw new ImError(CODE.noPermission, 'only for the owner');
  }
}

export function dismissGroup(im: Im, userID: string, groupID: string): void {
  requireOwner(im, groupID, userID);
  // Comes while the managers are still members, since they are told of each refusal along with the
  // applicant.
  refuseOpenRequests(im, groupID, userID);
  im.host.groupDismissed(groupID);
  // Posted before the memberships close: its seq becomes their endSeq, so the notice of the end is
  // the last message that belongs to them.
  const { seq } = postGroupNotice(im, groupID, userID, NOTICE_TYPE.groupDismissed, {
    group: { groupID, groupName: requireGroup(im, groupID).groupName },
  });
  const ver = im.clock.tick();
  // Collected before the memberships close, because the event and the conversation updates below
  // still go to these people.
  const members = memberIDs(im, groupID);
  im.db.run('update im_groups set status = 2, ver = ? where groupID = ?', ver, groupID);
  for (const memberID of members) closeMembership(im, groupID, memberID, { endSeq: seq, ver, gone: 1 });
  const group = groupRow(im, groupID);
  if (group) tell(im, members, 'OnGroupDismissed', groupRecord(group), { ver });
  for (const memberID of members) tellConversation(im, memberID, groupConversationID(groupID), ver);
}

export function transferGroup(
  im: Im,
  userID: string,
  { groupID, newOwnerUserID }: Argument<'transferGroupOwner'>,
): void {
  requireOwner(im, groupID, userID);
  requireMember(im, groupID, newOwnerUserID);
  if (newOwnerUserID === userID) return;
  // The new owner must be a person in the eyes of the host, and nothing may stand between the two,
  // such as makes refusalBetween return a code other than 0.
  const mayTakeOver = im.host.isPerson(newOwnerUserID) && refusalBetween(im, userID, newOwnerUserID) === 0;
  if (!mayTakeOver) throw new ImError(CODE.noPermission, 'not to this member');
  handOver(im, groupID, userID, newOwnerUserID);
}

/**
 * Checks neither the caller's rights nor the new owner; that is up to the caller, as in
 * transferGroup.
 */
export function handOver(im: Im, groupID: string, userID: string, newOwnerUserID: string): void {
  im.db.run('update im_groups set ownerUserID = ? where groupID = ?', newOwnerUserID, groupID);
  tellGroup(im, groupID, im.clock.tick());
  // The former owner becomes a plain member, not an admin. Each of the two changes has its own ver
  // and event, and the old owner steps down first, so the members are never told of two owners at
  // once.
  setRole(im, groupID, userID, ROLE_LEVEL.member);
  setRole(im, groupID, newOwnerUserID, ROLE_LEVEL.owner);
  postGroupNotice(im, groupID, userID, NOTICE_TYPE.newOwner, { newGroupOwner: named(im, newOwnerUserID) });
}

export function setRole(im: Im, groupID: string, userID: string, roleLevel: ImGroupMember['roleLevel']): void {
  // The old level has to be read before the change, for the comparison below.
  const before = requireMember(im, groupID, userID).roleLevel;
  changeMember(im, groupID, userID, 'roleLevel', roleLevel);
  // Only a rise from below admin brings the waiting requests. An admin who becomes owner has been
  // able to see them already.
  if (before < ROLE_LEVEL.admin && roleLevel >= ROLE_LEVEL.admin) showOpenRequests(im, groupID, userID);
}

function changeMember(
  im: Im,
  groupID: string,
  userID: string,
  field: 'roleLevel' | 'nickname' | 'muteEndTime',
  value: string | number,
): void {
  const ver = im.clock.tick();
  // The column name is put into the statement as text, because a placeholder can stand for values
  // only. `field` must therefore stay a closed list of names and never come from a request.
  im.db.run(
    `update im_group_members set ${field} = ?, ver = ? where groupID = ? and userID = ?`,
    value,
    ver,
    groupID,
    userID,
  );
  tellMember(im, groupID, userID, ver);
}

/** The member looks or is called different, or may do other things. */
export function tellMember(im: Im, groupID: string, userID: string, ver: number): void {
  recount(im, groupID, ver);
  // Sends the row as it is stored, so the change and its ver must be written before this is
  // called.
  tell(im, memberIDs(im, groupID), 'OnGroupMemberInfoChanged', memberRecord(requireMember(im, groupID, userID)), {
    ver,
  });
}

/**
 * Callers write their fields first and call this once at the end; several changed fields then go
 * out as one event with one ver.
 */
function tellGroup(im: Im, groupID: string, ver: number): void {
  im.db.run('update im_groups set ver = ? where groupID = ?', ver, groupID);
  tell(im, memberIDs(im, groupID), 'OnGroupInfoChanged', groupRecord(requireGroup(im, groupID)), { ver });
}

export function setGroupInfo(im: Im, userID: string, { groupID, ...changes }: Argument<'setGroupInfo'>): void {
  requireGroup(im, groupID);
  requireManager(im, groupID, userID);
  // the name and an announcement speak to everybody, as a message does
  const refusal = refusalToReach(im, userID, groupID);
  if (refusal) throw new ImError(refusal, 'you cannot write here');
  // An empty faceURL skips this and removes the picture in the loop below.
  if (changes.faceURL) changes.faceURL = requireGroupFace(im, changes.faceURL);
  for (const field of GROUP_INFO_FIELDS) {
    const value = changes[field];
    // Undefined means that the field stays as it is, while an empty text or 0 is written. The
    // column names come from the fixed list, not from the request.
    if (value !== undefined) im.db.run(`update im_groups set ${field} = ? where groupID = ?`, value, groupID);
  }
  // Removing the announcement also records when and by whom, but only one with text is marked as
  // announced.
  if (changes.notification !== undefined) {
    im.db.run(
      'update im_groups set notificationUpdateTime = ?, notificationUserID = ? where groupID = ?',
      im.now(),
      userID,
      groupID,
    );
    if (changes.notification) markAnnounced(im, groupConversationID(groupID), userID);
  }
  tellGroup(im, groupID, im.clock.tick());
  // One call posts one notice, and a new name goes before an announcement: if both change, only
  // groupRenamed is posted. The event from tellGroup carries both.
  if (changes.groupName !== undefined) {
    postGroupNotice(im, groupID, userID, NOTICE_TYPE.groupRenamed, { group: { groupName: changes.groupName } });
  } else {
    postGroupNotice(
      im,
      groupID,
      userID,
      changes.notification === undefined ? NOTICE_TYPE.groupInfoChanged : NOTICE_TYPE.announcement,
    );
  }
}

export function muteGroup(im: Im, userID: string, { groupID, isMute }: Argument<'changeGroupMute'>): void {
  requireGroup(im, groupID);
  requireManager(im, groupID, userID);
  // The same column holds 2 once a group is dismissed; here it switches between 3 for muted and 0.
  im.db.run('update im_groups set status = ? where groupID = ?', isMute ? 3 : 0, groupID);
  tellGroup(im, groupID, im.clock.tick());
  postGroupNotice(im, groupID, userID, isMute ? NOTICE_TYPE.allMuted : NOTICE_TYPE.allUnmuted);
}

export function muteMember(
  im: Im,
  userID: string,
  { groupID, userID: targetID, mutedSeconds }: Argument<'changeGroupMemberMute'>,
): void {
  requireGroup(im, groupID);
  requireBelow(im, groupID, userID, targetID);
  // The end is stored as a time in milliseconds: 600 seconds give im.now() + 600000. Zero or less
  // lifts the mute.
  changeMember(im, groupID, targetID, 'muteEndTime', mutedSeconds > 0 ? im.now() + mutedSeconds * 1000 : 0);
  const mutedUser = named(im, targetID);
  if (mutedSeconds > 0) postGroupNotice(im, groupID, userID, NOTICE_TYPE.memberMuted, { mutedUser, mutedSeconds });
  else postGroupNotice(im, groupID, userID, NOTICE_TYPE.memberUnmuted, { mutedUser });
}

/** What somebody says in a group stands beside the name only, in the chats list and in notifications. */
function isNameOfAnother(im: Im, { groupID, userID, nickname }: Argument<'setGroupMemberInfo'>): boolean {
  // An empty name is nobody's, so a member can drop his nickname without a comparison.
  if (!nickname) return false;
  const others = im.db.all<{ inGroup: string; own: string }>(
    `select m.nickname as inGroup, u.nickname as own from im_group_members m join im_users u on u.userID = m.userID
     where m.groupID = ? and m.gone = 0 and m.userID <> ?`,
    groupID,
    userID,
  );
  // Each of the others is compared by the name of his account and by his nickname in the group. An
  // empty nickname means that he has none there and is left out.
  return others.some(
    ({ inGroup, own }) => looksLike(nickname, own) || (inGroup !== '' && looksLike(nickname, inGroup)),
  );
}

export function setOwnNickname(im: Im, userID: string, argument: Argument<'setGroupMemberInfo'>): void {
  if (argument.userID !== userID) throw new ImError(CODE.noPermission, 'only your own name');
  requireGroup(im, argument.groupID);
  requireMember(im, argument.groupID, userID);
  if (isNameOfAnother(im, argument)) throw new ImError(CODE.taken, 'another member goes by this name');
  changeMember(im, argument.groupID, userID, 'nickname', argument.nickname);
}

export function membersFor(im: Im, userID: string, groupID: string): ImRequests['members']['d'] {
  const group = requireGroup(im, groupID);
  const members = memberRows(im, groupID).map(memberRecord);
  // Members get the full list with its memberVer. Others get the first ten at most, with ver 0, or
  // an error if lookMemberInfo is 1.
  if (members.some((member) => member.userID === userID)) return { members, ver: group.memberVer };
  if (group.lookMemberInfo === 1) throw new ImError(CODE.notMember, 'only members may see the members');
  return { members: members.slice(0, OUTSIDERS_SEE), ver: 0 };
}
