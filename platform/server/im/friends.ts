/*
 * Answers who is friends with whom and who blocks whom, and turns the database rows into the
 * records that the app gets. Ended friendships and blocks stay as rows with gone = 1. Questions
 * about the present therefore have to filter on gone, as hasFriend and isBlocked do, while the
 * FRIENDS and BLACKS selects return such rows too.
 */
import type { ImBlockedUser, ImFriend } from '@/im/types';
import type { Im } from './im';

export type FriendRow = Omit<ImFriend, 'isPinned' | 'operatorUserID' | 'attachedInfo'> & {
  isPinned: 0 | 1;
  gone: 0 | 1;
};
export type BlackRow = Omit<ImBlockedUser, 'gender' | 'addSource' | 'operatorUserID'> & { gone: 0 | 1 };

/**
 * Nickname and picture are those of the friend, not of the owner of the row, and are read from
 * im_users each time.
 */
export const FRIENDS = `select f.ownerUserID, f.userID, f.remark, f.addSource, f.createTime, f.ex, f.isPinned, f.gone,
  u.nickname, u.faceURL from im_friends f join im_users u on u.userID = f.userID`;
export const BLACKS = `select b.ownerUserID, b.userID, b.createTime, b.ex, b.gone, u.nickname, u.faceURL
  from im_blacks b join im_users u on u.userID = b.userID`;

/**
 * Takes out `gone`, which is no part of the app's record, and turns the stored 0 or 1 of isPinned
 * into a boolean.
 */
export const friendRecord = ({ gone: _, ...row }: FriendRow): ImFriend => ({
  ...row,
  isPinned: row.isPinned === 1,
  operatorUserID: row.ownerUserID,
  attachedInfo: '',
});

export const blackRecord = ({ gone: _, ...row }: BlackRow): ImBlockedUser => ({
  ...row,
  gender: 0,
  addSource: 0,
  operatorUserID: row.ownerUserID,
});

/** The row that `ownerUserID` has of the other one, also after its deletion. */
export const friendRow = (im: Im, ownerUserID: string, userID: string) =>
  im.db.get<FriendRow>(`${FRIENDS} where f.ownerUserID = ? and f.userID = ?`, ownerUserID, userID);

/** Friendship has two sides; each can end its own. */
export const hasFriend = (im: Im, ownerUserID: string, userID: string) =>
  im.db.get('select 1 from im_friends where ownerUserID = ? and userID = ? and gone = 0', ownerUserID, userID) !==
  undefined;

/**
 * False as soon as one side has ended it, even though hasFriend still holds for the other.
 */
export const areFriends = (im: Im, a: string, b: string) => hasFriend(im, a, b) && hasFriend(im, b, a);

/**
 * Goes one way only: whether `userID` blocks `byUserID` in turn is a separate question.
 */
export const isBlocked = (im: Im, byUserID: string, userID: string) =>
  im.db.get('select 1 from im_blacks where ownerUserID = ? and userID = ? and gone = 0', byUserID, userID) !==
  undefined;

/** Everybody with whom there is a block or a friendship that has ended, whoever of the two did it. */
export const estrangedFrom = (im: Im, userID: string): string[] =>
  im.db
    .all<{ userID: string }>(
      `select userID from im_blacks where ownerUserID = ?1 and gone = 0
       union select ownerUserID from im_blacks where userID = ?1 and gone = 0
       union select userID from im_friends where ownerUserID = ?1 and gone = 1
       union select ownerUserID from im_friends where userID = ?1 and gone = 1`,
      userID,
    )
    .map((row) => row.userID);

export function mutualFriendsOf(im: Im, userID: string): string[] {
  // A block leaves the friendship rows as they are, so the query alone would still return blocked
  // people. They are taken out below, whichever of the two did the blocking.
  const estranged = new Set(estrangedFrom(im, userID));
  return im.db
    .all<{ userID: string }>(
      `select f.userID from im_friends f join im_friends b on b.ownerUserID = f.userID and b.userID = f.ownerUserID
       where f.ownerUserID = ? and f.gone = 0 and b.gone = 0`,
      userID,
    )
    .flatMap((row) => (estranged.has(row.userID) ? [] : row.userID));
}
