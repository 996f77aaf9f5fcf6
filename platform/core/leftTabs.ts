import type { Lane } from '@/base/lane';
import type { ImMessage } from '@/im/types';
import type { CoreEnvironment, StoredFiles } from './environment';
import { readUnsent } from './userDatabase';

interface LeftTabParts {
  selfID: string;
  env: CoreEnvironment;
  lane: Lane;
  /** names the files of this tab */
  owner: string;
  adopt(unsent: ImMessage[]): Promise<void>;
  resume(stored: StoredFiles[]): Promise<void>;
  loadFiles(): Promise<StoredFiles[]>;
}

/** Takes over what further tabs had not sent when they were closed, and deletes their files. */
export function createLeftTabs({ selfID, env, lane, owner, adopt, resume, loadFiles }: LeftTabParts) {
  async function takeFiles(from: string) {
    for (const entry of await env.files.read(from)) {
      await env.files.write(owner, entry);
      await env.files.remove(from, entry.clientMsgID);
    }
  }

  return async function takeOver(): Promise<void> {
    // One tab does it, or two would send the same.
    const left = owner === selfID ? await env.claimLeftDatabases(selfID) : [];
    if (left.length === 0) return;
    const database = env.openSecondDatabase();
    try {
      for (const { prefix } of left) {
        const unsent = await readUnsent(database, selfID, prefix);
        await takeFiles(prefix + selfID);
        await lane(() => adopt(unsent));
        await database.call('deleteDB', [selfID, prefix]);
      }
      await lane(async () => resume(await loadFiles()));
    } finally {
      database.restart();
      for (const { release } of left) release();
    }
  };
}
