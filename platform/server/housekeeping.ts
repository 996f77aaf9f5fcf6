import { runDueDeletions } from './account/deletion';
import { removeIdleDevices } from './account/devices';
import { forgetOldFailures } from './account/failures';
import { deleteRemovedFiles } from './objects/removeObjects';
import type { Platform } from './platform';
import { forgetLooseFiles } from './verification/verification';

const EVERY_MS = 60_000;
const KEEP_ENDED_SESSIONS_MS = 30 * 86_400_000;
/** Much longer than any app remembers a payment that it heard nothing of. */
const KEEP_MONEY_KEYS_MS = 90 * 86_400_000;

function tidy(platform: Platform) {
  const { db } = platform;
  const now = Date.now();
  runDueDeletions(platform, now);
  removeIdleDevices(platform, now);
  forgetOldFailures(db, now);
  forgetLooseFiles(platform, now);
  db.run('delete from challenges where expiresAt < ?', now);
  db.run('delete from resetTokens where expiresAt < ?', now);
  db.run('delete from spentSecrets where expiresAt < ?', now);
  db.run('delete from payTickets where expiresAt < ?', now);
  db.run('delete from depositQuotes where expiresAt < ?', now);
  db.run('delete from moneyKeys where createdAt < ?', now - KEEP_MONEY_KEYS_MS);
  // an ended session still tells a device that was offline why it ended
  db.run('delete from sessions where max(endedAt, expiresAt * (endedAt = 0)) < ?', now - KEEP_ENDED_SESSIONS_MS);
}

/** Does what has come due, at once what came due while the server was down. */
export function startHousekeeping(platform: Platform) {
  let isStopped = false;
  let deletingFiles = Promise.resolve();
  const logFailure = (error: unknown) => console.error('Housekeeping failed:', error);
  const run = () => {
    try {
      tidy(platform);
    } catch (error) {
      logFailure(error);
    }
    deletingFiles = deletingFiles.then(() => deleteRemovedFiles(platform, () => isStopped)).catch(logFailure);
  };
  run();
  const timer = setInterval(run, EVERY_MS);
  return () => {
    isStopped = true;
    clearInterval(timer);
    return deletingFiles;
  };
}
