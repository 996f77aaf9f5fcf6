// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';

const KEY = 'vrelmoot:diag:ring';
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? '[]') as { msg: string }[];

beforeEach(() => {
  vi.resetModules();
  vi.restoreAllMocks();
  localStorage.clear();
});

test('keeps the last 200 lines over reloads, earlier pages first, each cut and masked', async () => {
  const earlier = Array.from({ length: 199 }, (_, n) => ({ ts: n, wakeOffsetMs: -1, level: 'info', msg: `old ${n}` }));
  localStorage.setItem(KEY, JSON.stringify(earlier));
  const { diagLog } = await import('./diagLog');
  diagLog('x'.repeat(301));
  diagLog('token=abc', 'warn');
  expect(stored()).toHaveLength(200);
  expect(stored()[0]?.msg).toBe('old 1');
  expect(stored().slice(-2)).toMatchObject([{ msg: `${'x'.repeat(300)}…` }, { msg: 'token=***', level: 'warn' }]);
});

test('a full storage keeps the newest half, a forbidden one never throws', async () => {
  const { diagLog, diagEntries } = await import('./diagLog');
  for (let n = 0; n < 150; n += 1) diagLog(`line ${n}`);
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  diagLog('last');
  expect(stored()).toHaveLength(100);
  expect(stored().at(-1)?.msg).toBe('last');
  setItem.mockImplementation(() => {
    throw new Error('forbidden');
  });
  diagLog('unstored');
  expect(diagEntries().at(-1)?.msg).toBe('unstored');
});

test('describes any error in one line', async () => {
  const { describeError } = await import('./diagLog');
  const circular: Record<string, unknown> = { errCode: 7, errMsg: 'bad' };
  circular.self = circular;
  expect(describeError(new TypeError('no'))).toBe('TypeError: no');
  expect(describeError(null)).toBe('null');
  expect(describeError(circular)).toBe('errCode=7 errMsg=bad {"errCode":7,"errMsg":"bad","self":"[circular]"}');
  expect(describeError({ n: 1n })).toBe('[unserializable [object Object]]');
});

test('console errors in a burst give one line that counts the others', async () => {
  vi.useFakeTimers({ now: 1_000_000 });
  for (const method of ['log', 'info', 'warn', 'error', 'debug'] as const) vi.spyOn(console, method).mockReturnValue();
  const { startDiagSession } = await import('./consoleCapture');
  startDiagSession();
  console.error('first', { errCode: 14, errMsg: 'a\n b' });
  console.error('second');
  console.error('third');
  vi.advanceTimersByTime(501);
  console.error('fourth');
  vi.useRealTimers();
  expect(
    stored()
      .slice(1)
      .map(({ msg }) => msg),
  ).toEqual(['console.error: first [Object errCode=14 errMsg=a b]', 'console.error: fourth (+2 条被节流)']);
});
