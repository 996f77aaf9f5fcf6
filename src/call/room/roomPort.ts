/*
 * Turns the signals and health figures of a media room into call events, and passes the call's
 * orders on to that room. Signals arrive in `follow` and a timer runs `poll`; both write the same
 * flags and feed two banners, one for this side and one for the peer, which decide when an outage
 * is told and when it is over. The peer banner also learns whether this side is down, since
 * silence may then be no fault of the peer.
 */
import type { CallEvent } from '@/call/callEvents';
import type { RoomPort } from '@/call/callPorts';
import type { CallPhase } from '@/call/callState';
import { isDenial, permissionState } from '@/call/mediaDevices';
import { micFailureOf } from '@/call/micProbe';
import { setNativeSpeaker } from '@/call/nativeCall';
import { diagLog } from '@/diagnostics/diagLog';
import type { MediaRoom, RoomSignal } from './mediaRoom';
import { createDebouncedBanner, createPeerDownBanner, createStallDetector, ROOM_HEALTH_TUNING } from './roomBanners';

/** A microphone may take some seconds to open. */
const MUTE_POLLS = 5;

type Sink = (event: CallEvent) => void;

/** Which device was refused; the microphone when nobody can tell, for without it there is no call. */
async function deniedDevice(): Promise<CallEvent> {
  const [microphone, camera] = await Promise.all([permissionState('microphone'), permissionState('camera')]);
  // Microphone `granted` and camera `denied` names the camera; both `denied`, or neither, names
  // the microphone.
  const isCamera = microphone !== 'denied' && camera === 'denied';
  return { type: isCamera ? 'camPermissionDenied' : 'micPermissionDenied' };
}

