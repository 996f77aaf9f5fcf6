import { join } from 'node:path';
import Database from 'libsql';

export class DataInUse extends Error {}

/**
 * Keeps a second server away from the same data: it would delete uploads under way, and the people at one would not
 * hear those at the other. Gives what lets go; the system does it too, however the process ends.
 */
export function lockData(dataDir: string): () => void {
  const lock = new Database(join(dataDir, 'running.lock'));
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if (error instanceof Error && 'code' in error && error.code === 'SQLITE_BUSY') throw new DataInUse(dataDir);
    throw error;
  }
  return () => lock.close();
}
