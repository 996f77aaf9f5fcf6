import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { countFailure, forgiveFailures, LOGIN_GUARD } from './failures';
import { isSecret } from './secrets';
import { findByAccount, findUser, type UserRow } from './users';

/** Tries are counted for each account: signing in to one's own must not forgive those at another one. */
async function isPassword(db: Db, name: string, password: string, pwHash: string) {
  countFailure(db, `login ${name}`, LOGIN_GUARD);
  const isRight = await isSecret(password, pwHash);
  if (isRight) forgiveFailures(db, `login ${name}`);
  return isRight;
}

const wrongPassword = () => new Refusal(20001, 'Wrong name or password');

/** Several accounts may share a national phone number: the one whose password fits. */
export async function findByPassword(db: Db, account: string, password: string): Promise<UserRow> {
  const candidates = findByAccount(db, account);
  for (const user of candidates) if (await isPassword(db, user.userID, password, user.pwHash)) return user;
  // an unknown name takes as long as a wrong password, and locks like one
  if (candidates.length === 0) await isPassword(db, account.toLowerCase(), password, '');
  throw wrongPassword();
}

export async function requireOwnPassword(db: Db, userID: string, password: string) {
  if (!(await isPassword(db, userID, password, findUser(db, userID)?.pwHash ?? ''))) throw wrongPassword();
}
