import { attempt, repeat } from '@platform/server/attempt';
import type { Platform } from '@platform/server/platform';
import { dueDeposits } from './deposits';
import { expiredPackets } from './packets';
import { dueWithdrawals } from './withdrawals';

const EVERY_MS = 1000;

/** What fails comes again with the next round. */
function runDueWork(platform: Platform) {
  const due = [...expiredPackets(platform), ...dueDeposits(platform), ...dueWithdrawals(platform)];
  for (const work of due) attempt('Due work of the wallet', work);
}

/** Ends packets and reviews on time, at once those that came due while the server was down. */
export function startWalletClock(platform: Platform) {
  runDueWork(platform);
  return repeat(EVERY_MS, 'The clock of the wallet', () => runDueWork(platform));
}
