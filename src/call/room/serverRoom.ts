/*
 * Carries a call over a LiveKit room and reports what happens there as room signals. `connect`
 * starts the attendance link without waiting for it, joins the media room and greets a peer who is
 * present; `greet` sets up the `line` whose packets the watch counts. Signals come both from the
 * client's events and from the watch, which notices an outage of this side sooner. `leave` sets
 * `hasLeft` for good, and work that was waiting meanwhile checks it, so a room serves one call.
 */
import {
  ConnectionQuality,
  ConnectionState,
  type Participant,
  type RemoteParticipant,
  type RemoteTrack,
  Room,
  RoomEvent,
  Track,
  VideoPresets,
} from 'livekit-client';
import { createListeners } from '@/base/emitter';
import { randomUuid } from '@/base/ids';
import type { RoomCredentials } from '@/call/callApi';
import { diagLog } from '@/diagnostics/diagLog';
import { createVideos, type MediaRoom, type RoomSignal, type RoomVideo } from './mediaRoom';
import { createRoomLink, type RoomLink } from './roomLink';
import { createRoomWatch, type WatchedLine } from './roomWatch';

const CONNECT_MS = 10_000;

/**
 * `dynacast` stops sending the layers that nobody takes, and `backupCodec` serves receivers that
 * cannot decode VP9. The bitrate is in bits per second, so the picture may take up to 5 Mbit/s at
 * 15 frames.
 */
const createRoom = () =>
  new Room({
    adaptiveStream: true,
    dynacast: true,
    videoCaptureDefaults: { resolution: VideoPresets.h720.resolution, facingMode: 'user' },
    publishDefaults: {
      simulcast: true,
      videoCodec: 'vp9',
      backupCodec: { codec: 'vp8' },
      videoEncoding: { maxBitrate: 5_000_000, maxFramerate: 15 },
    },
  });

/** Adaptive streams pause a picture that is not attached this way. */
const videoOf = createVideos<Track>((track, element) => {
  track.attach(element);
  return () => void track.detach(element);
});

const cameraOf = (participant: Participant | undefined): RoomVideo | null => {
  const camera = participant?.getTrackPublication(Track.Source.Camera);
  // A camera that is muted, or published but without a track yet, counts as no picture.
  return camera?.track && !camera.isMuted ? videoOf(camera.track) : null;
};

/**
 * Muted sound is left out, so a peer who mutes the microphone is not taken for a standstill.
 * Without a peer the list is empty.
 */
const soundsOf = (peer: RemoteParticipant | undefined) =>
  Array.from(peer?.audioTrackPublications.values() ?? []).filter(({ isMuted }) => !isMuted);

async function countSoundPackets(peer: RemoteParticipant): Promise<number | undefined> {
  // Stays undefined until a report holds incoming audio, which differs from a count of 0. Two
  // tracks with 120 and 30 packets give 150.
  let packets: number | undefined;
  for (const { track } of soundsOf(peer)) {
    const report = await track?.getRTCStatsReport();
    for (const entry of report?.values() ?? []) {
      if (entry.type === 'inbound-rtp' && entry.kind === 'audio') packets = (packets ?? 0) + entry.packetsReceived;
    }
  }
  return packets;
}

/**
 * One failing direction is enough. Before there is a `pcManager` both states are undefined, which
 * does not count as down.
 */
function isTransportDown({ engine: { pcManager } }: Room): boolean {
  const states = [pcManager?.publisher, pcManager?.subscriber].map((transport) => transport?.getICEConnectionState());
  return states.some((state) => state === 'disconnected' || state === 'failed');
}

