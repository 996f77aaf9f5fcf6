/*
 * Drives the session controller without a page: the config is made of mocks, each phase entered is
 * noted by its kind, and fake timers stand in for the wait for a better reason. The tests go from
 * attempts to sign in, through ends that come from outside, to ends that this device brings about
 * itself. Most begin with a controller that is already 'ready' and then check the return values,
 * the phases and what the dialog was given.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SessionEndReason } from '@/api/sessionPolicy';
import { createSessionController } from './sessionMachine';
import type { SessionPhase } from './useSessionPhaseStore';

/**
 * Shared by all tests and emptied before each one. Only the kind is noted, so a better reason that
 * replaces the first would show as a second 'terminated'.
 */
const phases: string[] = [];
const config = {
  onPhase: ({ kind }: SessionPhase) => void phases.push(kind),
  showSessionEnd: vi.fn(async () => {}),
  onTerminated: vi.fn(),
  clearSession: vi.fn(async () => {}),
  onError: vi.fn(),
};

/**
 * A new controller is taking up the stored session as generation 0, so settling attempt 0 is all
 * it takes to be signed in.
 */
function signedIn() {
  const controller = createSessionController(config);
  controller.settleSignIn(0, 'ready');
  return controller;
}

beforeEach(() => {
  vi.useFakeTimers();
  phases.length = 0;
  vi.clearAllMocks();
});
afterEach(() => void vi.useRealTimers());

test('an attempt settles once, and only while it is the current one', () => {
  const controller = createSessionController(config);
  expect(controller.beginSignIn('form')).toBeUndefined(); // the stored session is still being taken up
  expect(controller.settleSignIn(0, 'signedOut')).toBe(true);

  // The restore was generation 0, so this attempt is 1; the sign-out takes 2 and the second
  // attempt 3. That is why an answer for attempt 1 finds no match below.
  const first = controller.beginSignIn('form') ?? 0;
  expect(controller.beginSignIn('form')).toBeUndefined();
  controller.signOut();
  const second = controller.beginSignIn('form') ?? 0;
  expect(controller.settleSignIn(first, 'ready')).toBe(false);
  expect(controller.settleSignIn(second, 'needDeviceVerify')).toBe(true);
  // The number still matches here, but the phase has left 'signingIn', and that alone refuses a
  // second result.
  expect(controller.settleSignIn(second, 'ready')).toBe(false);

  // A device still to be verified may start another attempt; somebody who is 'ready' may not, as
  // the last line of this test shows.
  const third = controller.beginSignIn('form') ?? 0;
  expect(controller.settleSignIn(third, 'ready')).toBe(true);
  expect(controller.beginSignIn('form')).toBeUndefined();
});

test('a session ends once, however many signals say so', async () => {
  const controller = signedIn();
  // 'deviceRemoved' explains itself, so the dialog is opened without the wait; 'tokenExpired' then
  // meets a generation that has already been ended.
  expect([controller.terminate('deviceRemoved'), controller.terminate('tokenExpired')]).toEqual([true, false]);
  expect(controller.phase).toEqual({ kind: 'terminated', reason: 'deviceRemoved' });
  await vi.waitFor(() => expect(controller.phase.kind).toBe('signedOut'));
  expect(controller.terminateCount).toBe(1);
  expect(config.showSessionEnd.mock.calls).toEqual([['deviceRemoved']]);
  expect(config.clearSession.mock.calls).toEqual([['deviceRemoved']]);
});

test('a report while somebody signs in by hand is left to that sign-in', () => {
  const controller = signedIn();
  controller.signOut();
  controller.beginSignIn('form');
  expect(controller.terminate('tokenExpired')).toBe(false);
  expect(createSessionController(config).terminate('restoreFailed')).toBe(true); // but not while one is restored
});

test('a sign-out under the dialog is the last word', async () => {
  let dismiss = () => {};
  // The dialog stays open until the test calls dismiss. It is opened synchronously within
  // terminate, so dismiss is the real resolver by the time it is needed.
  config.showSessionEnd.mockImplementationOnce(() => new Promise((resolve) => (dismiss = resolve)));
  const controller = signedIn();
  controller.terminate('accountDisabled');
  controller.signOut();
  const { generation } = controller;
  dismiss();
  await vi.waitFor(() => expect(config.clearSession).toHaveBeenCalled());
  await Promise.resolve();
  // Clearing still runs once the dialog is closed, but the controller sees that its generation has
  // passed and neither takes a new one nor enters 'signedOut' again.
  expect(controller.generation).toBe(generation);
  expect(phases).toEqual(['ready', 'terminated', 'signedOut']);
});

