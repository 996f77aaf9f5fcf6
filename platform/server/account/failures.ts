import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { MINUTE_MS } from '@/base/durations';

export const failureTables = `
  create table if not exists failures (
    name text primary key, count integer not null, countedSince integer not null, blockedUntil integer not null
  ) strict;
`;

interface Guard {
  tries: number;
  withinMs: number;
  blockMs: number;
  errCode: number;
}

/** longer than any guard looks back */
const KEEP_MS = 25 * 60 * MINUTE_MS;
export const LOGIN_GUARD: Guard = { tries: 5, withinMs: 10 * MINUTE_MS, blockMs: 5 * MINUTE_MS, errCode: 20024 };
export const ANSWER_GUARD: Guard = { tries: 5, withinMs: 30 * MINUTE_MS, blockMs: 30 * MINUTE_MS, errCode: 20019 };
/** Over all verifications of an account: whoever knows the password can start as many as he likes. */
export const CODE_GUARD: Guard = { tries: 20, withinMs: 60 * MINUTE_MS, blockMs: 60 * MINUTE_MS, errCode: 21506 };

interface Row {
  count: number;
  countedSince: number;
  blockedUntil: number;
}

/**
 * Counts a try as failed before the slow comparison, so that tries sent at the same moment cannot slip past the limit.
 * `forgiveFailures` takes it back once the secret was right.
 */
export function countFailure(db: Db, name: string, guard: Guard, now = Date.now()) {
  const row = db.get<Row>('select * from failures where name = ?', name);
  if (row && row.blockedUntil > now) {
    const retryAfterSec = Math.ceil((row.blockedUntil - now) / 1000);
    throw new Refusal(guard.errCode, 'Too many wrong tries', { retryAfterSec });
  }
  const goesOn = row && row.blockedUntil === 0 && row.countedSince > now - guard.withinMs;
  const count = goesOn ? row.count + 1 : 1;
  db.run(
    'insert or replace into failures (name, count, countedSince, blockedUntil) values (?, ?, ?, ?)',
    name,
    count,
    goesOn ? row.countedSince : now,
    count >= guard.tries ? now + guard.blockMs : 0,
  );
}

/** How many wrong tries count now, and how long the block still lasts. */
export function failuresOf(db: Db, name: string, now = Date.now()) {
  const row = db.get<Row>('select * from failures where name = ?', name);
  const isOver = !row || (row.blockedUntil > 0 && row.blockedUntil <= now);
  if (isOver) return { count: 0, retryAfterSec: 0 };
  return { count: row.count, retryAfterSec: Math.max(0, Math.ceil((row.blockedUntil - now) / 1000)) };
}

export const forgiveFailures = (db: Db, name: string) => void db.run('delete from failures where name = ?', name);

export const forgetOldFailures = (db: Db, now = Date.now()) =>
  void db.run('delete from failures where blockedUntil < ? and countedSince < ?', now, now - KEEP_MS);
