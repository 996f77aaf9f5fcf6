/*
 * Runs the room port over a hand-made room and checks which call events come out. `join`
 * subscribes first; a test then tells signals directly or changes the flags that the next health
 * poll reads, and moves the fake clock with `after`. `take` empties the record, so an expectation
 * sees only what was sent since the one before.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createListeners } from '@/base/emitter';
import type { CallPhase } from '@/call/callState';
import { type MediaRoom, NO_VIDEOS, type RoomSignal } from './mediaRoom';
import { createRoomPort } from './roomPort';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A call in a room that only says what the test lets it say; `packets` grow by themselves while `isPeerHeard`. */
function join(phase: CallPhase = 'active') {
  const { listen, tell } = createListeners<[RoomSignal]>();
  const heard = { isPeerHeard: true, isTransportDown: false, isPeerMute: false, packets: 0 };
  const room: MediaRoom = {
    listen,
    connect: async () => {},
    setMicrophone: async () => {},
    setCamera: async () => {},
    flipCamera: async () => {},
    leave: async () => {},
    isConnected: () => true,
    hasPeer: () => true,
    videos: () => NO_VIDEOS,
    health: async () => {
      // The total grows with each poll, not with time; once the peer is not heard it stays the
      // same, which is how a stall looks.
      if (heard.isPeerHeard) heard.packets += 50;
      return { isTransportDown: heard.isTransportDown, isPeerMute: heard.isPeerMute, soundPackets: heard.packets };
    },
  };
  const events: string[] = [];
  const leave = createRoomPort(room).subscribe(
    ({ type }) => type !== 'remoteCamChanged' && events.push(type),
    () => phase,
  );
  // The async clock lets promises settle between timers. `poll` awaits `health`, so a clock that
  // only fired timers would find `isPolling` still set.
  return { tell, heard, leave, after: (ms: number) => vi.advanceTimersByTimeAsync(ms), take: () => events.splice(0) };
}

test('the first meeting makes the call active, a later one only mends it', () => {
  const { tell, take } = join('ringingOut');
  tell({ type: 'peerArrived' });
  // `hasPeer` is true, so this greets the peer a second time. `wasPeerSeen` is set by then, which
  // gives `peerRejoined` although the phase is still `ringingOut`.
  tell({ type: 'reconnected' });
  expect(take()).toEqual(['peerJoined', 'peerRejoined']);
});

test('what lasts a moment never shows, what shows stays for two seconds', async () => {
  const { heard, after, take } = join();
  heard.isTransportDown = true;
  await after(1100);
  heard.isTransportDown = false;
  await after(3000);
  expect(take()).toEqual([]);

  heard.isTransportDown = true;
  await after(3000);
  expect(take()).toEqual(['roomReconnecting']);
  heard.isTransportDown = false;
  await after(400);
  expect(take()).toEqual([]);
  await after(2000);
  expect(take()).toEqual(['roomReconnected']);
});

test('a silent peer is away, unless this side is', async () => {
  const { tell, heard, after, take } = join();
  heard.isPeerHeard = false;
  await after(6000);
  expect(take()).toEqual([]);
  await after(3000);
  expect(take()).toEqual(['peerLeft']);
  heard.isPeerHeard = true;
  await after(3000);
  expect(take()).toEqual(['peerRejoined']);

  // This side is down before the sound stops, so ten seconds of silence bring no `peerLeft`.
  tell({ type: 'reconnecting' });
  heard.isPeerHeard = false;
  await after(10_000);
  expect(take()).toEqual(['roomReconnecting']);
});

test('whoever leaves the room is missed at once; after the call nothing is told any more', async () => {
  const { tell, leave, after, take } = join();
  tell({ type: 'peerGone' });
  expect(take()).toEqual(['peerLeft']);
  tell({ type: 'peerArrived' });
  await after(2000);
  expect(take()).toEqual(['peerRejoined']);
  leave();
  tell({ type: 'disconnected' });
  expect(take()).toEqual([]);
  expect(vi.getTimerCount()).toBe(0);
});

test('somebody without a working microphone is told of once, when it has had the time to open', async () => {
  const { heard, after, take } = join();
  heard.isPeerMute = true;
  // Three seconds are too short for the five mute polls in a row that are asked for; the next
  // twenty go far past the fifth.
  await after(3000);
  expect(take()).toEqual([]);
  await after(20_000);
  expect(take()).toEqual(['peerMute']);
});
