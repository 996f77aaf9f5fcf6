import { z } from 'zod';
import { newID } from './account/secrets';
import type { Db } from './database';

/** Longer than any device goes on asking. */
const KEPT_MS = 10 * 60_000;
/** What somebody did is answered in a few words. Whoever wants whole histories kept would fill the disk. */
const LENGTH_MAX = 4096;

/** The key of a request; without one it is done each time that it comes. */
export const requestIDField = z.string().min(1).max(100).default(newID);

export const answerTables = `
  create table if not exists answers (
    userID text not null, once text not null, answer text not null, time integer not null,
    primary key (userID, once)
  ) strict, without rowid;
  create index if not exists answers_by_time on answers (time);
`;

/** What a request with this key was answered with, a moment ago. */
export function findAnswer<T>(db: Db, userID: string, once: string): T | undefined {
  const given = db.get<{ answer: string }>('select answer from answers where userID = ? and once = ?', userID, once);
  return given && JSON.parse(given.answer);
}

/**
 * Does something once for each key, which a device sends again when the answer got lost on its way: then it is answered
 * as the first time.
 */
export const answerOnce = <T>(db: Db, userID: string, once: string, run: () => T): T =>
  db.transact(() => {
    const given = findAnswer<T>(db, userID, once);
    if (given !== undefined) return given;
    const answer = run();
    const text = JSON.stringify(answer ?? null);
    if (text.length > LENGTH_MAX) return answer;
    const now = Date.now();
    db.run('delete from answers where time < ?', now - KEPT_MS);
    db.run('insert into answers values (?, ?, ?, ?)', userID, once, text, now);
    return answer;
  });
