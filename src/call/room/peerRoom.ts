/*
 * Implements `MediaRoom` with a direct WebRTC connection, for which the server link carries only
 * the signalling. Server frames enter through `receive`: they start a connection in `meet`, end it
 * in `part`, or go on to the current connection. `peer` is set once the other side is in the room,
 * `hasArrived` only once the connection stands, and `peerArrived` is told on the latter.
 * Connection work queues up in `work`, while `close` ends everything for good.
 */
import type { RoomMediaState, RoomPeer, RoomServerFrame } from '@platform/roomWire';
import { createListeners } from '@/base/emitter';
import { randomUuid } from '@/base/ids';
import { afterPaint } from '@/base/timers';
import { CALL_TIMEOUTS } from '@/call/callState';
import { diagLog } from '@/diagnostics/diagLog';
import { createLocalDevices } from './localDevices';
import { createVideos, type MediaRoom, type RoomSignal } from './mediaRoom';
import { createPeerConnection, type PeerConnection } from './peerConnection';
import { createRoomLink, type RoomLink } from './roomLink';
import { createRoomSound } from './roomSound';
import { createRoomWatch } from './roomWatch';

const videoOf = createVideos<MediaStreamTrack>((track, element) => {
  element.srcObject = new MediaStream([track]);
  // Refused only while the page is left: then nobody looks.
  element.play().catch(() => {});
  return () => {
    element.srcObject = null;
  };
});

