import { DAY_MS } from '@/base/durations';
import { runDueDeletions } from './account/deletion';
import { removeIdleDevices } from './account/devices';
import { forgetOldFailures } from './account/failures';
import { RECOVERY_LIFE_MS } from './account/recoveries';
import { SESSION_LIFE_MS } from './account/sessions';
import { attempt, repeat } from './attempt';
import { deleteLooseFiles } from './looseFiles';
import { holdAllOldObjects } from './objects/heldObjects';
import { deleteRemovedFiles, removeAllUnused } from './objects/removeObjects';
import type { Platform } from './platform';
import { forgetLooseFiles } from './verification/verification';

const EVERY_MS = 60_000;
/** Much longer than any app remembers a payment that it heard nothing of. */
const KEEP_MONEY_KEYS_MS = 90 * DAY_MS;

function forgetOldRows({ db }: Platform, now: number) {
  forgetOldFailures(db, now);
  db.run('delete from challenges where expiresAt < ?', now);
  db.run('delete from recoveries where requestedAt < ?', now - RECOVERY_LIFE_MS);
  db.run('delete from resetTokens where expiresAt < ?', now);
  db.run('delete from spentSecrets where expiresAt < ?', now);
  db.run('delete from payTickets where expiresAt < ?', now);
  db.run('delete from depositQuotes where expiresAt < ?', now);
  db.run('delete from moneyKeys where createdAt < ?', now - KEEP_MONEY_KEYS_MS);
  // an ended session still tells a device that was offline why it ended
  db.run('delete from sessions where max(endedAt, expiresAt * (endedAt = 0)) < ?', now - SESSION_LIFE_MS);
  // sessions that ran out unused have told nobody of their end
  db.run(
    `delete from pushSubscriptions where sessionID not in
    (select sessionID from sessions where endedAt = 0 and expiresAt > ?)`,
    now,
  );
}

const CHORES = [runDueDeletions, removeIdleDevices, forgetLooseFiles, forgetOldRows];

function tidy(platform: Platform) {
  const now = Date.now();
  for (const chore of CHORES) attempt('Housekeeping', () => chore(platform, now));
}

/** Does what has come due, at once what came due while the server was down. */
export function startHousekeeping(platform: Platform) {
  let isStopped = false;
  let work = Promise.resolve();
  const inTurn = (chore: typeof deleteRemovedFiles) => {
    work = work
      .then(() => chore(platform, () => isStopped))
      .catch((error: unknown) => console.error('Looking after files failed:', error));
  };
  inTurn(holdAllOldObjects);
  const run = () => {
    tidy(platform);
    inTurn(deleteRemovedFiles);
  };
  run();
  inTurn(removeAllUnused);
  inTurn(deleteLooseFiles);
  const stops = [
    repeat(EVERY_MS, 'Housekeeping', run),
    repeat(DAY_MS, 'Looking for unused files', () => inTurn(removeAllUnused)),
  ];
  return () => {
    isStopped = true;
    for (const stop of stops) stop();
    return work;
  };
}
