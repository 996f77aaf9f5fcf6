import type { Db } from '@platform/server/database';

/** The log of what the AI said stays complete: what was deleted, wherever that happened, is marked in it. */

export const markMessagesGone = (db: Db, conversationID: string, seqs: number[]) =>
  db.run(
    `update aiActivity set deletedAt = ? where conversationID = ? and deletedAt = 0
     and seq in (select value from json_each(?))`,
    Date.now(),
    conversationID,
    JSON.stringify(seqs),
  );

export const markMomentGone = (db: Db, momentID: string) =>
  db.run(
    "update aiActivity set deletedAt = ? where targetID = ? and kind = 'moment_comment' and deletedAt = 0",
    Date.now(),
    momentID,
  );

export const markSpeakerGone = (db: Db, speakerID: string) =>
  db.run('update aiActivity set deletedAt = ? where speakerID = ? and deletedAt = 0', Date.now(), speakerID);
