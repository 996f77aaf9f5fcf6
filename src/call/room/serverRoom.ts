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
import { createVideos, type MediaRoom, type RoomSignal, type RoomVideo } from './mediaRoom';

const CONNECT_MS = 10_000;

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
  return camera?.track && !camera.isMuted ? videoOf(camera.track) : null;
};

async function countSoundPackets(peer: RemoteParticipant | undefined): Promise<number | undefined> {
  const sounds = Array.from(peer?.audioTrackPublications.values() ?? []);
  if (sounds.length === 0 || sounds.every(({ isMuted }) => isMuted)) return undefined;
  let packets: number | undefined;
  for (const { track } of sounds) {
    const report = await track?.getRTCStatsReport();
    for (const entry of report?.values() ?? []) {
      if (entry.type === 'inbound-rtp' && entry.kind === 'audio') packets = (packets ?? 0) + entry.packetsReceived;
    }
  }
  return packets;
}

/** A room on a media server. */
export function createServerRoom(): MediaRoom {
  const room = createRoom();
  const { listen, tell } = createListeners<[RoomSignal]>();
  const players = new Map<RemoteTrack, HTMLMediaElement>();
  let facing: 'user' | 'environment' = 'user';
  let wasConnected = false;
  let hasLeft = false;

  const peer = () => room.remoteParticipants.values().next().value;
  const tellVideos = () => tell({ type: 'videosChanged' });
  const silence = (track: RemoteTrack) => {
    track.detach();
    players.get(track)?.remove();
    players.delete(track);
  };

  room
    .on(RoomEvent.ParticipantConnected, () => tell({ type: 'peerArrived' }))
    .on(RoomEvent.ParticipantDisconnected, () => {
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

  return {
    listen,
    async connect({ serverUrl, token, iceServers }) {
      await room.connect(serverUrl, token, {
        websocketTimeout: CONNECT_MS,
        peerConnectionTimeout: CONNECT_MS,
        ...(iceServers.length > 0 && { rtcConfig: { iceServers } }),
      });
      if (hasLeft) return room.disconnect();
      wasConnected = true;
      if (peer()) tell({ type: 'peerArrived' });
    },
    async setMicrophone(on) {
      await room.localParticipant.setMicrophoneEnabled(on);
    },
    async setCamera(on) {
      await room.localParticipant.setCameraEnabled(on);
    },
    async flipCamera() {
      const camera = room.localParticipant.getTrackPublication(Track.Source.Camera)?.videoTrack;
      if (!camera) return;
      const next = facing === 'user' ? 'environment' : 'user';
      await camera.restartTrack({ facingMode: next });
      facing = next;
    },
    async leave() {
      hasLeft = true;
      await room.disconnect();
      for (const track of [...players.keys()]) silence(track);
    },
    isConnected: () => room.state === ConnectionState.Connected,
    hasPeer: () => peer() !== undefined,
    videos: () => ({ local: cameraOf(room.localParticipant), remote: cameraOf(peer()) }),
    async health() {
      const { pcManager } = room.engine;
      const states = [pcManager?.publisher, pcManager?.subscriber].map((transport) =>
        transport?.getICEConnectionState(),
      );
      return {
        isTransportDown: states.some((state) => state === 'disconnected' || state === 'failed'),
        soundPackets: await countSoundPackets(peer()),
      };
    },
  };
}
