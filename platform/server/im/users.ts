/*
 * Reads user rows and turns them into the shapes that other code sends out. `userRow` is the base
 * and finds deleted accounts too; `existingUser` hides those, and `requireUser` throws where it
 * would return undefined.
 */
import type { PublicUser } from '@platform/wire';
import type { ImUser } from '@/im/types';
import { CODE } from './codes';
import type { Im } from './im';
import { ImError } from './imError';

export interface UserRow {
  userID: string;
  nickname: string;
  faceURL: string;
  ex: string;
  createTime: number;
  gone: 0 | 1;
}

/** Deleted accounts included: they stay in conversations, without a name. */
export const userRow = (im: Im, userID: string) =>
  im.db.get<UserRow>('select * from im_users where userID = ?', userID);

export function existingUser(im: Im, userID: string): UserRow | undefined {
  const user = userRow(im, userID);
  return user?.gone ? undefined : user;
}

/**
 * A deleted account fails just like an unknown one; `code` lets a caller report another error
 * code.
 */
export function requireUser(im: Im, userID: string, code: number = CODE.noSuchUser): UserRow {
  const user = existingUser(im, userID);
  if (!user) throw new ImError(code, 'no such user');
  return user;
}

export const publicUser = ({ userID, nickname, faceURL, ex }: UserRow): PublicUser => ({
  userID,
  nickname,
  faceURL,
  ex,
});

/**
 * The last three fields are constants, as `im_users` has no columns for them.
 */
export const selfRecord = (user: UserRow): ImUser => ({
  ...publicUser(user),
  createTime: user.createTime,
  attachedInfo: '',
  globalRecvMsgOpt: 0,
  addFriendPermission: 0,
});

/** How notices name people. */
export const named = (im: Im, userID: string) => ({ userID, nickname: userRow(im, userID)?.nickname ?? '' });
