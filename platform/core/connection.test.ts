/*
 * Runs the connection on a fake clock against a server made of callbacks, and judges it mainly by
 * when sockets were asked for. The helper starts a connection and notes the time of every attempt;
 * its caller decides whether opening throws or a scripted socket answers. The tests then move the
 * clock, which also lets the lane's promises run, and stop the connection at the end.
 */
import type { HelloFrame, ImRequests } from '@platform/wire';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLane } from '@/base/lane';
import { createConnection } from './connection';
import type { CoreEnvironment, Socket, SocketHandlers } from './environment';

interface TestOptions {
  isAwaited?: () => boolean;
  openSocket?: (handlers: SocketHandlers) => Socket;
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A connection, and when it was tried. Without a socket the server is away. */
function testConnection({ isAwaited = () => false, openSocket }: TestOptions) {
  const attempts: number[] = [];
  const env = {
    now: Date.now,
    after(ms: number, run: () => void) {
      const timer = setTimeout(run, ms);
      return () => clearTimeout(timer);
    },
    openSocket(_: string, handlers: SocketHandlers) {
      attempts.push(Date.now());
      if (openSocket) return openSocket(handlers);
      throw new Error('refused');
    },
    logError() {},
  } as unknown as CoreEnvironment;
  const connection = createConnection(env, createLane(), () => 'ws://nobody', {
    hello: () => ({}) as HelloFrame,
    connecting() {},
    welcomed: async () => {},
    events: async () => {},
    refused: async () => {},
    failed() {},
    isAwaited,
  });
  connection.start();
  // Seconds between neighbours: attempts at 0, 1000 and 3000 ms give [1, 2].
  const pauses = () => attempts.slice(1).map((at, index) => (at - (attempts[index] ?? 0)) / 1000);
  return { connection, attempts, pauses };
}

test('a server that is away is asked less and less often, unless something written waits for it', async () => {
  let isAwaited = false;
  const { connection, attempts, pauses } = testConnection({ isAwaited: () => isAwaited });
  await vi.advanceTimersByTimeAsync(200_000);
  // Only the 30 s step gets here: with jitter it lasts at least 24 s, the 15 s step at most 18.
  expect(Math.max(...pauses())).toBeGreaterThan(20);

  isAwaited = true;
  const before = attempts.length;
  connection.check();
  expect(attempts).toHaveLength(before + 1);
  await vi.advanceTimersByTimeAsync(25_000);
  // Starts at the gap after check()'s own attempt; 4 s with jitter stays within 4.8.
  expect(Math.max(...pauses().slice(before))).toBeLessThan(5);
  connection.stop();
});

/** Answers the hello, and nothing that follows. */
const openSocket = ({ onOpen, onText }: SocketHandlers): Socket => {
  // Not at once: the connection stores the socket only after this returns, and its hello would go
  // nowhere.
  setTimeout(onOpen);
  setTimeout(() => onText(JSON.stringify({ t: 'welcome' })), 10);
  return { send() {}, close() {} };
};

test('whoever gives up a connection that has just ended leaves the next one alone', async () => {
  const { connection, attempts } = testConnection({ openSocket });
  await vi.advanceTimersByTimeAsync(100);
  connection.drop();
  // Single milliseconds stop the clock before the second welcome, due 10 ms after the attempt.
  while (attempts.length < 2) await vi.advanceTimersByTimeAsync(1);
  connection.drop();
  await vi.advanceTimersByTimeAsync(20);
  expect([connection.isOnline(), attempts.length]).toEqual([true, 2]);
  connection.stop();
});

test('what is sent on a connection that leads nowhere any more goes on over a new one', async () => {
  const { connection, attempts } = testConnection({ openSocket });
  await vi.advanceTimersByTimeAsync(100);
  const options = { withinMs: null, isProbing: true };
  const sending = connection.request('sendMessage', {} as ImRequests['sendMessage']['p'], options);
  // Attached before the clock moves, or the rejection would count as unhandled.
  const broken = expect(sending).rejects.toMatchObject({ errCode: 90004 });
  // The probe gives up after 10 s, and the first retry follows without a pause.
  await vi.advanceTimersByTimeAsync(12_000);
  await broken;
  expect(attempts).toHaveLength(2);
  connection.stop();
});
