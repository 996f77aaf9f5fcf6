import { unlink } from 'node:fs/promises';
import type { Db } from '@platform/server/database';
import type { Platform } from '@platform/server/platform';
import { DAY_MS } from '@/base/durations';
import { delay } from '@/base/timers';
import { objectFile } from './objectStore';
import { scaledFiles } from './pictures';

const AT_ONCE = 10;
const LOOKED_AT_ONCE = 500;
/** An upload whose message or post could not be sent is tried again for a while. */
const UNUSED_MS = 7 * DAY_MS;

/** Takes an object away unless somebody has it in a chat, in a post or as a picture; whoever has its link finds nothing. */
export function removeUnused(db: Db, key: string): void {
  if (key.startsWith('sticker/') || db.get('select 1 from heldObjects where key = ?', key)) return;
  db.run('delete from objects where key = ?', key);
  db.run('insert or ignore into removedObjects (key) values (?)', key);
}

/** Takes away the uploads that were never used. */
export async function removeAllUnused({ db }: Pick<Platform, 'db'>, isStopped: () => boolean): Promise<void> {
  // while the messages of an earlier version are not all noted, it is not known what is used
  if (db.get('select 1 from oldMessages')) return;
  const until = Date.now() - UNUSED_MS;
  let lastRow = 0;
  while (!isStopped()) {
    const rows = db.all<{ row: number; key: string; createdAt: number }>(
      `select rowid as row, key, createdAt from objects where rowid > ? order by rowid limit ${LOOKED_AT_ONCE}`,
      lastRow,
    );
    lastRow = rows.at(-1)?.row ?? 0;
    if (!lastRow) return;
    db.transact(() => {
      for (const { key, createdAt } of rows) if (createdAt < until) removeUnused(db, key);
    });
    await delay(0);
  }
}

async function deleteFile(file: string): Promise<void> {
  try {
    await unlink(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}

/** Deletes the files of removed objects, a few at a time: all those of an account would keep everybody waiting. */
export async function deleteRemovedFiles(platform: Platform, isStopped: () => boolean): Promise<void> {
  const { db } = platform;
  while (!isStopped()) {
    const removed = db.all<{ key: string }>(`select key from removedObjects limit ${AT_ONCE}`);
    if (removed.length === 0) return;
    const files = removed.flatMap(({ key }) => [objectFile(platform, key), ...scaledFiles(platform, key)]);
    await Promise.all(files.map(deleteFile));
    db.transact(() => {
      for (const { key } of removed) db.run('delete from removedObjects where key = ?', key);
    });
  }
}
