import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWipe, useWipeStore, WIPE_TIMEOUTS, type WipeSteps } from './wipe';

const never = () => new Promise<never>(() => {});

function createSteps(overrides: Partial<WipeSteps> = {}) {
  const done: string[] = [];
  const step = (name: string) => () => void done.push(name);
  const steps: WipeSteps = {
    stopShell: step('stopShell'),
    sdkLogout: step('sdkLogout'),
    deviceSignOut: step('deviceSignOut'),
    clearSnapshot: step('clearSnapshot'),
    clearProfile: step('clearProfile'),
    reload: step('reload'),
    log: (line) => void done.push(line),
    ...overrides,
  };
  return { done, steps };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  useWipeStore.setState({ running: false });
});

test('the credentials go last, as the servers are left with them; only the own sign-out leaves the servers', async () => {
  const full = createSteps();
  await createWipe(full.steps)(true);
  expect(full.done).toEqual(['stopShell', 'sdkLogout', 'deviceSignOut', 'clearSnapshot', 'clearProfile', 'reload']);

  const local = createSteps();
  await createWipe(local.steps)(false);
  expect(local.done).toEqual(['stopShell', 'clearSnapshot', 'clearProfile', 'reload']);
});

test('it runs once a page, whoever asks for it', async () => {
  const { done, steps } = createSteps();
  const wipe = createWipe(steps);
  await Promise.all([wipe(false), wipe(true)]);
  expect(done.filter((name) => name === 'reload')).toHaveLength(1);
});

test('a step that hangs or fails holds the others up for its time at most', async () => {
  const { done, steps } = createSteps({
    stopShell: never,
    sdkLogout: () => {
      throw new Error('no core');
    },
    deviceSignOut: never,
  });
  const run = createWipe(steps)(true);
  await vi.advanceTimersByTimeAsync(WIPE_TIMEOUTS.shell + WIPE_TIMEOUTS.deviceSignOut - 1);
  expect(done).not.toContain('clearSnapshot');
  await vi.advanceTimersByTimeAsync(1);
  await run;
  expect(done.slice(-3)).toEqual(['clearSnapshot', 'clearProfile', 'reload']);
  expect(done.slice(0, 3).join()).toMatch(/stopShell.*1500ms.*sdkLogout.*no core.*deviceSignOut.*5500ms/);
});
