import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { pairConversationID } from '@/im/conversationIds';
import { ROLE_LEVEL } from '@/im/types';
import { deleteFriend, settleFriendRequest, tellFriend } from './friendActions';
import { dismissGroup, handOver, tellMember } from './groupActions';
import { settleRequest } from './groupRequests';
import { memberRows } from './groups';
import { type Im, tell } from './im';
import { expel } from './membership';
import { removeMessages } from './messages';
import { existingUser, requireUser, selfRecord, userRow } from './users';

interface AccountProfile {
  userID: string;
  nickname: string;
  faceURL: string;
  ex?: string;
  createTime?: number;
}

/** A new account, or a changed one. Its own devices read the rest of the profile again, whatever has changed. */
export function putUser(im: Im, { userID, nickname, faceURL, ex, createTime }: AccountProfile): void {
  const before = userRow(im, userID);
  const profile = { nickname, faceURL, ex: ex ?? before?.ex ?? '' };
  if (before && !before.gone && Object.entries(profile).every(([key, value]) => Reflect.get(before, key) === value)) {
    tell(im, [userID], 'OnSelfInfoUpdated', selfRecord(before));
    return;
  }
  im.host.holdFiles(userID, faceURL);
  const ver = im.clock.tick();
  im.db.run(
    'insert or replace into im_users (userID, nickname, faceURL, ex, createTime, ver) values (?, ?, ?, ?, ?, ?)',
    userID,
    nickname,
    faceURL,
    profile.ex,
    createTime ?? before?.createTime ?? im.now(),
    ver,
  );
  if (!before) return;
  tell(im, [userID], 'OnSelfInfoUpdated', selfRecord(requireUser(im, userID)), { ver });
  im.db.run('update im_friends set ver = ? where userID = ? and gone = 0', ver, userID);
  for (const holderID of holdersOf(im, userID)) tellFriend(im, 'OnFriendInfoChanged', holderID, userID, ver);
  // the member lists that devices keep hold name and picture
  for (const groupID of groupsOf(im, userID)) tellMember(im, groupID, userID, ver);
}

const holdersOf = (im: Im, userID: string) =>
  im.db
    .all<{ ownerUserID: string }>('select ownerUserID from im_friends where userID = ? and gone = 0', userID)
    .map(({ ownerUserID }) => ownerUserID);

export const groupsOf = (im: Im, userID: string) =>
  im.db
    .all<{ groupID: string }>('select groupID from im_group_members where userID = ? and gone = 0', userID)
    .map(({ groupID }) => groupID);

export const onlookersOf = (im: Im, userID: string): string[] =>
  im.db
    .all<{ userID: string }>(
      `select other.userID from im_user_conversations own join im_user_conversations other using (conversationID)
       where own.userID = ?1 and other.userID <> ?1 union select ownerUserID from im_friends where userID = ?1 and gone = 0`,
      userID,
    )
    .map((row) => row.userID);

/** Takes a deleted account out of everything but the conversations of others. */
export function dropUser(im: Im, userID: string, withMessages: boolean): void {
  if (!existingUser(im, userID)) return;
  // first of all: what is posted from here on, such as that somebody has left a group, names nobody
  im.db.run("update im_users set nickname = '', faceURL = '', ex = '' where userID = ?", userID);
  im.host.holdFiles(userID, '');
  im.db.run("update im_group_members set nickname = '' where userID = ?", userID);
  for (const groupID of groupsOf(im, userID)) leaveForGood(im, groupID, userID);
  for (const holderID of holdersOf(im, userID)) deleteFriend(im, holderID, userID);
  const friends = im.db.all<{ userID: string }>(
    'select userID from im_friends where ownerUserID = ? and gone = 0',
    userID,
  );
  for (const friend of friends) deleteFriend(im, userID, friend.userID);
  if (withMessages) {
    const sent = im.db.all<{ conversationID: string; seqs: string }>(
      `select conversationID, json_group_array(seq) as seqs from im_messages where sendID = ? and status < 4 and contentType < 1000
       group by conversationID`,
      userID,
    );
    for (const { conversationID, seqs } of sent) removeMessages(im, conversationID, JSON.parse(seqs), 'all');
  }
  forgetOwnRecords(im, userID);
  refuseAllOf(im, userID);
  im.db.run('update im_users set gone = 1, ver = ? where userID = ?', im.clock.tick(), userID);
}

