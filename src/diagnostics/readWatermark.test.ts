import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { forgetReadWatermark, readWatermark } from './readWatermark';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('one read serves all callers until it is forgotten', async () => {
  const fetchSeq = vi.fn(async () => 7.9);
  const both = await Promise.all([readWatermark('a', fetchSeq), readWatermark('a', fetchSeq)]);
  expect([...both, await readWatermark('a', fetchSeq)]).toEqual([7, 7, 7]);
  expect(fetchSeq).toHaveBeenCalledTimes(1);
  forgetReadWatermark('a');
  await readWatermark('a', fetchSeq);
  expect(fetchSeq).toHaveBeenCalledTimes(2);
});

test.each([
  ['too slow', () => new Promise(() => {})],
  ['failing', () => Promise.reject(new Error('no'))],
  ['nonsense', async () => -1],
])('%s: the caller gets nothing in time, and the next one asks again', async (name, fetchSeq) => {
  const read = readWatermark(name, fetchSeq);
  await vi.advanceTimersByTimeAsync(1500);
  await expect(read).resolves.toBeNull();
  await expect(readWatermark(name, async () => 3)).resolves.toBe(3);
});
