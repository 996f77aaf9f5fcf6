/*
 * Checks the timing of the typing reporter and of the draft saver on a fake clock, with plain
 * callbacks in place of the IM core.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createDraftSaver } from './draftSaver';
import { createTypingReporter } from './typing';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

beforeEach(() => {
  vi.useFakeTimers({ now: 1e12 });
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers();
});

test('typing is told once a second, and its end a second after the last key', () => {
  const told: string[] = [];
  const start = Date.now();
  const { report } = createTypingReporter((id, isTyping) =>
    told.push(`${id} ${isTyping ? 'starts' : 'stops'} ${Date.now() - start}`),
  );
  // Keys fall at 0, 300, 600, 900 and 1200 ms. Only the one at 1200 is more than a second after
  // the first notice, and the stop follows 1000 ms after it.
  for (let key = 0; key < 5; key += 1) {
    report('a', true);
    vi.advanceTimersByTime(300);
  }
  vi.advanceTimersByTime(5000);
  expect(told).toEqual(['a starts 0', 'a starts 1200', 'a stops 2200']);

  told.length = 0;
  report('a', true);
  // Has no effect, because "a" is the one announced; the next line ends "a" before it starts "b".
  report('b', false);
  report('b', true);
  report('b', false);
  vi.advanceTimersByTime(5000);
  expect(told.map((line) => line.replace(/ \d+$/, ''))).toEqual(['a starts', 'a stops', 'b starts', 'b stops']);
});

test('a draft is stored when the person pauses, or at once when it has to be', async () => {
  const commit = vi.fn(async (_id: string, _text: string) => {
    throw new Error('offline');
  });
  const saver = createDraftSaver(commit);
  saver.save('c', 'a', '');
  vi.advanceTimersByTime(1400);
  saver.save('c', 'ab', 'a');
  vi.advanceTimersByTime(1400);
  expect([commit.mock.calls.length, saver.pendingText('c')]).toEqual([0, 'ab']);
  // Now 1500 ms have passed since the second save. The one commit carries the newest text with the
  // base of the first save.
  await vi.advanceTimersByTimeAsync(100);
  expect(commit.mock.calls).toEqual([['c', 'ab', '']]);

  saver.save('c', 'abc', 'ab');
  saver.save('d', '', 'x');
  await saver.flushAll();
  await vi.advanceTimersByTimeAsync(5000);
  expect(commit.mock.calls.slice(1)).toEqual([
    ['c', 'abc', 'ab'],
    ['d', '', 'x'],
  ]);
});
