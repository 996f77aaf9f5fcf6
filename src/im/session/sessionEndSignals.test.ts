/*
 * Plays the signals that can end a session against a coordinator with fake ports and a fake clock.
 * Each test sends them in a certain order and checks which messages appear, and often whether a
 * logout or a recovery ran. The clock matters because general messages and kicks wait 1500 ms for
 * a better explanation.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSessionInvalidCoordinator, revokeReasonKey } from './sessionEndSignals';

const GENERIC = 'toast.loginExpiration';
const KICKED = 'toast.sessionEnded';

/**
 * The flag stands in for the connection store: markInvalid sets it, and the coordinator reads it
 * back to ignore later signals.
 */
function start() {
  let isInvalid = false;
  const shown: string[] = [];
  const logout = vi.fn();
  const coordinator = createSessionInvalidCoordinator({
    isInvalid: () => isInvalid,
    markInvalid: () => {
      isInvalid = true;
    },
    markExplained: () => {},
    logout,
    showMessage: (key) => shown.push(key),
  });
  return { ...coordinator, shown, logout, isInvalid: () => isInvalid };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a reason that comes right after an expired token replaces the general message', async () => {
  const session = start();
  session.onGeneric(GENERIC);
  await vi.advanceTimersByTimeAsync(1000);
  // At 1000 ms the general message, due at 1500, is still pending, so the revoke replaces it at
  // once. Case and the trailing space do not matter.
  session.onRevoked('Password_Changed ');
  await vi.advanceTimersByTimeAsync(5000);
  // No message is pending any more, so this second reason stays silent.
  session.onRevoked('account_banned');
  expect(session.shown).toEqual(['changePwd.successReloginHint']);
  expect(session.logout).toHaveBeenCalledTimes(1);
});

test('a refused request does not speak before the reason that may still come', async () => {
  const session = start();
  const expired = vi.fn();
  session.onGeneric(GENERIC);
  // The session is already invalid here, so the action is dropped, not postponed.
  session.onHttpInvalid(expired);
  session.onRevoked('password');
  await vi.advanceTimersByTimeAsync(5000);
  expect(session.shown).toEqual(['changePwd.successReloginHint']);
  expect(expired).not.toHaveBeenCalled();
});

test('a kick that can be recovered goes unnoticed; two at once are one', async () => {
  const session = start();
  const recover = vi.fn(async () => true);
  session.onKicked(KICKED, recover);
  session.onKicked(KICKED, recover);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(recover).toHaveBeenCalledTimes(1);
  expect(session.isInvalid()).toBe(false);
  expect(session.shown).toEqual([]);
});

test('a kick that cannot be recovered ends the session with one message', async () => {
  const session = start();
  // A rejected recovery counts as false: it runs at 1500 ms, and the message follows at 3000.
  session.onKicked(KICKED, () => Promise.reject(new Error('offline')));
  await vi.advanceTimersByTimeAsync(10_000);
  session.onGeneric(GENERIC);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(session.shown).toEqual([KICKED]);
});

test('a revoke during a recovery speaks for itself, whatever the recovery says later', async () => {
  const session = start();
  // The recovery runs from 1500 to 6500 ms. The revoke at 2000 clears the kick, so the late false
  // finds another state and is ignored.
  session.onKicked(KICKED, () => new Promise((resolve) => setTimeout(() => resolve(false), 5000)));
  await vi.advanceTimersByTimeAsync(2000);
  session.onRevoked('device_removed');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(session.shown).toEqual(['session.deviceRemoved']);
});

test("the server's echo of what this device does itself is no news", async () => {
  const session = start();
  const outcome = await session.runLocalEnd('account_deletion', async () => {
    session.onRevoked('account_deletion');
    session.onGeneric(GENERIC);
    return 'done';
  });
  await vi.advanceTimersByTimeAsync(5000);
  expect(outcome).toEqual(['done', true]);
  expect(session.shown).toEqual([]);
  expect(session.logout).not.toHaveBeenCalled();
});

test('another reason during a local end is told, and the local end does not count', async () => {
  const session = start();
  // A reason other than the announced one discards the local end, which leaves nothing to commit.
  const [, committed] = await session.runLocalEnd('account_deletion', async () => session.onRevoked('account_banned'));
  expect(committed).toBe(false);
  expect(session.shown).toEqual(['errCode.accountSuspended']);
});

test('what was held back during a local end that fails happens then', async () => {
  const session = start();
  const failing = session.runLocalEnd('account_deletion', async () => {
    session.onGeneric(GENERIC);
    throw new Error('refused');
  });
  await expect(failing).rejects.toThrow('refused');
  // The held signal is replayed only after the failure, so its grace time starts there.
  await vi.advanceTimersByTimeAsync(1500);
  expect(session.shown).toEqual([GENERIC]);
});

test.each([
  ['tenant', 'errCode.tenantSuspended'],
  ['', GENERIC],
  ['something new', GENERIC],
])('reason "%s"', (reason, key) => expect(revokeReasonKey(reason)).toBe(key));
