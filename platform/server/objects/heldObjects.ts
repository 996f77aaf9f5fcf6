import type { Db } from '@platform/server/database';
import type { Platform } from '@platform/server/platform';
import { delay } from '@/base/timers';
import { removeUnused } from './removeObjects';

export const heldTables = `
  /** which files are in use, and by what: the ID of a message, a post or a person */
  create table if not exists heldObjects (
    holder text not null, key text not null, primary key (holder, key)
  ) strict, without rowid;
  create index if not exists holdersByObject on heldObjects (key);
  /** One row while there are messages of an earlier version whose files are not noted yet. */
  create table if not exists oldMessages (nextRow integer not null, lastRow integer not null) strict;
`;

/** Faces of people are named in many messages and go with their account all the same. */
const IS_FACE = /face\w*\\*"\s*:\s*\\*"[^"\\]*$/i;
const FIELD_LENGTH = 100;
const OLD_AT_ONCE = 200;

const keysIn = (text: string): string[] =>
  [...text.matchAll(/\/object\/([^"\\?#]{1,200})/g)].flatMap(({ 1: key = '', index }) =>
    IS_FACE.test(text.slice(Math.max(0, index - FIELD_LENGTH), index)) ? [] : key,
  );

/** From now on `holder` uses the files of ours that this text names, and no others. What nothing uses is gone. */
export function holdObjects(db: Db, holder: string, text: string): void {
  const keys = JSON.stringify(keysIn(text));
  const dropped = db.all<{ key: string }>(
    'delete from heldObjects where holder = ? and key not in (select value from json_each(?)) returning key',
    holder,
    keys,
  );
  db.run(
    'insert or ignore into heldObjects select ?, key from objects where key in (select value from json_each(?))',
    holder,
    keys,
  );
  if (dropped.length === 0) return;
  // the first deletions after an update may come before all is noted
  while (holdOldObjects(db));
  for (const { key } of dropped) removeUnused(db, key);
}

/** False when nothing was left to be noted. */
function holdOldObjects(db: Db): boolean {
  const place = db.get<{ nextRow: number; lastRow: number }>('select nextRow, lastRow from oldMessages');
  if (!place) return false;
  const next = place.nextRow + OLD_AT_ONCE;
  db.transact(() => {
    const rows = db.all<{ serverMsgID: string; content: string }>(
      "select serverMsgID, content from im_messages where rowid >= ? and rowid < ? and instr(content, '/object/') > 0",
      place.nextRow,
      next,
    );
    for (const { serverMsgID, content } of rows) holdObjects(db, serverMsgID, content);
    if (next > place.lastRow) db.run('delete from oldMessages');
    else db.run('update oldMessages set nextRow = ?', next);
  });
  return true;
}

/** Goes through the messages of an earlier version, a few at a time: all of them would hold up the start. */
export async function holdAllOldObjects({ db }: Pick<Platform, 'db'>, isStopped: () => boolean): Promise<void> {
  while (!isStopped() && holdOldObjects(db)) await delay(0);
}
