/*
 * Runs retryWhileSyncing() against the real connection store under fake timers, and compares the
 * moments of its calls with the expected waits. The store's own events open the gate or leave it
 * closed. The last test covers the store alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { retryWhileSyncing } from './retryWhileSyncing';
import { useConnectionStore } from './useConnectionStore';

/**
 * The code is text here although it is compared with the number 1004, so readErrCode() has to
 * convert it.
 */
const busy = { errCode: '1004', errMsg: 'syncing' };
const connection = () => useConnectionStore.getState();

beforeEach(() => {
  vi.useFakeTimers();
  connection().reset();
});
afterEach(() => vi.useRealTimers());

/** The times at which a call was made that fails until `failures` are used up. */
function watchedCall(failures: number) {
  const start = Date.now();
  const times: number[] = [];
  const call = async () => {
    times.push(Date.now() - start);
    if (times.length <= failures) throw busy;
    return 'data';
  };
  return { call, times };
}

test('the read is repeated as soon as the sync is over', async () => {
  const { call, times } = watchedCall(2);
  const result = retryWhileSyncing(call);
  // The second wait runs from 500 to 1500; the end of the sync cuts it short at 700.
  setTimeout(() => connection().onSyncFinish(), 700);
  await vi.advanceTimersByTimeAsync(700);
  expect(await result).toBe('data');
  expect(times).toEqual([0, 500, 700]);
});

test('it gives up after 20 seconds, also when the session has ended meanwhile', async () => {
  const { call, times } = watchedCall(Number.POSITIVE_INFINITY);
  const result = retryWhileSyncing(call).catch((error) => error);
  setTimeout(() => connection().onSessionInvalid(), 100);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await result).toBe(busy);
  // The waits are 500, 1000, 2000 and then 4000 repeatedly. From 19,500 only 500 are left, so the
  // last wait is shortened. An invalid session still counts as busy and ends no wait early.
  expect(times).toEqual([0, 500, 1500, 3500, 7500, 11_500, 15_500, 19_500, 20_000]);
});

test('other failures, and a busy answer while nothing is syncing, are final', async () => {
  const refused = vi.fn().mockRejectedValue({ errCode: 1002 });
  await expect(retryWhileSyncing(refused)).rejects.toEqual({ errCode: 1002 });
  // With the sync over, even code 1004 is thrown on after one call.
  connection().onSyncFinish();
  const { call, times } = watchedCall(1);
  await expect(retryWhileSyncing(call)).rejects.toBe(busy);
  expect([refused.mock.calls.length, times.length]).toEqual([1, 1]);
});

test('nothing but a new session leads out of an invalid one', () => {
  connection().onSessionInvalid();
  connection().onSyncProgress(40);
  connection().onConnectSuccess();
  expect(connection()).toMatchObject({ state: 'sessionInvalid', syncProgress: 0 });
  connection().reset();
  expect(connection().state).toBe('connecting');
});
