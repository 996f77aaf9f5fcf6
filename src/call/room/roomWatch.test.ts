/*
 * Drives the room watch with a packet counter and a fake clock, and checks whom it blames for a
 * standstill and how it mends the line. `talk` lets packets flow for six seconds, so the count is
 * above zero and the allowance for a new connection no longer applies.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PeerConnection } from './peerConnection';
import { createRoomWatch } from './roomWatch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A call in which packets arrive until the test stops them. */
async function talk() {
  const line = { isFlowing: true, isServerThere: true };
  const news: string[] = [];
  let packets = 0;
  const connection = {
    countPackets: async () => {
      if (line.isFlowing) packets += 25;
      return { audio: packets };
    },
    isDown: () => false,
  } as unknown as PeerConnection;
  const watch = createRoomWatch({
    connection: () => connection,
    isPeerSending: () => true,
    isServerAnswering: () => line.isServerThere,
    onSelfDown: (isDown) => news.push(isDown ? 'self down' : 'self up'),
    onPeerLost: (isLost) => news.push(isLost ? 'peer lost' : 'peer back'),
    restart: () => news.push('restart'),
    renew: () => news.push('renew'),
  });
  watch.begin();
  await vi.advanceTimersByTimeAsync(6000);
  return { line, watch, after: (ms: number) => vi.advanceTimersByTimeAsync(ms), take: () => news.splice(0) };
}

test('while the server answers it is the other side that is away: restarts, then a new connection', async () => {
  const { line, watch, after, take } = await talk();
  expect(take()).toEqual([]);
  line.isFlowing = false;
  await after(2000);
  expect(take()).toEqual(['peer lost', 'restart']);
  // Counted from the start, the standstill is first seen at 6500 ms and the first restart comes at
  // 7500. The next needs more than 3000 ms, so they fall at 11000 and 14500. At 15000 the
  // standstill has lasted 8500 ms, more than 8000, and `renew` is called instead.
  await after(8000);
  expect(take()).toEqual(['restart', 'restart', 'renew']);
  line.isFlowing = true;
  await after(1000);
  expect(take()).toEqual(['peer back']);
  watch.stop();
  expect(vi.getTimerCount()).toBe(0);
});

test('without an answer of the server it is this side, which is mended as soon as the server is back', async () => {
  const { line, after, take } = await talk();
  line.isFlowing = line.isServerThere = false;
  await after(5000);
  expect(take()).toEqual(['self down']);
  line.isServerThere = true;
  // One look is enough to move the blame. The standstill has lasted 5000 ms by then, so a restart
  // is due and not yet a renewal.
  await after(500);
  expect(take()).toEqual(['self up', 'peer lost', 'restart']);
});
