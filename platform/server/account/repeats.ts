import type { Db } from '@platform/server/database';
import { tokenHash } from './secrets';

const LIFE_MS = 10 * 60_000;

export const repeatTables = `
  create table if not exists spentSecrets (
    secretHash text primary key, userID text not null, data text not null, expiresAt integer not null
  ) strict;
`;

interface Spent {
  userID: string;
  data: string;
}

/**
 * A one-time secret has done its work. The answer may get lost on its way: whoever then comes again with the same
 * secret is to hear that all is done.
 */
export const noteSpent = (db: Db, secret: string, { userID, data }: Spent) =>
  void db.run(
    'insert or replace into spentSecrets (secretHash, userID, data, expiresAt) values (?, ?, ?, ?)',
    tokenHash(secret),
    userID,
    data,
    Date.now() + LIFE_MS,
  );

export const findSpent = (db: Db, secret: string) =>
  db.get<Spent>(
    'select userID, data from spentSecrets where secretHash = ? and expiresAt > ?',
    tokenHash(secret),
    Date.now(),
  );

/** From now on the secrets of this user count as wrong. */
export const forgetSpent = (db: Db, userID: string) => void db.run('delete from spentSecrets where userID = ?', userID);
