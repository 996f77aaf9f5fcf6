/*
 * Checks on a fake clock when a kicked session may go on and when repeated failed connects lead to
 * a token check. Recovery takes its surroundings as ports, so the tests pass plain functions
 * instead of a server or an SDK. The budget, the recovery deadline and the gap between checks all
 * depend on time, which the tests move by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createImTokenWatchdog, createKickBudget, recoverFromKick } from './kickRecovery';

vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));

type Ports = Parameters<typeof recoverFromKick>[0];

/**
 * These ports let a recovery succeed, so a test states just what differs. A new budget is made per
 * call; a test about the limit has to pass one shared budget.
 */
function ports(changes: Partial<Ports> = {}): Ports {
  return {
    deviceID: 'this-device',
    budget: createKickBudget(),
    probeDevices: async () => ({
      ok: true,
      data: { devices: [{ deviceID: 'this-device', current: true, lastActiveAt: 0 }], limit: 5 },
    }),
    checkToken: async () => 'valid',
    relogin: vi.fn(async () => {}),
    isOver: () => false,
    discardRelogin: vi.fn(async () => {}),
    ...changes,
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['a device that is still trusted', {}, true],
  ['a device that was removed', { deviceID: 'removed-device' }, false],
  ['a device list that cannot be read', { probeDevices: async () => ({ ok: false }) }, false],
  ['a revoked token', { checkToken: async () => 'invalid' }, false],
  ['a token that cannot be checked', { checkToken: () => Promise.reject(new Error()) }, false],
  ['a login that is refused', { relogin: () => Promise.reject(new Error()) }, false],
] as [string, Partial<Ports>, boolean][])('%s', async (_, changes, isRestored) => {
  await expect(recoverFromKick(ports(changes))).resolves.toBe(isRestored);
});

test('a login that succeeds after the recovery was given up is undone once', async () => {
  let answer = () => {};
  const given = ports({
    relogin: (guard) =>
      new Promise((resolve) => {
        answer = () => {
          // Here the login discards itself, and the recovery discards once more when its await
          // returns; the count of one below proves that the second call is ignored.
          if (guard.isStale()) guard.discard();
          resolve();
        };
      }),
  });
  const recovery = recoverFromKick(given);
  // This reaches the recovery's deadline while the login is still pending.
  await vi.advanceTimersByTimeAsync(45_000);
  await expect(recovery).resolves.toBe(false);
  answer();
  await vi.advanceTimersByTimeAsync(0);
  expect(given.discardRelogin).toHaveBeenCalledTimes(1);
});

test('the third kick within a minute ends the session', async () => {
  const budget = createKickBudget();
  const results = [];
  for (let kick = 0; kick < 3; kick++) results.push(await recoverFromKick(ports({ budget })));
  // At exactly 60 s both earlier attempts drop out of the window, so the fourth kick is allowed.
  vi.advanceTimersByTime(60_000);
  results.push(await recoverFromKick(ports({ budget })));
  expect(results).toEqual([true, true, false, true]);
});

test('the token is checked after three failed connects in a row, at most every 30 seconds', async () => {
  const check = vi.fn(async () => 'invalid' as const);
  const onInvalid = vi.fn();
  const watchdog = createImTokenWatchdog({ check, onInvalid, isDone: () => false });
  await watchdog.onFailed();
  await watchdog.onFailed();
  watchdog.onSuccess();
  await watchdog.onFailed();
  await watchdog.onFailed();
  expect(check).not.toHaveBeenCalled();
  await watchdog.onFailed();
  // This fourth failure in a row comes 0 ms after the check, so it starts no other.
  await watchdog.onFailed();
  expect(check).toHaveBeenCalledTimes(1);
  expect(onInvalid).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(30_000);
  await watchdog.onFailed();
  expect(check).toHaveBeenCalledTimes(2);
});