/** A room on a media server. */
export function createServerRoom(): MediaRoom {
  const room = createRoom();
  const { listen, tell } = createListeners<[RoomSignal]>();
  // Holds the audio elements that were put into the page, so that they can be taken out again and
  // no track gets two.
  const players = new Map<RemoteTrack, HTMLMediaElement>();
  const id = randomUuid();
  let facing: 'user' | 'environment' = 'user';
  /** the server of our own rooms sees by it who is in the call, and whether this side is connected to anything */
  let attendance: RoomLink | undefined;
  let line: WatchedLine | undefined;
  let wasConnected = false;
  let hasLeft = false;

  // The first remote participant counts as the peer; undefined while this side is alone.
  const peer = () => room.remoteParticipants.values().next().value;
  /** The client of the media server takes some 45 s to notice that this side is offline. */
  const watch = createRoomWatch({
    connection: () => line,
    isPeerSending: () => soundsOf(peer()).length > 0,
    // Without an attendance link only the browser's own view is left, which knows nothing of
    // `since`.
    isServerAnswering: (since) => (attendance ? attendance.probe(since) : navigator.onLine),
    // A standstill on the peer's side gives no signal here; `health` hands out the packet count by
    // which it can be judged.
    onSelfDown: (isDown) => tell({ type: isDown ? 'reconnecting' : 'reconnected' }),
  });
  const greet = () => {
    const present = peer();
    if (!present) return;
    // A new object for each greeting: the watch compares it after counting and drops a look that
    // began on an earlier line.
    line = {
      countPackets: async () => ({ audio: await countSoundPackets(present) }),
      isDown: () => isTransportDown(room),
    };
    watch.begin();
    attendance?.send({ t: 'connected' });
    tell({ type: 'peerArrived' });
  };
  const attend = ({ serverUrl, token }: NonNullable<RoomCredentials['attendance']>) => {
    attendance = createRoomLink({
      serverUrl,
      token,
      introduce: () => ({ id, state: { mic: false, cam: false } }),
      // The peer may have been greeted before the link was joined, so the meeting is reported
      // again from here.
      onFrame: ({ t }) => t === 'joined' && line && attendance?.send({ t: 'connected' }),
      // the media server says when the call is lost
      isTalking: () => true,
      onLost() {},
    });
    // The call does not depend on the link, so a failure is only logged.
    attendance.join().catch((error) => diagLog(`call: nobody sees the attendance: ${error}`, 'warn'));
  };

  const tellVideos = () => tell({ type: 'videosChanged' });
  const silence = (track: RemoteTrack) => {
    track.detach();
    players.get(track)?.remove();
    players.delete(track);
  };

  room
    .on(RoomEvent.ParticipantConnected, greet)
    .on(RoomEvent.ParticipantDisconnected, () => {
      // Cleared first, so the watch has nothing to look at and does not take the absence for a
      // standstill.
      line = undefined;
      tellVideos();
      tell({ type: 'peerGone' });
    })
    .on(RoomEvent.Reconnecting, () => tell({ type: 'reconnecting' }))
    .on(RoomEvent.Reconnected, () => {
      tell({ type: 'reconnected' });
      tellVideos();
    })
    .on(RoomEvent.ConnectionQualityChanged, (quality, participant) => {
      const of = participant === room.localParticipant ? 'self' : 'peer';
      tell({ type: 'quality', of, isLost: quality === ConnectionQuality.Lost });
    })
    .on(RoomEvent.TrackSubscribed, (track) => {
      // Only sound gets an element here; pictures are attached through `videoOf` where they are
      // shown.
      if (track.kind === Track.Kind.Audio && !players.has(track)) {
        const player = track.attach();
        player.hidden = true;
        document.body.append(player);
        players.set(track, player);
      }
      tellVideos();
    })
    .on(RoomEvent.TrackUnsubscribed, (track) => {
      silence(track);
      tellVideos();
    })
    .on(RoomEvent.TrackMuted, tellVideos)
    .on(RoomEvent.TrackUnmuted, tellVideos)
    .on(RoomEvent.LocalTrackPublished, tellVideos)
    .on(RoomEvent.LocalTrackUnpublished, tellVideos)
    .on(RoomEvent.MediaDevicesError, (error, kind) =>
      tell({ type: 'deviceFailed', device: kind === 'videoinput' ? 'camera' : 'microphone', error }),
    )
    .on(RoomEvent.AudioPlaybackStatusChanged, () => {
      // a browser waits for a touch before it plays
      if (!room.canPlaybackAudio) document.addEventListener('pointerup', () => void room.startAudio(), { once: true });
    })
    .on(RoomEvent.Disconnected, () => {
      // a connection that never stood is told by `connect`
      if (wasConnected && !hasLeft) tell({ type: 'disconnected' });
    });

  const stopDevices = () => {
    for (const { track } of room.localParticipant.trackPublications.values()) track?.stop();
  };
  /** Nothing stays open that was opened while the call ended. */
  const switchDevice = async (work: () => Promise<unknown>) => {
    if (hasLeft) return;
    await work();
    // `leave` could stop only what was open at that time; a device that opened during the wait is
    // stopped here.
    if (hasLeft) stopDevices();
  };

  return {
    listen,
    async connect({ serverUrl, token, iceServers, attendance: own }) {
      if (own) attend(own);
      await room.connect(serverUrl, token, {
        websocketTimeout: CONNECT_MS,
        peerConnectionTimeout: CONNECT_MS,
        ...(iceServers.length > 0 && { rtcConfig: { iceServers } }),
      });
      // The call may have ended while the connection was being made. `wasConnected` then stays
      // false, and no peer is greeted.
      if (hasLeft) return room.disconnect();
      wasConnected = true;
      // Greets a peer who was in the room first; one who comes later is greeted by
      // `ParticipantConnected`.
      greet();
    },
    setMicrophone: (on) => switchDevice(() => room.localParticipant.setMicrophoneEnabled(on)),
    setCamera: (on) => switchDevice(() => room.localParticipant.setCameraEnabled(on)),
    async flipCamera() {
      const camera = room.localParticipant.getTrackPublication(Track.Source.Camera)?.videoTrack;
      if (!camera) return;
      const next = facing === 'user' ? 'environment' : 'user';
      await camera.restartTrack({ facingMode: next, resolution: VideoPresets.h720.resolution });
      // Changed only after the restart has succeeded, so after a failure the next flip asks for
      // the same camera again.
      facing = next;
    },
    async leave() {
      // Set before anything is closed: the `Disconnected` event that follows is then not told as a
      // lost call.
      hasLeft = true;
      watch.stop();
      stopDevices();
      attendance?.close();
      await room.disconnect();
      for (const track of [...players.keys()]) silence(track);
    },
    isConnected: () => room.state === ConnectionState.Connected,
    hasPeer: () => peer() !== undefined,
    videos: () => ({ local: cameraOf(room.localParticipant), remote: cameraOf(peer()) }),
    // `isPeerMute` means that the peer has published no sound at all. A microphone that is merely
    // muted still has a publication, and an absent peer gives false. Without a `line` there is no
    // packet count.
    health: async () => ({
      isTransportDown: isTransportDown(room),
      isPeerMute: peer()?.audioTrackPublications.size === 0,
      soundPackets: (await line?.countPackets())?.audio,
    }),
  };
}
