import type { Lane } from '@/base/lane';
import type { ImMessage } from '@/im/types';
import type { DbResult } from '@/localdb/dbResult';
import type { DatabaseCall } from '@/localdb/methods';
import { CODE, CoreError } from './coreError';
import type { CoreEnvironment, DatabaseChannel } from './environment';
import { isDamage, isFull } from './localDatabase';
import { type MessageRow, toMessage } from './messageRows';

const REOPEN_AFTER_MS = 300;
/** A busy phone takes its time to end the page before this one. */
const REOPEN_AFTER_AT_MOST_MS = 5000;
const CLOSE_WITHIN_MS = 5000;

interface UserDatabase {
  /** names the file among all of this browser */
  name: string;
  /** What stood unsent in a damaged file. */
  unsent: ImMessage[];
  /** the names of those that should have been opened, but did not answer */
  silent: string[];
  /** After what the lane still has to do; never hangs. */
  close(): Promise<void>;
}

/** What was not sent from a file that no tab has open, as far as it can still be read. */
export async function readUnsent(database: DatabaseChannel, userID: string, prefix: string): Promise<ImMessage[]> {
  const opened = await database.call('initDB', [userID, prefix]);
  if (opened.errCode !== 0) return [];
  const { data, errCode } = await database.call('getUnsentMessages', []);
  await database.call('close', []);
  if (errCode !== 0 || typeof data !== 'string') return [];
  const rows: (MessageRow & { conversationID: string })[] = JSON.parse(data);
  return rows.filter(({ sendID }) => sendID === userID).map((row) => toMessage(row.conversationID, row));
}

/** Opens the user's database file for this tab alone; `isDamaged`: begins a new one. */
export async function openUserDatabase(
  env: CoreEnvironment,
  lane: Lane,
  userID: string,
  isDamaged: boolean,
): Promise<UserDatabase> {
  const { prefix, release, isBlocked, silent = [] } = await env.claimDatabase(userID);

  const call = (...[method, ...params]: DatabaseCall): Promise<DbResult> =>
    env.database.call(method, params).catch((error) => ({ data: '', errCode: CODE.Database, errMsg: String(error) }));
  const open = () => call('initDB', userID, prefix);

  async function remove(filePrefix: string) {
    const { errCode, errMsg } = await call('deleteDB', userID, filePrefix);
    if (errCode !== 0) env.logError('im: a database file was not deleted', errMsg);
  }

  const unsent: ImMessage[] = [];
  if (isDamaged) {
    unsent.push(...(await readUnsent(env.database, userID, prefix).catch(() => [])));
    env.database.restart();
    await remove(prefix);
  }

  let answer = await open();
  for (let wait = 0; answer.errCode !== 0 && wait <= REOPEN_AFTER_AT_MOST_MS; wait = 2 * wait || REOPEN_AFTER_MS) {
    if (isBlocked || isFull(answer.errMsg)) break;
    // A failed database stays so until its worker is a new one; the page before this one may still hold the file.
    env.database.restart();
    if (isDamage(answer.errMsg)) await remove(prefix);
    else await new Promise<void>((resolve) => env.after(wait, resolve));
    answer = await open();
  }
  if (answer.errCode !== 0) {
    release();
    throw new CoreError(CODE.Database, `init database failed: ${answer.errMsg}`);
  }

  return {
    name: prefix + userID,
    unsent,
    silent: silent.map((silentPrefix) => silentPrefix + userID),
    async close() {
      await new Promise<void>((resolve) => {
        const stopTimer = env.after(CLOSE_WITHIN_MS, () => {
          // It no longer answers: ended by force.
          env.database.restart();
          resolve();
        });
        lane(() => env.database.call('close', []))
          .catch((error) => env.logError('im: the database was not closed', error))
          .finally(() => {
            stopTimer();
            resolve();
          });
      });
      release();
    },
  };
}
