/*
 * Changes friend requests, friendships and blocks in the database and tells the people concerned.
 * A friendship is two rows, one for each side, while a block is a single row; ending either marks
 * the row as gone instead of deleting it. A change takes a number from im.clock.tick(), stores it
 * as ver, reads the row back and sends it with the same ver. Once both people have agreed,
 * addFriend and answerFriendRequest lead to befriend, which settles open requests and writes both
 * sides.
 */
import type { ImFriendApplication } from '@/im/types';
import { CODE } from './codes';
import {
  areFriends,
  BLACKS,
  type BlackRow,
  blackRecord,
  friendRecord,
  friendRow,
  hasFriend,
  isBlocked,
} from './friends';
import { dropInvitations } from './groupRequests';
import { type Im, tell } from './im';
import { ImError } from './imError';
import { postFriendNotice } from './notices';
import { spendOnOne } from './pace';
import { requireUser } from './users';

export const FRIEND_REQUESTS = `select r.fromUserID, f.nickname as fromNickname, f.faceURL as fromFaceURL, r.toUserID,
  t.nickname as toNickname, t.faceURL as toFaceURL, r.handleResult, r.reqMsg, r.createTime, r.handlerUserID, r.handleMsg,
  r.handleTime, '' as ex from im_friend_requests r
  join im_users f on f.userID = r.fromUserID join im_users t on t.userID = r.toUserID`;

/**
 * The direction counts: a request from Alice to Ben and one from Ben to Alice are different rows.
 */
const requestOf = (im: Im, fromUserID: string, toUserID: string) =>
  im.db.get<ImFriendApplication>(`${FRIEND_REQUESTS} where r.fromUserID = ? and r.toUserID = ?`, fromUserID, toUserID);

export function addFriend(im: Im, userID: string, { toUserID, reqMsg }: { toUserID: string; reqMsg: string }): void {
  if (toUserID === userID) throw new ImError(CODE.yourself, 'you cannot befriend yourself');
  requireUser(im, toUserID);
  if (areFriends(im, userID, toUserID)) throw new ImError(CODE.alreadyFriends, 'already friends');
  // Asked from the other side: has the wanted person blocked the one who asks? This must throw
  // before removeBlack, so that a refused request leaves the asker's own block in place.
  if (isBlocked(im, toUserID, userID) || !im.host.allowsFriendRequests(toUserID)) {
    throw new ImError(CODE.takesNoRequests, 'takes no friend requests');
  }
  // who is wanted as a friend is blocked no longer: he could neither accept nor write
  removeBlack(im, userID, toUserID);
  // both want it: nobody has to answer any more
  if (requestOf(im, toUserID, userID)?.handleResult === 0) {
    // If Ben has asked Alice and she now asks Ben, no request of hers is written; befriend marks
    // his as accepted.
    befriend(im, userID, toUserID);
    return;
  }
  spendOnOne(im, userID, 'befriend', toUserID);
  // Has to be read before the insert, which replaces the row and its words. An answered request
  // gives nothing back: after a refusal, an empty reqMsg stays empty.
  const earlier = requestOf(im, userID, toUserID);
  // who asks once more has often nothing to add
  const words = reqMsg || (earlier?.handleResult === 0 ? earlier.reqMsg : '');
  const ver = im.clock.tick();
  im.db.run(
    'insert or replace into im_friend_requests (fromUserID, toUserID, reqMsg, createTime, ver) values (?, ?, ?, ?, ?)',
    userID,
    toUserID,
    words,
    im.now(),
    ver,
  );
  tellRequest(im, 'OnFriendApplicationAdded', userID, toUserID, ver);
}

type RequestEvent = 'OnFriendApplicationAdded' | 'OnFriendApplicationAccepted' | 'OnFriendApplicationRejected';

function tellRequest(im: Im, event: RequestEvent, fromUserID: string, toUserID: string, ver: number): void {
  // Read back after the write, so both people get the same stored record.
  const request = requestOf(im, fromUserID, toUserID);
  if (request) tell(im, [fromUserID, toUserID], event, request, { ver });
}

/**
 * In an answer `toUserID` names the one who had asked, hence the renaming to `fromUserID`.
 */
export function answerFriendRequest(
  im: Im,
  userID: string,
  { toUserID: fromUserID, handleMsg }: { toUserID: string; handleMsg: string },
  accepted: boolean,
): void {
  // A request that does not exist gives undefined and is refused like one already answered.
  if (requestOf(im, fromUserID, userID)?.handleResult !== 0) {
    throw new ImError(CODE.friendRequestHandled, 'there is no open request');
  }
  if (accepted && isBlocked(im, fromUserID, userID)) throw new ImError(CODE.takesNoRequests, 'has blocked you since');
  // Only a refusal can get here while the asker blocks this user. It is recorded and told, but
  // without the words, which would otherwise reach somebody who has blocked their writer.
  settleFriendRequest(im, fromUserID, userID, accepted, isBlocked(im, fromUserID, userID) ? '' : handleMsg);
  if (!accepted) return;
  removeBlack(im, userID, fromUserID);
  // The request was settled above together with its words, so the settling inside befriend finds
  // it closed and tells nobody a second time.
  befriend(im, userID, fromUserID);
}

