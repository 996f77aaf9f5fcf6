import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createConnection } from './connection';
import type { CoreEnvironment } from './environment';
import { createLane } from './lane';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A connection to a server that is away, and when it was tried. */
function connectionToNobody(isAwaited: () => boolean) {
  const attempts: number[] = [];
  const env = {
    now: Date.now,
    after(ms: number, run: () => void) {
      const timer = setTimeout(run, ms);
      return () => clearTimeout(timer);
    },
    openSocket() {
      attempts.push(Date.now());
      throw new Error('refused');
    },
    logError() {},
  } as unknown as CoreEnvironment;
  const connection = createConnection(env, createLane(), () => 'ws://nobody', {
    hello: () => expect.unreachable(),
    connecting() {},
    welcomed: async () => {},
    events: async () => {},
    refused: async () => {},
    failed() {},
    isAwaited,
  });
  connection.start();
  const pauses = () => attempts.slice(1).map((at, index) => (at - (attempts[index] ?? 0)) / 1000);
  return { connection, attempts, pauses };
}

test('a server that is away is asked less and less often, unless something written waits for it', async () => {
  let isAwaited = false;
  const { connection, attempts, pauses } = connectionToNobody(() => isAwaited);
  await vi.advanceTimersByTimeAsync(200_000);
  expect(Math.max(...pauses())).toBeGreaterThan(20);

  isAwaited = true;
  const before = attempts.length;
  connection.check();
  expect(attempts).toHaveLength(before + 1);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(Math.max(...pauses().slice(before))).toBeLessThan(5);
  connection.stop();
});
