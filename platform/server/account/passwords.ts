import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { findDevice, triedBy, trustedDevices } from './devices';
import { countFailure, forgiveFailures, LOGIN_GUARD } from './failures';
import { isPresentSecret } from './secrets';
import { requireStillOpen, type Session } from './sessions';
import { findByAccount, findUser, type UserRow } from './users';

/** Tries are counted for each account: signing in to one's own must not forgive those at another one. */
export async function isPassword(db: Db, tries: string, password: string, userID = '') {
  const name = `login ${tries}`;
  countFailure(db, name, LOGIN_GUARD);
  const isRight = await isPresentSecret(password, () => findUser(db, userID)?.pwHash);
  if (isRight) forgiveFailures(db, name);
  return isRight;
}

const wrongPassword = () => new Refusal(20001, 'Wrong name or password');

/**
 * Strangers' tries also count by what they typed, whether or not somebody is called so: what is locked must not tell who
 * is registered. All ways to write a phone number have its end in common.
 */
const typedTries = (account: string) => `typed ${/^\+?\d+$/.test(account) ? account.slice(-7) : account.toLowerCase()}`;

/** With a new password, what was tried at the old one keeps nobody out. */
export function forgiveTries(db: Db, userID: string) {
  const { account, phoneNumber } = findUser(db, userID) ?? {};
  for (const typed of [account, phoneNumber]) if (typed) forgiveFailures(db, typedTries(typed));
  const onDevices = trustedDevices(db, userID).map(({ deviceID }) => triedBy(db, userID, deviceID));
  for (const tries of [userID, ...onDevices]) forgiveFailures(db, `login ${tries}`);
}

/** Several accounts may answer to a name or a phone number: the one whose password fits. */
export async function findByPassword(db: Db, account: string, password: string, deviceID: string): Promise<UserRow> {
  const found = findByAccount(db, account);
  const atHome = found.filter(({ userID }) => findDevice(db, userID, deviceID));
  const tries = typedTries(account);
  if (atHome.length === 0) countFailure(db, tries, LOGIN_GUARD);
  let refusal = wrongPassword();
  // whose device this is comes first: the right password must not count as a wrong one at somebody else's account
  for (const user of new Set([...atHome, ...found])) {
    try {
      if (!(await isPassword(db, triedBy(db, user.userID, deviceID), password, user.userID))) continue;
      forgiveFailures(db, tries);
      return user;
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // whoever locks one account keeps nobody out of the others, least of all on their own devices
      if (atHome.length === 0 || atHome.includes(user)) refusal = error;
    }
  }
  // an unknown name takes as long as a wrong password
  if (found.length === 0) await isPresentSecret(password, () => undefined);
  throw refusal;
}

/** Comes right before the deed; a new secret is hashed earlier, since that takes a while as well. */
export async function requireOwnPassword(db: Db, session: Session, password: string) {
  const { userID, deviceID } = session;
  if (!(await isPassword(db, `${userID} ${deviceID}`, password, userID))) throw wrongPassword();
  requireStillOpen(db, session);
}
