import { rmSync } from 'node:fs';
import type { Platform } from '@platform/server/platform';
import { objectFile, objectOf } from './objectStore';
import { scaledFiles } from './pictures';

/** Deletes what a person has uploaded and nobody else holds; files of others behind the links stay. */
export function removeObjects(platform: Platform, ownerID: string, urls: string[]) {
  const { db } = platform;
  for (const url of new Set(urls)) {
    const object = objectOf(db, url);
    if (object?.ownerID !== ownerID) continue;
    db.run('delete from objects where key = ?', object.key);
    db.afterCommit(() => {
      for (const file of [objectFile(platform, object.key), ...scaledFiles(platform, object.key)]) {
        rmSync(file, { force: true });
      }
    });
  }
}