/** Nobody can answer them any more. */
function refuseAllOf(im: Im, userID: string): void {
  const asked = im.db.all<{ fromUserID: string; toUserID: string }>(
    'select fromUserID, toUserID from im_friend_requests where handleResult = 0 and (fromUserID = ?1 or toUserID = ?1)',
    userID,
  );
  for (const { fromUserID, toUserID } of asked) settleFriendRequest(im, fromUserID, toUserID, false, '');
  const groups = im.db.all<{ groupID: string }>(
    'select groupID from im_group_requests where handleResult = 0 and userID = ?',
    userID,
  );
  for (const { groupID } of groups) {
    settleRequest(im, groupID, userID, { handleResult: -1, handleUserID: '', handledMsg: '' });
  }
}

/** What is noted for one person alone, and goes with the account: table and column. */
const OWN_RECORDS = [
  ['im_deleted', 'userID'],
  ['im_friends', 'ownerUserID'],
  ['im_blacks', 'ownerUserID'],
  ['im_signals', 'userID'],
] as const;

/** Where else this side names a person, and goes on doing so: in what others share with that person, or have received. */
const STILL_NAMED = [
  'im_blacks.userID',
  'im_friend_requests.fromUserID',
  'im_friend_requests.handlerUserID',
  'im_friend_requests.toUserID',
  'im_friends.userID',
  'im_group_members.inviterUserID',
  'im_group_members.userID',
  'im_group_requests.handleUserID',
  'im_group_requests.inviterUserID',
  'im_group_requests.userID',
  'im_groups.creatorUserID',
  'im_groups.notificationUserID',
  'im_groups.ownerUserID',
  'im_messages.sendID',
  'im_user_conversations.userID',
  'im_users.userID',
];

/** All columns that name a person. */
export const IM_NAMING_COLUMNS = [...OWN_RECORDS.map((place) => place.join('.')), ...STILL_NAMED];

/** What only this person ever read or wrote: saved messages, notices of the official account, remarks and blocks. */
function forgetOwnRecords({ db, host }: Im, userID: string): void {
  for (const otherID of [userID, OFFICIAL_ACCOUNT_ID]) {
    const conversationID = pairConversationID(userID, otherID);
    const withFiles = db.all<{ serverMsgID: string }>(
      "select serverMsgID from im_messages where conversationID = ? and instr(content, '/object/') > 0",
      conversationID,
    );
    for (const { serverMsgID } of withFiles) host.holdFiles(serverMsgID, '');
    for (const table of ['im_messages', 'im_user_conversations', 'im_conversations']) {
      db.run(`delete from ${table} where conversationID = ?`, conversationID);
    }
  }
  for (const [table, column] of OWN_RECORDS) db.run(`delete from ${table} where ${column} = ?`, userID);
}

/** A group goes on under the highest person who remains and is there. */
function leaveForGood(im: Im, groupID: string, userID: string): void {
  const members = memberRows(im, groupID);
  if (members.find((member) => member.userID === userID)?.roleLevel === ROLE_LEVEL.owner) {
    const others = members.filter((member) => member.userID !== userID && im.host.isPerson(member.userID));
    const heir = others.find((member) => im.host.isActive(member.userID)) ?? others[0];
    if (!heir) {
      dismissGroup(im, userID, groupID);
      return;
    }
    handOver(im, groupID, userID, heir.userID);
  }
  expel(im, groupID, [userID], userID, 'left');
}