/** Turns what happens in the room into events of the call. */
function followRoom(room: MediaRoom, sink: Sink, phase: () => CallPhase): () => void {
  const isStalledAt = createStallDetector(ROOM_HEALTH_TUNING.peerStallMs);
  // Three sources can say that this side is down: the reconnect signals, the quality signal and
  // the polled transport. They are kept apart so that one that recovers does not hide another that
  // has not.
  let isReconnecting = false;
  let isQualityLost = false;
  let isTransportDown = false;
  let wasPeerSeen = false;
  let mutePolls = 0;
  let isPolling = false;
  let isStopped = false;

  const sendRemoteCamera = () => sink({ type: 'remoteCamChanged', on: room.videos().remote !== null });
  const localBanner = createDebouncedBanner({
    onShow: () => sink({ type: 'roomReconnecting' }),
    onHide: () => sink({ type: 'roomReconnected' }),
  });
  const peerBanner = createPeerDownBanner({
    onShow: () => sink({ type: 'peerLeft' }),
    onHide: () => {
      sink({ type: 'peerRejoined' });
      sendRemoteCamera();
    },
  });
  const isSelfDown = () => isReconnecting || isQualityLost || isTransportDown;
  const updateLocal = () => localBanner.set(isSelfDown(), isReconnecting);

  const greetPeer = () => {
    // While the peer banner is shown, its `onHide` sends `peerRejoined`, and a second one from
    // here would tell it twice. Otherwise a first meeting in phase `ringingOut` gives
    // `peerJoined`, and a meeting in phase `active`, or a later one, gives `peerRejoined`.
    if (!peerBanner.isShown()) sink({ type: wasPeerSeen || phase() === 'active' ? 'peerRejoined' : 'peerJoined' });
    wasPeerSeen = true;
    sendRemoteCamera();
    peerBanner.update({ isSelfDown: isSelfDown() });
    peerBanner.clear();
  };

  const follow = (signal: RoomSignal) => {
    switch (signal.type) {
      case 'peerArrived':
        return greetPeer();
      case 'peerUnreachable':
        return sink({ type: 'peerUnreachable' });
      case 'peerGone':
        // the signal that says so may come later, or never
        return signal.hasHungUp ? sink({ type: 'peerHangUp' }) : peerBanner.update({ isGone: true });
      case 'reconnecting':
        isReconnecting = true;
        return updateLocal();
      case 'reconnected':
        // All three flags fall together. Otherwise a value from before the reconnect would keep
        // this side down until the next poll or quality signal.
        isReconnecting = isQualityLost = isTransportDown = false;
        updateLocal();
        return room.hasPeer() ? greetPeer() : undefined;
      case 'quality':
        if (signal.of === 'self') {
          isQualityLost = signal.isLost;
          updateLocal();
        } else if (wasPeerSeen && !peerBanner.isGone()) {
          peerBanner.update({ isSelfDown: isSelfDown(), isLost: signal.isLost });
        }
        return;
      case 'videosChanged':
        return sendRemoteCamera();
      case 'disconnected':
        return sink({ type: 'roomDisconnected', stage: 'room' });
      case 'deviceFailed':
        // The permissions are asked for asynchronously, so the subscription may have ended by the
        // time the answer comes.
        if (isDenial(signal.error)) void deniedDevice().then((event) => !isStopped && sink(event));
        // the screen must not say that the device runs
        else if (signal.device === 'camera') sink({ type: 'camPermissionDenied' });
        else sink({ type: 'micFailed', failure: signal.error ? micFailureOf(signal.error, true) : 'no-device' });
    }
  };

  const poll = async () => {
    if (isPolling || !room.isConnected()) return;
    isPolling = true;
    // A failed reading becomes undefined and this round is skipped with the flags unchanged. An
    // error thrown here would leave `isPolling` set, and no later poll would run.
    const health = await room.health().catch(() => undefined);
    isPolling = false;
    if (!health || isStopped) return;
    const canMeasure = room.hasPeer() && !peerBanner.isGone();
    // Only polls in a row count: four mute ones and then one with a microphone start again at 0.
    // The event goes out when the count equals 5, so the sixth mute poll does not repeat it.
    mutePolls = canMeasure && health.isPeerMute ? mutePolls + 1 : 0;
    if (mutePolls === MUTE_POLLS) sink({ type: 'peerMute' });
    const isStalled = isStalledAt(canMeasure ? health.soundPackets : undefined, Date.now());
    isTransportDown = health.isTransportDown;
    updateLocal();
    peerBanner.update({ isSelfDown: isSelfDown(), isStalled });
  };

  const stopListening = room.listen(follow);
  const timer = setInterval(() => void poll(), ROOM_HEALTH_TUNING.icePollMs);
  return () => {
    // A poll or a permission question under way cannot be called back; both look at this flag when
    // their answer arrives.
    isStopped = true;
    clearInterval(timer);
    localBanner.dispose();
    peerBanner.dispose();
    stopListening();
  };
}

/** Switches a device; the call goes on without one that fails. */
const publish = (device: 'mic' | 'camera', switching: Promise<void>) =>
  switching.catch((error) => diagLog(`call: publish ${device} failed: ${error}`, 'warn'));

/** The media room as a call drives it. */
export function createRoomPort(room: MediaRoom): RoomPort {
  return {
    subscribe: (sink, phase) => followRoom(room, sink, phase),
    async connect(credentials, { micOn, camOn, speakerOn }) {
      // A connection that fails rejects here, before a device is opened. A device that fails
      // afterwards is only logged, and the next step still runs.
      await room.connect(credentials);
      // the voice first: a camera may take seconds to open
      await publish('mic', room.setMicrophone(micOn));
      await publish('camera', room.setCamera(camOn));
      await setNativeSpeaker(speakerOn);
    },
    // Unlike the switching in `connect`, a failure here reaches the caller.
    applyMic: (on) => room.setMicrophone(on),
    applyCamera: (on) => room.setCamera(on),
    applySpeaker: setNativeSpeaker,
    flipCamera: () => room.flipCamera(),
    disconnect: () => room.leave(),
  };
}
