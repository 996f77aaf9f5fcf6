// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStaleChunkRecovery, HeldUpdateError, importWithRecovery } from './staleChunk';

const reload = vi.fn();
const purge = vi.fn((_urls: string[]) => Promise.resolve());
const isServed = vi.fn(async () => true);
/**
 * Read through a closure at each call, so a test can change the answer after install().
 */
let isHeld = false;
const lines: string[] = [];
let stop = () => {};

/** Gives whether the loader may throw its failure. */
function preloadFails(message: string): boolean {
  // Without cancelable, preventDefault() would have no effect and dispatchEvent would give true
  // even when the recovery took over.
  const event = Object.assign(new Event('vite:preloadError', { cancelable: true }), { payload: message });
  return window.dispatchEvent(event);
}

function install(storage = () => sessionStorage) {
  stop = createStaleChunkRecovery({
    window,
    storage,
    isServed,
    isHeld: () => isHeld,
    reload,
    purge,
    describe: String,
    log: (line, level) => lines.push(`${level} ${line}`),
  });
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  // The retry marks and the reload count live here; left over, they would use up the next test's
  // budget.
  sessionStorage.clear();
  isHeld = false;
  lines.length = 0;
});
afterEach(() => {
  // Each install adds a listener to the same window, so an earlier recovery would otherwise answer
  // the next test's events too.
  stop();
  vi.useRealTimers();
});

test('a chunk that is gone gives one purge and one reload; the same failure never a second', async () => {
  install();
  expect(preloadFails('gone https://x/assets/a-1.js')).toBe(false);
  await vi.runAllTimersAsync();
  expect(purge).toHaveBeenCalledWith(['https://x/assets/a-1.js']);
  expect(reload).toHaveBeenCalledTimes(1);
  // The mark from the first failure is still stored, so the handler returns before
  // preventDefault() and the loader may throw.
  expect(preloadFails('gone https://x/assets/a-1.js')).toBe(true);
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
  expect(lines.at(-1)).toMatch(/^error preloadError reload already attempted/);
});

test('three different failures reload three times, the fourth does not', async () => {
  install();
  // Mark and count are written synchronously in the handler, so "d" already finds a count of 3
  // although no reload has run yet.
  for (const name of ['a', 'b', 'c', 'd']) preloadFails(name);
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(3);
  expect(lines.at(-1)).toBe('error preloadError reload budget exhausted (3): d');
});

test('a purge that hangs holds the reload back for three seconds at most', async () => {
  install();
  // The purge never settles, so only the timer set before the server check can decide on the
  // reload.
  purge.mockReturnValueOnce(new Promise(() => {}));
  preloadFails('a');
  await vi.advanceTimersByTimeAsync(2999);
  expect(reload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(reload).toHaveBeenCalledTimes(1);
});

test('without session storage there is no reload, which could never end', async () => {
  install(() => {
    throw new Error('forbidden');
  });
  // The storage throws before the event is cancelled, so the failure stays visible to the loader.
  expect(preloadFails('a')).toBe(true);
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
});

test('a load that the recovery cancelled never goes on', async () => {
  const next = vi.fn();
  // Passed for both outcomes, so a load that settles either way would be noticed.
  importWithRecovery(() => Promise.resolve(undefined)).then(next, next);
  await vi.runAllTimersAsync();
  expect(next).not.toHaveBeenCalled();
  await expect(importWithRecovery(() => Promise.reject(new Error('offline')))).rejects.toThrow('offline');
});

test('with the server away the page stays, the load fails, and a later failure is recovered as the first', async () => {
  install();
  // The answer "not served" comes after 50 ms, when the load below is already waiting and can be
  // rejected.
  isServed.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 50, false)));
  preloadFails('a');
  // The expectation is attached before the timers run, so the rejection has a handler when it
  // happens.
  const load = expect(importWithRecovery(() => Promise.resolve(undefined))).rejects.toThrow('Network Error');
  await vi.runAllTimersAsync();
  await load;
  expect([purge.mock.calls, reload.mock.calls]).toEqual([[], []]);
  // Staying removed the mark and took the reload off the count, so the same message is accepted
  // again.
  expect(preloadFails('a')).toBe(false);
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
});

test.each([
  ['is under way', () => (isHeld = true)],
  ['begins meanwhile', () => setTimeout(() => (isHeld = true), 10)],
])('what %s is not cut off; whoever needs the chunk hears why, and gets it afterwards', async (_, begin) => {
  install();
  begin();
  // In the second row the server answers at 5 ms, the purge starts, the hold begins at 10 ms, and
  // the purge ends at 55 ms: only the check right before the reload can see the hold. In the first
  // row the purge is skipped.
  isServed.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 5, true)));
  purge.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 50)));
  preloadFails('a');
  const load = expect(importWithRecovery(() => Promise.resolve(undefined))).rejects.toThrow(HeldUpdateError);
  await vi.runAllTimersAsync();
  await load;
  expect(reload).not.toHaveBeenCalled();
  isHeld = false;
  expect(preloadFails('a')).toBe(false);
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledTimes(1);
});