export function settleFriendRequest(
  im: Im,
  fromUserID: string,
  toUserID: string,
  accepted: boolean,
  handleMsg: string,
): void {
  const ver = im.clock.tick();
  const { changes } = im.db.run(
    `update im_friend_requests set handleResult = ?, handlerUserID = toUserID, handleMsg = ?, handleTime = ?, ver = ?
     where fromUserID = ? and toUserID = ? and handleResult = 0`,
    accepted ? 1 : -1,
    handleMsg,
    im.now(),
    ver,
    fromUserID,
    toUserID,
  );
  // The update matches open requests only. Without one there is nothing to tell, which lets
  // befriend try both directions blindly.
  if (changes === 0) return;
  tellRequest(im, accepted ? 'OnFriendApplicationAccepted' : 'OnFriendApplicationRejected', fromUserID, toUserID, ver);
}

/** Makes both sides friends; open requests between them are settled with it. */
export function befriend(im: Im, userID: string, otherID: string, withNotice = true): void {
  requireUser(im, userID);
  requireUser(im, otherID);
  // Existing friends get no second notice. A friendship that one side has ended goes on from here,
  // since areFriends needs both sides.
  if (userID === otherID || areFriends(im, userID, otherID)) return;
  settleFriendRequest(im, userID, otherID, true, '');
  settleFriendRequest(im, otherID, userID, true, '');
  addSide(im, userID, otherID);
  addSide(im, otherID, userID);
  if (withNotice) postFriendNotice(im, userID, otherID);
}

function addSide(im: Im, ownerUserID: string, userID: string): void {
  // Must be asked before the write, as it also chooses the event below. A side still held keeps
  // its remark and createTime and gets a new ver only; an ended one is replaced by a new row,
  // whose unlisted columns such as remark start from their defaults.
  const isHeld = hasFriend(im, ownerUserID, userID);
  const ver = im.clock.tick();
  if (isHeld) im.db.run('update im_friends set ver = ? where ownerUserID = ? and userID = ?', ver, ownerUserID, userID);
  else {
    im.db.run(
      'insert or replace into im_friends (ownerUserID, userID, createTime, ver) values (?, ?, ?, ?)',
      ownerUserID,
      userID,
      im.now(),
      ver,
    );
  }
  // the app appends an added friend to its list unchecked
  tellFriend(im, isHeld ? 'OnFriendInfoChanged' : 'OnFriendAdded', ownerUserID, userID, ver);
}

export function tellFriend(
  im: Im,
  event: 'OnFriendAdded' | 'OnFriendInfoChanged' | 'OnFriendDeleted',
  ownerUserID: string,
  userID: string,
  ver: number,
): void {
  // friendRow also finds rows marked as gone; otherwise OnFriendDeleted would have no record to
  // send.
  const row = friendRow(im, ownerUserID, userID);
  if (row) tell(im, [ownerUserID], event, friendRecord(row), { ver });
}

/** Ends the caller's side only: the other one keeps the contact. */
export function deleteFriend(im: Im, userID: string, friendID: string): void {
  if (!hasFriend(im, userID, friendID)) return;
  const ver = im.clock.tick();
  im.db.run('update im_friends set gone = 1, ver = ? where ownerUserID = ? and userID = ?', ver, userID, friendID);
  tellFriend(im, 'OnFriendDeleted', userID, friendID, ver);
  // Open group requests that rest on an invitation between the two are refused as well.
  dropInvitations(im, userID, friendID);
}

export function updateFriends(im: Im, userID: string, argument: { friendUserIDs: string[]; remark: string }): void {
  for (const friendID of argument.friendUserIDs) {
    if (!hasFriend(im, userID, friendID)) throw new ImError(CODE.notFriends, 'not your friend');
    const ver = im.clock.tick();
    im.db.run(
      'update im_friends set remark = ?, ver = ? where ownerUserID = ? and userID = ?',
      argument.remark,
      ver,
      userID,
      friendID,
    );
    tellFriend(im, 'OnFriendInfoChanged', userID, friendID, ver);
  }
}

export function addBlack(im: Im, userID: string, { toUserID, ex = '' }: { toUserID: string; ex?: string }): void {
  if (toUserID === userID) throw new ImError(CODE.yourself, 'you cannot block yourself');
  requireUser(im, toUserID);
  // Blocking again changes nothing: createTime and ex of the first block stay.
  if (isBlocked(im, userID, toUserID)) return;
  const ver = im.clock.tick();
  im.db.run(
    'insert or replace into im_blacks (ownerUserID, userID, createTime, ex, ver) values (?, ?, ?, ?, ?)',
    userID,
    toUserID,
    im.now(),
    ex,
    ver,
  );
  tellBlack(im, 'OnBlackAdded', userID, toUserID, ver);
  dropInvitations(im, userID, toUserID);
}

export function removeBlack(im: Im, userID: string, blockedID: string): void {
  // Callers need not check first: without a block in force nothing is written or told.
  if (!isBlocked(im, userID, blockedID)) return;
  const ver = im.clock.tick();
  im.db.run('update im_blacks set gone = 1, ver = ? where ownerUserID = ? and userID = ?', ver, userID, blockedID);
  tellBlack(im, 'OnBlackDeleted', userID, blockedID, ver);
}

function tellBlack(im: Im, event: 'OnBlackAdded' | 'OnBlackDeleted', ownerUserID: string, userID: string, ver: number) {
  // Does not filter on gone, so the record is still found for OnBlackDeleted.
  const row = im.db.get<BlackRow>(`${BLACKS} where b.ownerUserID = ? and b.userID = ?`, ownerUserID, userID);
  if (row) tell(im, [ownerUserID], event, blackRecord(row), { ver });
}
