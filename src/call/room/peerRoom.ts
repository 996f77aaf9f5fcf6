import type { RoomMediaState, RoomPeer, RoomServerFrame } from '@platform/roomWire';
import { randomUuid } from '@/base/ids';
import { diagLog } from '@/diagnostics/diagLog';
import { createLocalDevices, trackVideo } from './localDevices';
import { createRoomListeners, type MediaRoom } from './mediaRoom';
import { createPeerConnection, type PeerConnection } from './peerConnection';
import { createRoomLink, type RoomLink } from './roomLink';
import { createRoomSound } from './roomSound';

const WATCH_MS = 500;
/** A gap this long is no hiccup. */
const STANDSTILL_MS = 1000;
/** A new connection may take this long to find its way. */
const FIRST_PACKETS_MS = 5000;
const RESTART_EVERY_MS = 3000;
/** What restarts could not mend gets a new connection. */
const RENEW_AFTER_MS = 8000;

/** Our own room: the two pages send to each other, and the server passes on how they find each other. */
export function createPeerRoom(): MediaRoom {
  const { listen, tell } = createRoomListeners();
  const sound = createRoomSound();
  let link: RoomLink | undefined;
  let id = randomUuid();
  let iceServers: RTCIceServer[] = [];
  let peer: RoomPeer | undefined;
  let connection: PeerConnection | undefined;
  let remotePicture: MediaStreamTrack | undefined;
  let work: Promise<unknown> = Promise.resolve();
  let hasLeft = false;

  const devices = createLocalDevices({
    async onChange(kind, track) {
      link?.send({ t: 'state', state: ownState() });
      if (kind === 'mic' && track) sound.retry();
      if (kind === 'cam') tell({ type: 'videosChanged' });
      await connection?.sendTracks();
    },
    onCameraLost: () => tell({ type: 'deviceFailed', device: 'camera' }),
  });
  const ownState = (): RoomMediaState => ({ mic: devices.track('mic') !== null, cam: devices.track('cam') !== null });

  /** Descriptions must not overtake each other. */
  const inTurn = (task: () => Promise<unknown> | undefined) => {
    work = work.then(task).catch((error) => diagLog(`call: room failed: ${error}`, 'warn'));
  };

  const dropConnection = () => {
    connection?.close();
    connection = undefined;
    remotePicture = undefined;
  };

  const meet = (next: RoomPeer) => {
    const known = peer;
    peer = next;
    if (known?.id === next.id && connection) {
      if (known.state.cam !== next.state.cam) tell({ type: 'videosChanged' });
      return;
    }
    dropConnection();
    standstill.forget();
    const made = createPeerConnection({
      peerID: next.id,
      offers: !next.offers,
      iceServers,
      tracks: () => ({ mic: devices.track('mic'), cam: devices.track('cam') }),
      send: (frame) => link?.send(frame),
      onTrack(track) {
        if (track.kind === 'audio') return sound.play(track);
        remotePicture = track;
        tell({ type: 'videosChanged' });
      },
    });
    connection = made;
    inTurn(made.start);
    // a side that only began anew was never away
    if (!known) tell({ type: 'peerArrived' });
  };

  const part = () => {
    if (!peer) return;
    peer = undefined;
    dropConnection();
    standstill.forget();
    tell({ type: 'peerGone' });
  };

  const receive = (frame: RoomServerFrame) => {
    switch (frame.t) {
      case 'joined':
        return frame.peer ? meet(frame.peer) : part();
      case 'peer':
        return meet(frame.peer);
      case 'gone':
        return frame.id === peer?.id ? part() : undefined;
      case 'pong':
        return;
      default: {
        const current = connection;
        inTurn(() => current?.receive(frame));
      }
    }
  };

  const standstill = createStandstill();

  /** Notices within a second or two that nothing arrives any more, finds out whose line is down, and mends it. */
  function createStandstill() {
    let packets = 0;
    let since = 0;
    let restartedAt = 0;
    let connectedAt = 0;
    let isSelfDown = false;
    let isPeerLost = false;

    const setSelfDown = (isDown: boolean) => {
      if (isDown === isSelfDown) return;
      isSelfDown = isDown;
      tell({ type: isDown ? 'reconnecting' : 'reconnected' });
    };
    const setPeerLost = (isLost: boolean) => {
      if (isLost === isPeerLost) return;
      isPeerLost = isLost;
      tell({ type: 'quality', of: 'peer', isLost });
    };

    const hasMoved = async (current: PeerConnection) => {
      const { audio = 0, video = 0 } = await current.countPackets();
      const moved = audio + video !== packets;
      packets = audio + video;
      const sends = peer?.state.mic || peer?.state.cam;
      return moved || (!sends && !current.isDown());
    };

    const mend = (current: PeerConnection, now: number) => {
      if (now - since > RENEW_AFTER_MS) {
        since = now;
        id = randomUuid();
        dropConnection();
        link?.rejoin();
      } else if (now - restartedAt > RESTART_EVERY_MS) {
        restartedAt = now;
        inTurn(current.restart);
      }
    };

    return {
      forget() {
        packets = 0;
        connectedAt = Date.now();
      },
      async look() {
        const current = connection;
        if (!current || !link) return;
        const moved = await hasMoved(current);
        if (current !== connection || hasLeft) return;
        const now = Date.now();
        if (moved) {
          since = 0;
          setSelfDown(false);
          setPeerLost(false);
          return;
        }
        since ||= now;
        if (now - since < STANDSTILL_MS || (packets === 0 && now - connectedAt < FIRST_PACKETS_MS)) return;
        const isAnswering = link.probe(since);
        if (isAnswering === undefined) return;
        setSelfDown(!isAnswering);
        setPeerLost(isAnswering);
        if (isAnswering) mend(current, now);
      },
    };
  }

  let isLooking = false;
  const watch = setInterval(() => {
    if (isLooking) return;
    isLooking = true;
    void standstill
      .look()
      .catch(() => {})
      .finally(() => {
        isLooking = false;
      });
  }, WATCH_MS);

  /** Whoever switched the device hears of the failure, and so does the call. */
  const withNews = async (device: 'microphone' | 'camera', switching: Promise<void>) => {
    try {
      await switching;
    } catch (error) {
      tell({ type: 'deviceFailed', device, error });
      throw error;
    }
  };

  const close = () => {
    hasLeft = true;
    clearInterval(watch);
    devices.close();
    dropConnection();
    sound.stop();
    link?.close();
  };

  return {
    listen,
    async connect(credentials) {
      if (hasLeft) throw new Error('the call was left');
      iceServers = credentials.iceServers;
      link = createRoomLink({
        ...credentials,
        introduce: () => ({ id, state: ownState() }),
        onFrame: receive,
        onLost() {
          close();
          tell({ type: 'disconnected' });
        },
      });
      await link.join();
    },
    setMicrophone: (on) => withNews('microphone', devices.setMicrophone(on)),
    setCamera: (on) => withNews('camera', devices.setCamera(on)),
    flipCamera: devices.flipCamera,
    async leave() {
      close();
    },
    isConnected: () => link?.isJoined() ?? false,
    hasPeer: () => peer !== undefined,
    videos() {
      const own = devices.track('cam');
      return {
        local: own && trackVideo(own),
        remote: peer?.state.cam && remotePicture ? trackVideo(remotePicture) : null,
      };
    },
    async health() {
      const counts = await connection?.countPackets();
      return { isTransportDown: false, soundPackets: peer?.state.mic ? counts?.audio : undefined };
    },
  };
}

/** The first use of each of these is slow: done while it rings, not after "Accept". Asks for no permission. */
export async function warmUpPeerConnection(): Promise<void> {
  const pc = new RTCPeerConnection();
  pc.addTransceiver('audio');
  pc.addTransceiver('video');
  await pc.setLocalDescription().catch(() => {});
  pc.close();
}
