/*
 * Adds users to a group and takes them out, keeping member rows, each user's view of the
 * conversation and the group's count in step. Both directions write their rows with one tick of
 * the clock, recount, and only then send events with the same number. A user's view is a window of
 * sequence numbers: admission sets its lower end, closing a membership sets its upper end and
 * keeps the row.
 */
import { groupConversationID } from '@/im/conversationIds';
import { type ImGroup, NOTICE_TYPE } from '@/im/types';
import { conversationRow, openGroupConversation, sideRow, stateWriter } from './conversations';
import { groupRecord, groupRow, memberIDs, memberRecord, memberRow, requireGroup } from './groups';
import { type Im, tell } from './im';
import { postGroupNotice } from './notices';
import { named, requireUser } from './users';

interface Joining {
  joinSource: number;
  inviterUserID: string;
}

/** Lets users in, without a notice; those who belong to the group already are left out of the answer. */
export function admit(im: Im, groupID: string, userIDs: string[], joining: Joining): string[] {
  // Read before the inserts, so it stays the list of earlier members to whom the events below go.
  // The set drops IDs named twice in one call.
  const before = memberIDs(im, groupID);
  const newcomers = [...new Set(userIDs)].filter((userID) => !before.includes(userID));
  if (newcomers.length === 0) return [];
  for (const userID of newcomers) requireUser(im, userID);
  const { ownerUserID } = requireGroup(im, groupID);
  const ver = im.clock.tick();
  // With maxSeq 41 each newcomer gets hasReadSeq 41 and minSeq 42, so older messages lie outside
  // his window. Someone who comes back has his old row reopened, since endSeq returns to null.
  const { conversationID, maxSeq } = openGroupConversation(im, groupID);
  for (const userID of newcomers) {
    im.db.run(
      `insert or replace into im_group_members (groupID, userID, roleLevel, joinTime, joinSource, inviterUserID, ver)
       values (?, ?, ?, ?, ?, ?, ?)`,
      groupID,
      userID,
      userID === ownerUserID ? 100 : 20,
      im.now(),
      joining.joinSource,
      joining.inviterUserID,
      ver,
    );
    // a new member sees the conversation from the notice of his joining on
    im.db.run(
      `insert into im_user_conversations (userID, conversationID, hasReadSeq, minSeq, ver) values (?1, ?2, ?3, ?3 + 1, ?4)
       on conflict do update set hasReadSeq = ?3, minSeq = ?3 + 1, endSeq = null, endName = null, endFace = null, groupAtType = 0, keepTime = 0, ver = ?4`,
      userID,
      conversationID,
      maxSeq,
      ver,
    );
  }
  const group = recount(im, groupID, ver);
  for (const userID of newcomers) {
    const member = memberRow(im, groupID, userID);
    if (!member) continue;
    // Earlier members hear of each newcomer, and he hears of himself; newcomers are not told of
    // one another here.
    tell(im, [userID, ...before], 'OnGroupMemberAdded', memberRecord(member), { ver });
    tell(im, [userID], 'OnJoinedGroupAdded', group, { ver });
  }
  tell(im, before, 'OnGroupInfoChanged', group, { ver });
  return newcomers;
}

/**
 * Counts the rows with gone = 0 instead of adding or subtracting, so it must run after the member
 * rows are written.
 */
export function recount(im: Im, groupID: string, ver: number): ImGroup {
  im.db.run(
    `update im_groups set memberVer = ?1, ver = ?1, memberCount =
     (select count(*) from im_group_members where groupID = ?2 and gone = 0) where groupID = ?2`,
    ver,
    groupID,
  );
  return groupRecord(requireGroup(im, groupID));
}

/** Takes members out. The notice comes first: it is the last thing that they see of the group. */
export function expel(im: Im, groupID: string, userIDs: string[], byUserID: string, notice: 'left' | 'removed'): void {
  // IDs without a member row drop out here. The rows are kept from before the closing because the
  // events at the end describe them.
  const leaving = userIDs.flatMap((userID) => memberRow(im, groupID, userID) ?? []);
  if (leaving.length === 0) return;
  // The seq of the notice becomes endSeq: if it is 57, the window of those leaving ends with 57
  // and still includes it.
  const { seq } =
    notice === 'left'
      ? postGroupNotice(im, groupID, byUserID, NOTICE_TYPE.memberLeft, { quitUser: named(im, byUserID) })
      : postGroupNotice(im, groupID, byUserID, NOTICE_TYPE.membersRemoved, {
          kickedUserList: leaving.map(({ userID }) => named(im, userID)),
        });
  const ver = im.clock.tick();
  for (const { userID } of leaving)
    closeMembership(im, groupID, userID, { endSeq: seq, ver, gone: notice === 'left' ? 1 : 2 });
  const group = recount(im, groupID, ver);
  const remaining = memberIDs(im, groupID);
  for (const member of leaving) {
    tell(im, [member.userID], 'OnJoinedGroupDeleted', group, { ver });
    tell(im, remaining, 'OnGroupMemberDeleted', memberRecord(member), { ver });
    tellConversation(im, member.userID, groupConversationID(groupID), ver);
  }
  tell(im, remaining, 'OnGroupInfoChanged', group, { ver });
}

/** From now on the user sees the group only up to `endSeq`. */
export function closeMembership(
  im: Im,
  groupID: string,
  userID: string,
  { endSeq, ver, gone }: { endSeq: number; ver: number; gone: 1 | 2 },
): void {
  // Copied into the user's own row, so later changes to the group row leave these two values
  // alone.
  const { groupName = '', faceURL = '' } = groupRow(im, groupID) ?? {};
  im.db.run(
    'update im_group_members set gone = ?, ver = ? where groupID = ? and userID = ?',
    gone,
    ver,
    groupID,
    userID,
  );
  im.db.run(
    `update im_user_conversations set endSeq = ?, endName = ?, endFace = ?, ver = ?
     where userID = ? and conversationID = ?`,
    endSeq,
    groupName,
    faceURL,
    ver,
    userID,
    groupConversationID(groupID),
  );
}

/**
 * Reads the state as it is stored now, so it belongs after the writes. Without a connected device
 * it returns before any query.
 */
export function tellConversation(im: Im, userID: string, conversationID: string, ver: number): void {
  if (im.devices.of(userID).size === 0) return;
  const conversation = conversationRow(im, conversationID);
  const side = sideRow(im, userID, conversationID);
  if (conversation && side) tell(im, [userID], 'conversation', stateWriter(im, conversation)(side), { ver });
}
