import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBriefStore } from './indexedDb';

let answersAfterMs: number;

beforeEach(() => {
  vi.useFakeTimers();
  const later = (ms: number, result: unknown) => {
    const request = { result, onsuccess: () => {} };
    setTimeout(() => request.onsuccess(), ms);
    return request;
  };
  const objectStore = () => ({ getKey: () => later(answersAfterMs, undefined), getAll: () => later(0, ['a photo']) });
  const transaction = () => {
    const begun = { objectStore, oncomplete: () => {} };
    setTimeout(() => begun.oncomplete(), 0);
    return begun;
  };
  vi.stubGlobal('indexedDB', { open: () => later(0, { transaction, close() {} }) });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('nobody waits for a database that does not answer, until it does so late', async () => {
  answersAfterMs = 30_000;
  const use = createBriefStore('files');
  const outcomes: string[] = [];
  const read = () =>
    use('readonly', (files) => files.getAll()).then(
      ([found]) => outcomes.push(String(found)),
      () => outcomes.push('no answer'),
    );
  void read();
  await vi.advanceTimersByTimeAsync(4100);
  void read();
  await vi.advanceTimersByTimeAsync(100);
  expect(outcomes).toEqual(['no answer', 'no answer']);
  await vi.advanceTimersByTimeAsync(30_000);
  void read();
  await vi.advanceTimersByTimeAsync(100);
  expect(outcomes.at(-1)).toBe('a photo');
});
