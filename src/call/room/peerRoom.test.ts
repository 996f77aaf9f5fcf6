/*
 * Tests the peer room with a faked server link, sound and peer connection, under fake timers. The
 * fakes leave the room's callbacks in `server`: a test speaks as the server through `say`,
 * completes the connection through `connect`, and finds outgoing frames in `sent`. These callbacks
 * belong to the room joined last.
 */
import type { RoomClientFrame, RoomServerFrame } from '@platform/roomWire';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { createPeerConnection } from './peerConnection';
import type { createRoomLink } from './roomLink';

/**
 * Hoisted because Vitest moves `vi.mock` above the imports, and the factories use this object.
 */
const server = vi.hoisted(() => ({
  sent: [] as RoomClientFrame[],
  say: (_: RoomServerFrame) => {},
  connect: () => {},
}));
vi.mock('./roomSound', () => ({ createRoomSound: () => ({ stop() {} }) }));
vi.mock('./roomLink', () => ({
  createRoomLink({ onFrame }: Parameters<typeof createRoomLink>[0]) {
    server.say = onFrame;
    return {
      // The frame comes before `join` resolves, so the room knows its peer by then and skips the
      // warm-up, which would need a real `RTCPeerConnection`.
      join: async () => onFrame({ t: 'joined', peer: { id: 'ben', offers: true, state: { mic: true, cam: false } } }),
      send: (frame: RoomClientFrame) => server.sent.push(frame),
      close() {},
    };
  },
}));
vi.mock('./peerConnection', () => ({
  createPeerConnection({ onConnected }: Parameters<typeof createPeerConnection>[0]) {
    server.connect = onConnected;
    return { start: async () => {}, countPackets: async () => ({}), isDown: () => false, close() {} };
  },
}));

const { createPeerRoom } = await import('./peerRoom');

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function join() {
  server.sent = [];
  const room = createPeerRoom();
  const news: string[] = [];
  room.listen(({ type }) => news.push(type));
  await room.connect({ serverUrl: '/ws/room', token: 't', iceServers: [] });
  return { room, news };
}

test('the other side has arrived when it can be heard, not when it is in the room', async () => {
  const { room, news } = await join();
  expect(room.hasPeer()).toBe(false);
  server.connect();
  expect(news).toEqual(['peerArrived']);
  server.say({ t: 'unreachable', to: 'me' });
  // Runs past the search timer, which the arrival must have cleared.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(news).not.toContain('peerUnreachable');
  server.say({ t: 'gone', id: 'ben', hasHungUp: true });
  expect(news.at(-1)).toBe('peerGone');
  await room.leave();
  // The room watch is not faked, so this also proves that leaving stops its timers.
  expect(vi.getTimerCount()).toBe(0);
});

test('two who find no way to each other both give up', async () => {
  const first = await join();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(first.news.at(-1)).toBe('peerUnreachable');
  expect(server.sent).toContainEqual({ t: 'unreachable', to: 'ben' });

  const second = await join();
  // Reaches the second room only, before its own search timer has run out.
  server.say({ t: 'unreachable', to: 'me' });
  expect(second.news).toEqual(['peerUnreachable']);
  await Promise.all([first, second].map(({ room }) => room.leave()));
});
