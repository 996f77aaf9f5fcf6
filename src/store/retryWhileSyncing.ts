import { readErrCode } from '@/api/errorText';
import { isSyncBusy, whenSyncSettled } from './useConnectionStore';

const SYNC_BUSY_CODE = 1004;
const DEADLINE_MS = 20_000;
const WAITS_MS = [500, 1000, 2000, 4000];

interface BusyGate {
  isBusy(): boolean;
  whenSettled(): Promise<void>;
}

const isBusyError = (error: unknown) => readErrCode(error) === SYNC_BUSY_CODE;

/** Ends early when the gate opens; a gate that "settles" without opening does not count. */
const waitForGate = (gate: BusyGate, ms: number) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(resolve, ms);
    void gate.whenSettled().then(() => {
      if (gate.isBusy()) return;
      clearTimeout(timer);
      resolve();
    });
  });

async function retryWhenBusy<T>(
  gate: BusyGate,
  call: () => Promise<T>,
  deadlineMs = DEADLINE_MS,
  waits: readonly number[] = WAITS_MS,
): Promise<T> {
  let deadline = Number.POSITIVE_INFINITY;
  for (let round = -1; ; round += 1) {
    const left = deadline - Date.now();
    if (round >= 0 && left > 0 && gate.isBusy()) {
      await waitForGate(gate, Math.min(waits[round] ?? waits.at(-1) ?? left, left));
    }
    const wasBusy = gate.isBusy();
    try {
      return await call();
    } catch (error) {
      const mayPass = isBusyError(error) && (wasBusy || gate.isBusy());
      if (!mayPass || Date.now() >= deadline) throw error;
      if (round < 0) deadline = Date.now() + deadlineMs;
    }
  }
}

/** Runs a read of the IM core that fails while the core is still syncing, again until the sync is over. */
export const retryWhileSyncing = <T>(call: () => Promise<T>): Promise<T> =>
  retryWhenBusy({ isBusy: isSyncBusy, whenSettled: whenSyncSettled }, call);
