/*
 * Runs the server room against a faked media client and a faked link. `fake` collects the event
 * handlers and the sent frames, and holds the peers and the server's state, so a test can raise an
 * event by calling its handler. It is one object for the whole file and keeps what one test
 * changed for the next.
 */
import type { RoomClientFrame } from '@platform/roomWire';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { createRoomLink } from './roomLink';

/** Stands in for the media server's client and for our own server beside it. */
const fake = vi.hoisted(() => ({
  handlers: new Map<string, (...args: unknown[]) => void>(),
  peers: new Map<string, object>(),
  localParticipant: {
    trackPublications: new Map<string, object>(),
    setMicrophoneEnabled: async (_: boolean) => {},
    getTrackPublication: (_: string): object | undefined => undefined,
  },
  frames: [] as RoomClientFrame[],
  isServerThere: true,
}));

vi.mock('livekit-client', () => {
  class Room {
    remoteParticipants = fake.peers;
    localParticipant = fake.localParticipant;
    state = 'connected';
    /**
     * Without a `pcManager` neither transport has a state, so the transport never counts as down
     * and only the packets decide.
     */
    engine = {};
    on(event: string, run: (...args: unknown[]) => void) {
      fake.handlers.set(event, run);
      return this;
    }
    async connect() {}
    async disconnect() {}
  }
  // Each property answers with its own name: `RoomEvent.ParticipantConnected` is the string
  // `ParticipantConnected`, under which the handler is found in `fake.handlers`.
  const names = new Proxy({}, { get: (_, name) => name });
  return {
    Room,
    RoomEvent: names,
    ConnectionState: { Connected: 'connected' },
    ConnectionQuality: names,
    Track: { Source: names, Kind: names },
    VideoPresets: { h720: { resolution: { width: 1280, height: 720 } } },
  };
});
vi.mock('./roomLink', () => ({
  createRoomLink: ({ onFrame }: Parameters<typeof createRoomLink>[0]) => ({
    join: async () => onFrame({ t: 'joined' }),
    send: (frame: RoomClientFrame) => fake.frames.push(frame),
    probe: () => fake.isServerThere,
    close() {},
  }),
}));

const { createServerRoom } = await import('./serverRoom');

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const credentials = {
  serverUrl: 'wss://media',
  token: 't',
  iceServers: [],
  attendance: { serverUrl: '/r', token: 'a' },
};

test('our own server hears that the two have met, and tells who is offline long before the media server does', async () => {
  let packetsReceived = 0;
  let isFlowing = true;
  const report = async () => {
    if (isFlowing) packetsReceived += 20;
    return new Map([['in', { type: 'inbound-rtp', kind: 'audio', packetsReceived }]]);
  };
  const room = createServerRoom();
  const news: string[] = [];
  room.listen(({ type }) => news.push(type));
  await room.connect(credentials);
  // The link has already said `joined`, but nobody else is in the room, so there is no one to
  // report as met.
  expect(fake.frames).toEqual([]);
  fake.peers.set('ben', { audioTrackPublications: new Map([['mic', { track: { getRTCStatsReport: report } }]]) });
  fake.handlers.get('ParticipantConnected')?.();
  expect(fake.frames).toEqual([{ t: 'connected' }]);
  await vi.advanceTimersByTimeAsync(6000);
  expect(news).toEqual(['peerArrived']);

  isFlowing = false;
  await vi.advanceTimersByTimeAsync(2000);
  // The sound has stopped while the server still answers, so the watch blames the peer. The server
  // room gives it no `onPeerLost`, and nothing is told.
  expect(news).toEqual(['peerArrived']);
  fake.isServerThere = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(news).toEqual(['peerArrived', 'reconnecting']);
  await room.leave();
  // A watch that went on looking would leave its interval here.
  expect(vi.getTimerCount()).toBe(0);
});

test('a microphone that opens while the call ends is closed, and the other camera is as sharp as the first', async () => {
  const room = createServerRoom();
  const restartTrack = vi.fn();
  fake.localParticipant.getTrackPublication = () => ({ videoTrack: { restartTrack } });
  await room.flipCamera();
  // A new room starts with the `user` camera, so the first flip asks for `environment`.
  expect(restartTrack).toHaveBeenCalledWith({ facingMode: 'environment', resolution: { width: 1280, height: 720 } });

  const stop = vi.fn();
  // The track appears only after `leave` has stopped the open devices, so nothing but the second
  // look at `hasLeft` in `switchDevice` can stop it.
  fake.localParticipant.setMicrophoneEnabled = async () => {
    await room.leave();
    fake.localParticipant.trackPublications.set('mic', { track: { stop } });
  };
  await room.setMicrophone(true);
  expect(stop).toHaveBeenCalled();
});
