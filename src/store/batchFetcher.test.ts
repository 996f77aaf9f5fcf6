import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BatchFetcher, type BatchFetcherOptions } from './batchFetcher';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function setUp(options: Partial<BatchFetcherOptions> = {}) {
  let tell = (_online: boolean) => {};
  const fetch = vi.fn<(ids: string[]) => Promise<void>>(async () => {});
  const fetcher = new BatchFetcher({
    name: 'Test',
    batchWindowMs: 300,
    fetch,
    log: () => {},
    onlineSource: {
      isOnline: () => true,
      subscribe: (listener) => {
        tell = listener;
        return () => {};
      },
    },
    ...options,
  });
  return { fetcher, fetch, setOnline: (online: boolean) => tell(online) };
}

test('IDs of one window share a request; one that comes during it waits for the next', async () => {
  const { fetcher, fetch } = setUp();
  let finish = () => {};
  fetch.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  for (const id of ['a', 'b', 'a', '']) fetcher.schedule(id);
  await vi.advanceTimersByTimeAsync(300);
  fetcher.schedule('c');
  await vi.advanceTimersByTimeAsync(1000);
  expect(fetch.mock.calls).toEqual([[['a', 'b']]]);
  finish();
  await vi.advanceTimersByTimeAsync(300);
  expect(fetch.mock.lastCall).toEqual([['c']]);
});

test('failures are repeated ever more slowly until the IDs are handed back', async () => {
  const onGiveUp = vi.fn();
  const { fetcher, fetch } = setUp({ maxAttempts: 4, onGiveUp });
  fetch.mockRejectedValue(new Error('down'));
  fetcher.schedule('a');
  const calls: number[] = [];
  for (const wait of [300, 1000, 2000, 4000, 60_000]) {
    await vi.advanceTimersByTimeAsync(wait);
    calls.push(fetch.mock.calls.length);
  }
  expect(calls).toEqual([1, 2, 3, 4, 4]);
  expect(onGiveUp).toHaveBeenCalledExactlyOnceWith(['a']);
});

test('a server that asks for a pause gets it', async () => {
  const { fetcher, fetch } = setUp({ throttleFloorMs: () => 30_000 });
  fetch.mockRejectedValueOnce({ errCode: 20214 });
  fetcher.schedule('a');
  await vi.advanceTimersByTimeAsync(300);
  fetcher.expedite();
  await vi.advanceTimersByTimeAsync(29_999);
  expect(fetch).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('nothing is asked for offline and nothing is lost by it', async () => {
  const { fetcher, fetch, setOnline } = setUp();
  fetch.mockRejectedValueOnce(new Error('down'));
  fetcher.schedule('a');
  await vi.advanceTimersByTimeAsync(300);
  setOnline(false);
  fetcher.schedule('b');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(fetch).toHaveBeenCalledTimes(1);
  setOnline(true);
  await vi.advanceTimersByTimeAsync(300);
  expect(fetch.mock.lastCall).toEqual([['a', 'b']]);
});
