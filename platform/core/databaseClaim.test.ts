import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { claimDatabase, claimLeftDatabases, deleteFilesOfOthers } from './databaseClaim';

/** How long the files of this browser take to answer. */
let files: Record<string, number>;
const held = new Set<string>();

function later(ms: number, result: unknown) {
  const request = { result, onsuccess: () => {} };
  if (ms < Number.POSITIVE_INFINITY) setTimeout(() => request.onsuccess(), ms);
  return request;
}

/** A database that opens at once, as a locked one does. */
function openFile(name: string) {
  files[name] ??= name in files ? 0 : newFileMs;
  const objectStore = () => ({ getKey: () => later(files[name] ?? 0, undefined) });
  return later(0, { transaction: () => ({ objectStore }), close() {} });
}
let newFileMs = 0;

/** Web locks of a single browser. */
async function request(name: string, options: LockOptions, run: (lock: object | null) => unknown) {
  if (held.has(name) && options.ifAvailable) return run(null);
  if (held.has(name)) throw await new Promise((resolve) => options.signal?.addEventListener('abort', resolve));
  held.add(name);
  await run({});
  held.delete(name);
}

beforeEach(() => {
  vi.useFakeTimers();
  files = { 'alice.sqlite': 0 };
  newFileMs = 0;
  held.clear();
  const databases = async () => Object.keys(files).map((name) => ({ name }));
  const deleteDatabase = (name: string) => {
    delete files[name];
    return later(0, undefined);
  };
  vi.stubGlobal('indexedDB', { open: openFile, databases, deleteDatabase });
  vi.stubGlobal('navigator', { locks: { request } });
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const ending = new AbortController();
    setTimeout(() => ending.abort(), ms);
    return ending.signal;
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function claimWithin(ms: number) {
  let prefix: string | undefined;
  const claiming = claimDatabase('alice').then((claim) => {
    prefix = claim.prefix;
    return claim;
  });
  await vi.advanceTimersByTimeAsync(ms);
  return { prefix, claiming };
}

const NEVER = Number.POSITIVE_INFINITY;

test.each([
  ['a healthy file is taken at once', { '': 0 }, 100, ''],
  ['a new one stands in for a file that does not answer', { '': NEVER }, 4100, 't1-'],
  ['the next reload turns to it sooner', { '': NEVER, 't1-': 0 }, 1100, 't1-'],
  ['both are silent', { '': NEVER, 't1-': NEVER }, 5100, 't2-'],
  ['a busy phone answers late, with every file', { '': 4500, 't1-': 4500 }, 4600, ''],
])('%s', async (_, answering, withinMs, prefix) => {
  files = Object.fromEntries(Object.entries(answering).map(([start, ms]) => [`${start}alice.sqlite`, ms]));
  expect(await claimWithin(withinMs)).toMatchObject({ prefix });
});

test('no second new file is made when the first one does not answer either', async () => {
  files = { 'alice.sqlite': 30_000 };
  newFileMs = NEVER;
  expect(await claimWithin(31_000)).toMatchObject({ prefix: '' });
  expect(Object.keys(files)).toEqual(['alice.sqlite', 't1-alice.sqlite']);
});

test('nobody else waits for a silent file, until it answers after all', async () => {
  files = { 'alice.sqlite': 20_000 };
  expect(await claimWithin(4100)).toMatchObject({ prefix: 't1-' });
  expect(await claimWithin(2100)).toMatchObject({ prefix: 't2-' });
  await vi.advanceTimersByTimeAsync(20_000);
  files['alice.sqlite'] = 0;
  expect(await claimWithin(100)).toMatchObject({ prefix: '' });
});

test('what closed tabs have left is taken over, without those that are silent', async () => {
  files = { 'alice.sqlite': 0, 't1-alice.sqlite': NEVER, 't2-alice.sqlite': 0, 't2-ben.sqlite': 0 };
  const claiming = claimLeftDatabases('alice');
  await vi.advanceTimersByTimeAsync(4100);
  expect(await claiming).toMatchObject([{ prefix: 't2-' }]);
});

test('what could not be deleted of somebody who was signed in before goes with the next start', async () => {
  files = { 'alice.sqlite': 0, 't1-alice.sqlite': 0, 'ben.sqlite': 0, 't1-ben.sqlite': 0, 'other things': 0 };
  const deleting = deleteFilesOfOthers('alice');
  await vi.advanceTimersByTimeAsync(0);
  await deleting;
  expect(Object.keys(files)).toEqual(['alice.sqlite', 't1-alice.sqlite', 'other things']);
});

test('a browser that blocks all storage is not taken for one with many tabs', async () => {
  const denied = () => Promise.reject(new DOMException('The request was denied.', 'SecurityError'));
  vi.stubGlobal('navigator', { locks: { request: denied } });
  expect(await claimDatabase('alice')).toMatchObject({ prefix: '', isBlocked: true });
});
