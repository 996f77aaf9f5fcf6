import { findUser, type UserRow } from '@platform/server/account/users';
import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';

/** A status that has run out reads 0. */
export const currentStatus = ({ status, statusExpireAt }: UserRow, now = Date.now()) =>
  status !== 0 && (statusExpireAt === 0 || statusExpireAt > now)
    ? { status, statusExpireAt }
    : { status: 0, statusExpireAt: 0 };

/** The badge speaks for a name, so it goes while the account bears another one. */
const hasBadge = ({ userID, verifiedAt, verifiedNickname, nickname }: UserRow) =>
  verifiedAt > 0 && (userID === OFFICIAL_ACCOUNT_ID || nickname === verifiedNickname);

/** What everybody may know of a person. */
export const publicProfile = (user: UserRow) => ({
  userID: user.userID,
  nickname: user.nickname,
  faceURL: user.faceURL,
  signature: user.signature,
  allowAddFriend: user.allowAddFriend,
  ...currentStatus(user),
  verified: hasBadge(user) ? 1 : 0,
  ...(hasBadge(user) && {
    verifiedOrgName: user.verifiedOrgName,
    verifiedAt: user.verifiedAt,
    verifiedSource: user.userID === OFFICIAL_ACCOUNT_ID ? 'official' : '',
  }),
});

/** To be called after every change of a person: their own devices, and whoever shows them, know them as they are now. */
export function publishPerson({ db, im }: Platform, userID: string): void {
  const user = findUser(db, userID);
  if (user) im.putUser({ userID, nickname: user.nickname, faceURL: user.faceURL });
  im.business(im.onlookersOf(userID), 'vrel.user.changed', { userID, user: user ? publicProfile(user) : null });
}
