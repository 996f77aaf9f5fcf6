import { CODE, CoreError } from './coreError';
import type { CoreEnvironment } from './environment';
import type { Lane } from './lane';

const REOPEN_AFTER_MS = 300;
const CLOSE_WITHIN_MS = 5000;

interface UserDatabase {
  /** names the file among all of this browser */
  name: string;
  /** After what the lane still has to do; never hangs. */
  close(): Promise<void>;
}

/** Opens the user's database file for this tab alone. */
export async function openUserDatabase(env: CoreEnvironment, lane: Lane, userID: string): Promise<UserDatabase> {
  const { prefix, release } = await env.claimDatabase(userID);
  const open = () =>
    env.database.call('initDB', [userID, prefix]).catch((error) => ({ errCode: CODE.Database, errMsg: String(error) }));
  let answer = await open();
  for (let wait = 0; answer.errCode !== 0 && wait <= 2 * REOPEN_AFTER_MS; wait += REOPEN_AFTER_MS) {
    // A failed database stays so until its worker is a new one; the page before this one may still hold the file.
    env.database.restart();
    await new Promise<void>((resolve) => env.after(wait, resolve));
    answer = await open();
  }
  if (answer.errCode !== 0) {
    release();
    throw new CoreError(CODE.Database, `init database failed: ${answer.errMsg}`);
  }

  return {
    name: prefix + userID,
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
