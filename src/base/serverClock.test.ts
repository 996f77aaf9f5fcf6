import { afterEach, expect, test, vi } from 'vitest';
import { noteServerDate, serverNow } from './serverClock';

afterEach(() => {
  vi.useRealTimers();
});

test('a clock that is wrong is mended by the date of an answer, one that may be right is not', () => {
  const time = Date.UTC(2026, 5, 1, 12);
  vi.useFakeTimers({ now: time + 400 });
  const date = new Date(time).toUTCString();
  noteServerDate(date, time - 2000);
  expect(serverNow()).toBe(time + 400);

  // three hours slow
  vi.setSystemTime(time - 3 * 3_600_000);
  noteServerDate(date, Date.now() - 200);
  expect(serverNow()).toBeGreaterThanOrEqual(time);
  expect(serverNow()).toBeLessThan(time + 1500);
  noteServerDate(undefined, Date.now());
  noteServerDate('soon', Date.now());
  expect(serverNow()).toBeGreaterThanOrEqual(time);
});
