import type { Lane } from '@/base/lane';
import type { ImMessage } from '@/im/types';
import { withLocalAddresses } from './attachments';
import type { CoreEnvironment, StoredFiles } from './environment';
import { readUnsent } from './userDatabase';

interface LeftTabParts {
  selfID: string;
  env: CoreEnvironment;
  lane: Lane;
  /** names the files of this tab */
  owner: string;
  /** the names of databases that this tab should have opened, but that did not answer */
  silent: string[];
  isSynced(): boolean;
  adopt(unsent: ImMessage[]): Promise<void>;
  resume(stored: StoredFiles[]): Promise<void>;
  loadFiles(): Promise<StoredFiles[]>;
}

/** Takes over what was not sent from the user's other databases. */
export function createLeftTabs(parts: LeftTabParts) {
  const { selfID, env, lane, owner, silent, isSynced, adopt, resume, loadFiles } = parts;
  let silentTaken: Promise<void> | undefined;

  /** The messages first: a file without one is thrown away. An open chat shows them at once. */
  async function take(from: string, unsent?: ImMessage[]) {
    const entries = await env.files.read(from);
    const filesOf = new Map(entries.map(({ clientMsgID, files }) => [clientMsgID, files]));
    const messages = (unsent ?? entries.flatMap(({ message }) => message ?? [])).map((message) => {
      const files = filesOf.get(message.clientMsgID);
      return files ? withLocalAddresses(message, files) : message;
    });
    await lane(() => adopt(messages));
    for (const entry of entries) {
      await env.files.write(owner, entry);
      await env.files.remove(from, entry.clientMsgID);
    }
  }

  const sendTaken = () => lane(async () => resume(await loadFiles()));

  /** Photos and the like are stored beside their database: they do not have to wait until it answers again. */
  async function takeFromSilent() {
    for (const name of silent) await take(name);
    await sendTaken();
  }

  /** Further tabs were closed: their databases are deleted. */
  async function takeFromClosed() {
    // One tab does it, or two would send the same.
    const left = owner === selfID ? await env.claimLeftDatabases(selfID) : [];
    if (left.length === 0) return;
    const database = env.openSecondDatabase();
    try {
      for (const { prefix } of left) {
        await take(prefix + selfID, await readUnsent(database, selfID, prefix));
        await database.call('deleteDB', [selfID, prefix]);
      }
      await sendTaken();
    } finally {
      database.restart();
      for (const { release } of left) release();
    }
  }

  return {
    async takeOver(): Promise<void> {
      // A new database has to know the chats first.
      if (silent.length > 0 && isSynced()) silentTaken ??= takeFromSilent();
      await silentTaken;
      await takeFromClosed();
    },
    /** Before that a photo may look as if the core did not have it. */
    silentTaken: () => silentTaken?.catch(() => {}),
  };
}