test('failures on the way do not keep the session from ending', async () => {
  config.onTerminated.mockImplementationOnce(() => {
    throw new Error('early');
  });
  config.showSessionEnd.mockRejectedValueOnce(new Error('dialog'));
  config.clearSession.mockRejectedValueOnce(new Error('wipe'));
  const controller = signedIn();
  controller.terminate('accountDisabled');
  await vi.waitFor(() => expect(controller.phase.kind).toBe('signedOut'));
  // The second argument names the step that failed; the order shows that each step ran although
  // the one before it had failed.
  expect(config.onError.mock.calls.map(([, where]) => where)).toEqual([
    'onTerminated',
    'showSessionEnd',
    'clearSession',
  ]);
});

/**
 * The reasons the dialog was opened with, in order; an empty list means that the person was told
 * nothing.
 */
const told = () => config.showSessionEnd.mock.calls.flat();

test.each<[string, SessionEndReason[], SessionEndReason[]]>([
  [
    'a reason that comes right after an expired token',
    ['tokenExpired', 'kicked', 'passwordChanged'],
    ['passwordChanged'],
  ],
  ['of two reasons the first one', ['kicked', 'deviceRemoved', 'accountDisabled'], ['deviceRemoved']],
  ['an end that nobody explains', ['kicked', 'tokenExpired'], ['kicked']],
])('the person reads %s', async (_, heard, expected) => {
  const controller = signedIn();
  // The signals come 500 ms apart and the wait lasts 1500 ms from the first. In the first row
  // 'passwordChanged' arrives at 1000 ms, still in time, while 'kicked' at 500 ms explains nothing
  // and is passed over.
  for (const reason of heard) {
    controller.terminate(reason);
    await vi.advanceTimersByTimeAsync(500);
  }
  await vi.advanceTimersByTimeAsync(1500);
  expect(told()).toEqual(expected);
  // A better reason changes the phase and the dialog, but the steps taken at once on the end are
  // not repeated.
  expect(config.onTerminated).toHaveBeenCalledTimes(1);
});

test('who signs out before the reason is known is told nothing more', async () => {
  const controller = signedIn();
  controller.terminate('kicked');
  controller.signOut();
  controller.terminate('passwordChanged');
  // Well past the 1500 ms, so that the wait has run out and would have opened the dialog if the
  // sign-out had not taken a new generation.
  await vi.advanceTimersByTimeAsync(5000);
  expect(told()).toEqual([]);
  expect(controller.phase).toEqual({ kind: 'signedOut' });
});

test("the server's echo of what this device does itself is no news, before and after its end", async () => {
  const controller = signedIn();
  const end = controller.beginLocalEnd('accountDeleted');
  controller.terminate('tokenExpired');
  controller.terminate('accountDeleted');
  expect(end.commit()).toBe(true);
  controller.terminate('accountDeleted');
  await vi.advanceTimersByTimeAsync(5000);
  // The phase is still 'ready' because commit only marks the generation as ended; leaving the
  // phase is up to a later signOut.
  expect([controller.phase.kind, told()]).toEqual(['ready', []]);
});

test('another reason during a local end is told, and the local end does not count', async () => {
  const controller = signedIn();
  const end = controller.beginLocalEnd('accountDeleted');
  controller.terminate('accountDisabled');
  // A different reason that explains itself goes through and drops the local end, so commit no
  // longer finds its own and returns false.
  expect([end.commit(), controller.phase.kind]).toEqual([false, 'terminated']);
});

test('what was heard during a local end that fails comes back, the echo before all else', () => {
  const controller = signedIn();
  const end = controller.beginLocalEnd('passwordChanged');
  controller.terminate('passwordChanged');
  controller.terminate('tokenExpired');
  expect(end.abort()).toBe('passwordChanged');
  // A new local end starts with nothing heard. Neither abort marks the generation as ended, so the
  // report that follows can still end the session.
  expect(controller.beginLocalEnd('passwordChanged').abort()).toBeUndefined();
  expect(controller.terminate('tokenExpired')).toBe(true);
});
