import type { Db } from '@platform/server/database';
import type { Platform } from '@platform/server/platform';
import { delay } from '@/base/timers';

export const heldTables = `
  /** whose files stay when the post is deleted that they were in too: somebody has them in a chat or as a picture */
  create table if not exists heldObjects (key text primary key) strict;
  /** One row while there are messages of an earlier version whose files are not noted yet. */
  create table if not exists oldMessages (nextRow integer not null, lastRow integer not null) strict;
`;

/** Faces of people are named in many messages and go with their account all the same. */
const IS_FACE = /face\w*\\*"\s*:\s*\\*"[^"\\]*$/i;
const FIELD_LENGTH = 100;
const OLD_AT_ONCE = 200;

/** Notes the files of ours that a text names, such as the content of a message. */
export function holdObjects(db: Db, text: string): void {
  for (const { 1: key = '', index } of text.matchAll(/\/object\/([^"\\?#]{1,200})/g)) {
    if (IS_FACE.test(text.slice(Math.max(0, index - FIELD_LENGTH), index))) continue;
    db.run('insert or ignore into heldObjects select key from objects where key = ?', key);
  }
}

/** False when nothing was left to be noted. */
function holdOldObjects(db: Db): boolean {
  const place = db.get<{ nextRow: number; lastRow: number }>('select nextRow, lastRow from oldMessages');
  if (!place) return false;
  const next = place.nextRow + OLD_AT_ONCE;
  db.transact(() => {
    const rows = db.all<{ content: string }>(
      "select content from im_messages where rowid >= ? and rowid < ? and instr(content, '/object/') > 0",
      place.nextRow,
      next,
    );
    for (const { content } of rows) holdObjects(db, content);
    if (next > place.lastRow) db.run('delete from oldMessages');
    else db.run('update oldMessages set nextRow = ?', next);
  });
  return true;
}

/** Goes through the messages of an earlier version, a few at a time: all of them would hold up the start. */
export async function holdAllOldObjects({ db }: Pick<Platform, 'db'>, isStopped: () => boolean): Promise<void> {
  while (!isStopped() && holdOldObjects(db)) await delay(0);
}

export function isHeld(db: Db, key: string): boolean {
  // the first deletions after an update may come before all is noted
  while (holdOldObjects(db));
  return key.startsWith('sticker/') || db.get('select 1 from heldObjects where key = ?', key) !== undefined;
}
