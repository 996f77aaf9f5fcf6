import type { Platform } from '@platform/server/platform';
import { dueDeposits } from './deposits';
import { expiredPackets } from './packets';
import { dueWithdrawals } from './withdrawals';

const EVERY_MS = 1000;

function runDueWork(platform: Platform) {
  for (const work of [...expiredPackets(platform), ...dueDeposits(platform), ...dueWithdrawals(platform)]) {
    try {
      work();
    } catch (error) {
      // the others must not wait for it; it comes again with the next round
      console.error('The wallet could not finish something:', error);
    }
  }
}

/** Ends packets and reviews on time, at once those that came due while the server was down. */
export function startWalletClock(platform: Platform) {
  runDueWork(platform);
  const timer = setInterval(() => runDueWork(platform), EVERY_MS);
  return () => clearInterval(timer);
}