/** Our own room: the two pages send to each other, and the server passes on how they find each other. */
export function createPeerRoom(): MediaRoom {
  const { listen, tell } = createListeners<[RoomSignal]>();
  const sound = createRoomSound();
  let link: RoomLink | undefined;
  let id = randomUuid();
  let iceServers: RTCIceServer[] = [];
  let peer: RoomPeer | undefined;
  /** the other side is not only in the room, but can be heard */
  let hasArrived = false;
  let searching: ReturnType<typeof setTimeout> | undefined;
  let connection: PeerConnection | undefined;
  let remotePicture: MediaStreamTrack | undefined;
  let work: Promise<unknown> = Promise.resolve();
  let hasLeft = false;

  const devices = createLocalDevices({
    async onChange(kind, track) {
      // The devices store the new track before they call this, so `ownState` already includes it.
      // `sendTracks` then swaps it into the existing lines without a new offer; before there is a
      // connection it is skipped, and `start` picks the track up later.
      link?.send({ t: 'state', state: ownState() });
      if (kind === 'mic' && track) sound.retry();
      if (kind === 'cam') tell({ type: 'videosChanged' });
      await connection?.sendTracks();
    },
    onLost: (kind) => tell({ type: 'deviceFailed', device: kind === 'mic' ? 'microphone' : 'camera' }),
  });
  const ownState = (): RoomMediaState => ({ mic: devices.track('mic') !== null, cam: devices.track('cam') !== null });

  /** Descriptions must not overtake each other. */
  const inTurn = (task: () => Promise<unknown> | undefined) => {
    // The catch is part of the chain: a failed task is logged, and the next one still runs.
    work = work.then(task).catch((error) => diagLog(`call: room failed: ${error}`, 'warn'));
  };

  const dropConnection = () => {
    connection?.close();
    connection = undefined;
    remotePicture = undefined;
  };

  const arrive = () => {
    clearTimeout(searching);
    if (hasArrived) return;
    hasArrived = true;
    link?.send({ t: 'connected' });
    tell({ type: 'peerArrived' });
  };

  /** Two networks may have no way to each other; both sides give up together. */
  const giveUp = () => {
    if (peer) link?.send({ t: 'unreachable', to: peer.id });
    tell({ type: 'peerUnreachable' });
  };

  const meet = (next: RoomPeer) => {
    const known = peer;
    // Stored before anything is told, because a listener that calls `videos` reads the camera
    // state from `peer`.
    peer = next;
    // The same id with a connection in place is a mere change of state, such as a camera switched
    // on. Another id, or no connection, means starting over.
    if (known?.id === next.id && connection) {
      if (known.state.cam !== next.state.cam) tell({ type: 'videosChanged' });
      return;
    }
    dropConnection();
    watch.begin();
    searching ??= setTimeout(giveUp, CALL_TIMEOUTS.reconnectTimeoutSeconds * 1000);
    // The roles are opposite, so that offers never cross: if `next.offers` is true, this side gets
    // `offers: false` and waits for a description.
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
      onConnected: arrive,
    });
    connection = made;
    // Queued at once, so frames that arrive from now on are handled after the start.
    inTurn(made.start);
  };

  const part = (hasHungUp: boolean) => {
    if (!peer) return;
    peer = undefined;
    dropConnection();
    watch.begin();
    // Someone who was in the room but never connected goes without a signal, since no
    // `peerArrived` was told either.
    if (hasArrived) tell({ type: 'peerGone', hasHungUp });
    hasArrived = false;
  };

  const receive = (frame: RoomServerFrame) => {
    switch (frame.t) {
      case 'joined':
        // After a lost link the server is told again that the two are connected.
        if (hasArrived) link?.send({ t: 'connected' });
        // sound may flow on while the other side's connection to the server is lost too
        return frame.peer && meet(frame.peer);
      case 'peer':
        return meet(frame.peer);
      case 'gone':
        // A late "gone" for a former id changes nothing: if the other side came back as B, the end
        // of A must not drop the connection to B.
        return frame.id === peer?.id ? part(frame.hasHungUp) : undefined;
      case 'unreachable':
        // Once the two have connected, the other side's giving up no longer counts.
        return hasArrived ? undefined : tell({ type: 'peerUnreachable' });
      case 'pong':
        return;
      default: {
        // Taken now and not when the task runs: a frame belongs to the connection it arrived for,
        // not to one that has replaced it meanwhile.
        const current = connection;
        inTurn(() => current?.receive(frame));
      }
    }
  };

  const watch = createRoomWatch({
    // Passed as a function because `connection` is replaced during a call.
    connection: () => connection,
    isPeerSending: () => peer?.state.mic === true || peer?.state.cam === true,
    isServerAnswering: (since) => link?.probe(since),
    onSelfDown: (isDown) => tell({ type: isDown ? 'reconnecting' : 'reconnected' }),
    onPeerLost: (isLost) => tell({ type: 'quality', of: 'peer', isLost }),
    restart: (current) => inTurn(current.restart),
    renew() {
      // The new id makes the other side's `meet` drop its old connection. On this side
      // `connection` is empty after the drop, so the next "joined" frame builds a new one even
      // though the peer's id is the same.
      id = randomUuid();
      dropConnection();
      link?.rejoin();
    },
  });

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
    clearTimeout(searching);
    watch.stop();
    devices.close();
    dropConnection();
    sound.stop();
    // Also rejects a join still under way, so `connect` fails instead of waiting on when the call
    // is left early.
    link?.close();
  };

  return {
    listen,
    async connect(credentials) {
      if (hasLeft) throw new Error('the call was left');
      iceServers = credentials.iceServers;
      link = createRoomLink({
        ...credentials,
        // Read at every join, so a rejoin carries the id from `renew` and the devices as they are
        // then.
        introduce: () => ({ id, state: ownState() }),
        onFrame: receive,
        isTalking: watch.isMoving,
        onLost() {
          // Devices and timers are released before listeners hear of the loss.
          close();
          tell({ type: 'disconnected' });
        },
      });
      await link.join();
      // A peer already in the room was met during `join`, and its real connection is under way;
      // warming up only helps while waiting alone.
      if (!peer) warmUpPeerConnection();
    },
    setMicrophone: (on) => withNews('microphone', devices.setMicrophone(on)),
    setCamera: (on) => withNews('camera', devices.setCamera(on)),
    flipCamera: devices.flipCamera,
    async leave() {
      close();
    },
    isConnected: () => link?.isJoined() ?? false,
    hasPeer: () => hasArrived,
    // The video line exists from the first offer, even with the camera off. A remote track alone
    // therefore does not mean a picture: the peer's state must say so too.
    videos() {
      const own = devices.track('cam');
      return {
        local: own && videoOf(own),
        remote: peer?.state.cam && remotePicture ? videoOf(remotePicture) : null,
      };
    },
    async health() {
      // Packets count only while the peer's microphone is open; otherwise a count that rightly
      // stands still would look like lost sound.
      const counts = await connection?.countPackets();
      return {
        isTransportDown: false,
        isPeerMute: peer?.state.mic === false,
        soundPackets: peer?.state.mic ? counts?.audio : undefined,
      };
    },
  };
}

/**
 * The first connection of a page takes a while and holds up all else: it is made while it rings, not when an
 * invitation goes out or after "Accept". Asks for no permission.
 */
export function warmUpPeerConnection(): void {
  afterPaint(async () => {
    const pc = new RTCPeerConnection();
    // Lines without a track make the browser set up sound and video without opening a device.
    pc.addTransceiver('audio');
    pc.addTransceiver('video');
    await pc.setLocalDescription().catch(() => {});
    pc.close();
  });
}
