import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { countFailure, forgiveFailures, LOGIN_GUARD } from './failures';
import { isSecret } from './secrets';
import { findByAccount, findUser, type UserRow } from './users';

async function requireMatch(db: Db, candidates: UserRow[], name: string, password: string): Promise<UserRow> {
  countFailure(db, `login ${name}`, LOGIN_GUARD);
  for (const user of candidates) {
    if (await isSecret(password, user.pwHash)) {
      forgiveFailures(db, `login ${name}`);
      return user;
    }
  }
  // an unknown name takes as long as a wrong password
  if (candidates.length === 0) await isSecret(password, '');
  throw new Refusal(20001, 'Wrong name or password');
}

/** Several accounts may share a national phone number: the one whose password fits. */
export function findByPassword(db: Db, account: string, password: string) {
  const candidates = findByAccount(db, account);
  return requireMatch(db, candidates, candidates[0]?.userID ?? account.toLowerCase(), password);
}

export async function requireOwnPassword(db: Db, userID: string, password: string) {
  const user = findUser(db, userID);
  await requireMatch(db, user ? [user] : [], userID, password);
}
