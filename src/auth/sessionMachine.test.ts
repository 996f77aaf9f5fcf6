import { beforeEach, expect, test, vi } from 'vitest';
import { createSessionController } from './sessionMachine';
import type { SessionPhase } from './useSessionPhaseStore';

const phases: string[] = [];
const config = {
  onPhase: ({ kind }: SessionPhase) => void phases.push(kind),
  showSessionEnd: vi.fn(async () => {}),
  onTerminated: vi.fn(),
  clearSession: vi.fn(async () => {}),
  onError: vi.fn(),
};

function signedIn() {
  const controller = createSessionController(config);
  controller.settleSignIn(0, 'ready');
  return controller;
}

beforeEach(() => {
  phases.length = 0;
  vi.clearAllMocks();
});

test('an attempt settles once, and only while it is the current one', () => {
  const controller = createSessionController(config);
  expect(controller.beginSignIn('form')).toBeUndefined(); // the stored session is still being taken up
  expect(controller.settleSignIn(0, 'signedOut')).toBe(true);

  const first = controller.beginSignIn('form') ?? 0;
  expect(controller.beginSignIn('form')).toBeUndefined();
  controller.signOut();
  const second = controller.beginSignIn('form') ?? 0;
  expect(controller.settleSignIn(first, 'ready')).toBe(false);
  expect(controller.settleSignIn(second, 'needDeviceVerify')).toBe(true);
  expect(controller.settleSignIn(second, 'ready')).toBe(false);

  const third = controller.beginSignIn('form') ?? 0;
  expect(controller.settleSignIn(third, 'ready')).toBe(true);
  expect(controller.beginSignIn('form')).toBeUndefined();
});

test('a session ends once, however many signals say so', async () => {
  const controller = signedIn();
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
  config.showSessionEnd.mockImplementationOnce(() => new Promise((resolve) => (dismiss = resolve)));
  const controller = signedIn();
  controller.terminate('kicked');
  controller.signOut();
  const { generation } = controller;
  dismiss();
  await vi.waitFor(() => expect(config.clearSession).toHaveBeenCalled());
  await Promise.resolve();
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
  controller.terminate('kicked');
  await vi.waitFor(() => expect(controller.phase.kind).toBe('signedOut'));
  expect(config.onError.mock.calls.map(([, where]) => where)).toEqual([
    'onTerminated',
    'showSessionEnd',
    'clearSession',
  ]);
});
