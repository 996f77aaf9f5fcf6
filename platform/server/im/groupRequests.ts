/*
 * Keeps the requests to join a group and tells the applicant and the managers of each step. A row
 * is open while handleResult is 0 and ends as 1 or -1; settleRequest does the closing and reports
 * whether there was anything to close. Accepting a request does not yet bring anybody in:
 * answerGroupRequest goes on to enter, which admits the user and posts the notice. Invitations
 * that need a manager's consent are kept in the same rows, with inviterUserID filled in.
 */
import { type ImGroupApplication, NOTICE_TYPE } from '@/im/types';
import { CODE } from './codes';
import {
  type GroupRow,
  groupRow,
  managerIDs,
  memberRow,
  outsidersRecord,
  requireGroup,
  requireManager,
  wasRemoved,
} from './groups';
import { type Im, tell } from './im';
import { ImError } from './imError';
import { admit } from './membership';
import { postGroupNotice } from './notices';
import { spendOnOne } from './pace';
import { refusalToReach } from './reach';
import { named } from './users';

export type GroupRequestRow = Pick<
  ImGroupApplication,
  | 'userID'
  | 'nickname'
  | 'userFaceURL'
  | 'handleResult'
  | 'reqMsg'
  | 'handledMsg'
  | 'reqTime'
  | 'handleUserID'
  | 'handledTime'
  | 'joinSource'
  | 'inviterUserID'
> &
  GroupRow;

/**
 * `g.*` already brings a faceURL, that of the group, so the user's picture needs a name of its
 * own.
 */
export const GROUP_REQUESTS = `select g.*, r.userID, u.nickname, u.faceURL as userFaceURL, r.handleResult, r.reqMsg,
  r.handledMsg, r.reqTime, r.handleUserID, r.handledTime, r.joinSource, r.inviterUserID
  from im_group_requests r join im_groups g on g.groupID = r.groupID join im_users u on u.userID = r.userID`;

/**
 * Picks the fields one by one, because the row also carries the other columns of the group.
 * Notification, gender and ex are sent with fixed values.
 */
export const groupRequestRecord = (row: GroupRequestRow): ImGroupApplication => ({
  groupID: row.groupID,
  groupName: row.groupName,
  groupFaceURL: row.faceURL,
  notification: '',
  introduction: row.introduction,
  status: row.status,
  creatorUserID: row.creatorUserID,
  groupType: 2,
  ownerUserID: row.ownerUserID,
  memberCount: row.memberCount,
  userID: row.userID,
  nickname: row.nickname,
  userFaceURL: row.userFaceURL,
  gender: 0,
  handleResult: row.handleResult,
  reqMsg: row.reqMsg,
  handledMsg: row.handledMsg,
  reqTime: row.reqTime,
  handleUserID: row.handleUserID,
  handledTime: row.handledTime,
  joinSource: row.joinSource,
  inviterUserID: row.inviterUserID,
  ex: '',
});

/** As the applicant sees it: who has been in the group knows it as it was then. */
export function ownRequestRecord(im: Im, row: GroupRequestRow): ImGroupApplication {
  const { groupName, faceURL: groupFaceURL } = outsidersRecord(im, row, row.userID);
  // Name and picture must come after the spread, or the group's present ones would win.
  return { ...groupRequestRecord(row), groupName, groupFaceURL };
}

const requestRow = (im: Im, groupID: string, userID: string) =>
  im.db.get<GroupRequestRow>(`${GROUP_REQUESTS} where r.groupID = ? and r.userID = ?`, groupID, userID);

function tellRequest(
  im: Im,
  event: 'OnGroupApplicationAdded' | 'OnGroupApplicationAccepted' | 'OnGroupApplicationRejected',
  groupID: string,
  userID: string,
  ver: number,
): void {
  const row = requestRow(im, groupID, userID);
  if (!row) return;
  // Managers get the group as it is now, the applicant his own view of it; hence two records for
  // one event.
  tell(im, managerIDs(im, groupID), event, groupRequestRecord(row), { ver });
  tell(im, [userID], event, ownRequestRecord(im, row), { ver });
}

interface Asking {
  reqMsg: string;
  joinSource: number;
  inviterUserID: string;
}

/** A repeated request takes the place of the old one. */
export function askToJoin(
  im: Im,
  groupID: string,
  userID: string,
  { reqMsg, joinSource, inviterUserID }: Asking,
): void {
  const ver = im.clock.tick();
  // Columns not listed here, such as handledMsg, fall back to their defaults, so nothing of an
  // earlier answer stays in the row.
  im.db.run(
    `insert or replace into im_group_requests (groupID, userID, reqMsg, reqTime, joinSource, inviterUserID, ver)
     values (?, ?, ?, ?, ?, ?, ?)`,
    groupID,
    userID,
    reqMsg,
    im.now(),
    joinSource,
    inviterUserID,
    ver,
  );
  tellRequest(im, 'OnGroupApplicationAdded', groupID, userID, ver);
}

