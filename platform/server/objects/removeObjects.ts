import { unlink } from 'node:fs/promises';
import type { Platform } from '@platform/server/platform';
import { isHeld } from './heldObjects';
import { objectFile, objectOf } from './objectStore';
import { scaledFiles } from './pictures';

const AT_ONCE = 10;

/** Takes away what a person has uploaded and nobody else holds; files of others behind the links stay. */
export function removeObjects({ db }: Platform, ownerID: string, urls: string[]) {
  for (const url of new Set(urls)) {
    const object = objectOf(db, url);
    if (object?.ownerID !== ownerID || isHeld(db, object.key)) continue;
    db.run('delete from objects where key = ?', object.key);
    db.run('insert into removedObjects (key) values (?)', object.key);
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
