import type { Dirent } from 'node:fs';
import { opendir, stat, unlink } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { scaledKey } from './objects/pictures';
import type { Platform } from './platform';

async function* filesBelow(folder: string): AsyncGenerator<string> {
  let entries: AsyncIterable<Dirent>;
  try {
    entries = await opendir(folder, { recursive: true });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return;
    throw error;
  }
  for await (const entry of entries) if (entry.isFile()) yield join(entry.parentPath, entry.name);
}

/**
 * Deletes the files of earlier starts that no row names: a crash or a full disk has kept the row out, or a picture went
 * while it was being scaled.
 */
export async function deleteLooseFiles({ db, dataDir }: Platform, isStopped: () => boolean): Promise<void> {
  const startedAt = Date.now();
  const isObject = (key: string) => db.get('select 1 from objects where key = ?', key) !== undefined;
  const isNamed: Record<string, (name: string) => boolean> = {
    objects: isObject,
    scaled: (name) => isObject(scaledKey(name)),
    verification: (fileID) => db.get('select 1 from verificationFiles where fileID = ?', fileID) !== undefined,
  };
  for (const [name, isKept] of Object.entries(isNamed)) {
    const folder = join(dataDir, name);
    for await (const file of filesBelow(folder)) {
      if (isStopped()) return;
      if (!isKept(relative(folder, file)) && (await stat(file)).mtimeMs < startedAt) await unlink(file);
    }
  }
}