export function joinGroup(
  im: Im,
  userID: string,
  { groupID, reqMsg, joinSource }: { groupID: string; reqMsg: string; joinSource: number },
): void {
  const group = requireGroup(im, groupID);
  // Somebody who is in already gets no error, and nothing is spent on him.
  if (memberRow(im, groupID, userID)) return;
  spendOnOne(im, userID, 'join', groupID);
  // Whoever was removed has to ask, even where others can walk in.
  if (group.needVerification === 1 || wasRemoved(im, groupID, userID)) {
    const earlier = requestRow(im, groupID, userID);
    // An open row may also come from an invitation. Its words are then the inviter's and must not
    // pass for those of the applicant.
    const isOwnOpen = earlier?.handleResult === 0 && earlier.inviterUserID === '';
    // who asks once more has often nothing to add
    const words = reqMsg || (isOwnOpen ? earlier.reqMsg : '');
    askToJoin(im, groupID, userID, { reqMsg: words, joinSource, inviterUserID: '' });
  } else {
    enter(im, groupID, userID, joinSource);
  }
}

/** The user comes in by his own wish. */
export function enter(im: Im, groupID: string, userID: string, joinSource: number, inviterUserID = ''): void {
  // admit returns those who are newly in. An empty list means that there is nothing to settle or
  // announce.
  if (admit(im, groupID, [userID], { joinSource, inviterUserID }).length === 0) return;
  // After answerGroupRequest the request is closed already and this changes nothing. It matters
  // when somebody walks in directly while an older request of his is open, for instance after
  // needVerification was switched off.
  settleRequest(im, groupID, userID, { handleResult: 1, handleUserID: '', handledMsg: '' });
  postGroupNotice(im, groupID, userID, NOTICE_TYPE.memberJoined, { entrantUser: named(im, userID) });
}

export function settleRequest(
  im: Im,
  groupID: string,
  userID: string,
  { handleResult, handleUserID, handledMsg }: Pick<GroupRequestRow, 'handleResult' | 'handleUserID' | 'handledMsg'>,
): boolean {
  const ver = im.clock.tick();
  const { changes } = im.db.run(
    `update im_group_requests set handleResult = ?, handleUserID = ?, handledMsg = ?, handledTime = ?, ver = ?
     where groupID = ? and userID = ? and handleResult = 0`,
    handleResult,
    handleUserID,
    handledMsg,
    im.now(),
    ver,
    groupID,
    userID,
  );
  // Only an open request is matched, so the first answer stands and a later one gets false,
  // without an event.
  if (changes === 0) return false;
  const event = handleResult === 1 ? 'OnGroupApplicationAccepted' : 'OnGroupApplicationRejected';
  tellRequest(im, event, groupID, userID, ver);
  return true;
}

export function answerGroupRequest(
  im: Im,
  userID: string,
  { groupID, fromUserID, handleMsg }: { groupID: string; fromUserID: string; handleMsg: string },
  accepted: boolean,
): void {
  requireGroup(im, groupID);
  requireManager(im, groupID, userID);
  const request = requestRow(im, groupID, fromUserID);
  const answer = { handleResult: accepted ? (1 as const) : (-1 as const), handleUserID: userID, handledMsg: handleMsg };
  // If two managers answer the same request, the second ends here: his settling finds no open row.
  if (!request || !settleRequest(im, groupID, fromUserID, answer)) {
    throw new ImError(CODE.groupRequestHandled, 'there is no open request');
  }
  if (!accepted) return;
  const { inviterUserID, joinSource } = request;
  // An invitation holds only as long as the inviter may still reach the invited person. A request
  // of one's own has an empty inviterUserID and skips this.
  if (inviterUserID && refusalToReach(im, inviterUserID, fromUserID)) {
    throw new ImError(CODE.noPermission, 'the invitation counts no more');
  }
  enter(im, groupID, fromUserID, joinSource, inviterUserID);
}

/** Two people have parted: what one of them has invited the other to is not wanted any more. */
export function dropInvitations(im: Im, userID: string, otherID: string): void {
  // Looks both ways: for Alice and Ben it finds his requests that she started and hers that he
  // started. Requests they made themselves have no inviter and stay open.
  const open = im.db.all<{ groupID: string; userID: string }>(
    `select groupID, userID from im_group_requests
     where handleResult = 0 and ((userID = ?1 and inviterUserID = ?2) or (userID = ?2 and inviterUserID = ?1))`,
    userID,
    otherID,
  );
  for (const request of open) {
    settleRequest(im, request.groupID, request.userID, { handleResult: -1, handleUserID: '', handledMsg: '' });
  }
}

const openRequests = (im: Im, groupID: string) =>
  im.db.all<GroupRequestRow>(`${GROUP_REQUESTS} where r.groupID = ? and r.handleResult = 0`, groupID);

/** Nobody can answer them any more. */
export function refuseOpenRequests(im: Im, groupID: string, handleUserID: string): void {
  // The list is complete before the loop starts, so closing the rows does not disturb it.
  for (const { userID } of openRequests(im, groupID)) {
    settleRequest(im, groupID, userID, { handleResult: -1, handleUserID, handledMsg: '' });
  }
}

/** A new manager learns of what waits in the group. */
export function showOpenRequests(im: Im, groupID: string, managerID: string): void {
  if (!groupRow(im, groupID)) return;
  const ver = im.clock.tick();
  // The waiting rows get a new ver although nothing else in them changes, so that the stored
  // number agrees with the event. The other managers are not told again.
  im.db.run('update im_group_requests set ver = ? where groupID = ? and handleResult = 0', ver, groupID);
  for (const row of openRequests(im, groupID))
    tell(im, [managerID], 'OnGroupApplicationAdded', groupRequestRecord(row), { ver });
}
