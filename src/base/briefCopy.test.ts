import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createBriefCopy } from './briefCopy';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('serves everybody with one answer until it is old', async () => {
  const request = vi.fn(async () => ({ count: request.mock.calls.length }));
  const copy = createBriefCopy(1000, request);
  expect(copy.peek()).toBeNull();
  expect(await Promise.all([copy.fetch(), copy.fetch()])).toEqual([{ count: 1 }, { count: 1 }]);
  expect(copy.peek()).toEqual({ count: 1 });
  expect(await copy.fetch(true)).toEqual({ count: 2 });
  vi.advanceTimersByTime(1000);
  expect(copy.peek()).toBeNull();
  expect(await copy.fetch()).toEqual({ count: 3 });
});

it('does not keep an answer that was asked for before a change', async () => {
  const answers: ((value: string) => void)[] = [];
  const copy = createBriefCopy(1000, () => new Promise<string>((resolve) => answers.push(resolve)));
  const before = copy.fetch();
  copy.invalidate();
  const after = copy.fetch();
  answers[1]?.('new');
  answers[0]?.('old');
  expect(await Promise.all([before, after])).toEqual(['old', 'new']);
  expect(copy.peek()).toBe('new');
});

it('asks again after a failure', async () => {
  const request = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('offline')).mockResolvedValue('fine');
  const copy = createBriefCopy(1000, request);
  await expect(copy.fetch()).rejects.toThrow('offline');
  expect(await copy.fetch()).toBe('fine');
});
