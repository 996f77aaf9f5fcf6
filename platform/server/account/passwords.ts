import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { triedBy } from './devices';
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

/** Several accounts may share a national phone number: the one whose password fits. */
export async function findByPassword(db: Db, account: string, password: string, deviceID: string): Promise<UserRow> {
  const candidates = findByAccount(db, account);
  for (const user of candidates) {
    if (await isPassword(db, triedBy(db, user.userID, deviceID), password, user.userID)) return user;
  }
  // an unknown name takes as long as a wrong password, and locks like one
  if (candidates.length === 0) await isPassword(db, account.toLowerCase(), password);
  throw wrongPassword();
}

/** Comes right before the deed; a new secret is hashed earlier, since that takes a while as well. */
export async function requireOwnPassword(db: Db, session: Session, password: string) {
  const { userID, deviceID } = session;
  if (!(await isPassword(db, `${userID} ${deviceID}`, password, userID))) throw wrongPassword();
  requireStillOpen(db, session);
}
