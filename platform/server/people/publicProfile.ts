import { findUser, type UserRow } from '@platform/server/account/users';
import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';

const NO_STATUS = { status: 0, statusExpireAt: 0 };

/** A status that has run out reads 0. */
export const currentStatus = ({ status, statusExpireAt }: UserRow, now = Date.now()) =>
  status !== 0 && (statusExpireAt === 0 || statusExpireAt > now) ? { status, statusExpireAt } : NO_STATUS;

/** The badge speaks for a name, so it goes while the account bears another one. */
const hasBadge = ({ userID, verifiedAt, verifiedNickname, nickname }: UserRow) =>
  verifiedAt > 0 && (userID === OFFICIAL_ACCOUNT_ID || nickname === verifiedNickname);

/** What others may know of a person: what he is doing now is nothing for those with whom he has broken. */
export const publicProfile = (user: UserRow, isEstranged = false) => ({
  userID: user.userID,
  nickname: user.nickname,
  faceURL: user.faceURL,
  signature: user.signature,
  allowAddFriend: user.allowAddFriend,
  ...(isEstranged ? NO_STATUS : currentStatus(user)),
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
  const onlookers = im.onlookersOf(userID);
  const estranged = new Set(im.estrangedFrom(userID));
  for (const isEstranged of [false, true]) {
    const readers = onlookers.filter((reader) => estranged.has(reader) === isEstranged);
    im.business(readers, 'vrel.user.changed', { userID, user: user ? publicProfile(user, isEstranged) : null });
  }
}
