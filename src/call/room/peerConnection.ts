import type { IceCandidate, RoomClientFrame, RoomRelayFrame, SessionDescription } from '@platform/roomWire';

const MAX_VIDEO_BITRATE = 5_000_000;
const MAX_FRAME_RATE = 15;

interface Tracks {
  mic: MediaStreamTrack | null;
  cam: MediaStreamTrack | null;
}

interface PeerConnectionOptions {
  peerID: string;
  /** this side makes every offer */
  offers: boolean;
  iceServers: RTCIceServer[];
  tracks(): Tracks;
  send(frame: RoomClientFrame): void;
  onTrack(track: MediaStreamTrack): void;
  /** The two have found a way to each other. */
  onConnected(): void;
}

export type PeerConnection = ReturnType<typeof createPeerConnection>;

async function limitVideo(sender: RTCRtpSender): Promise<void> {
  const parameters = sender.getParameters();
  const [encoding] = parameters.encodings ?? [];
  if (!encoding) return;
  encoding.maxBitrate = MAX_VIDEO_BITRATE;
  encoding.maxFramerate = MAX_FRAME_RATE;
  await sender.setParameters(parameters);
}

/**
 * Sound and picture between two pages. One line for each exists from the first offer on, so that muting, cameras and
 * the step from voice to video need no further one; only a lost connection does.
 */
export function createPeerConnection(options: PeerConnectionOptions) {
  const { peerID, offers, iceServers, tracks, send, onTrack, onConnected } = options;
  const pc = new RTCPeerConnection({ iceServers });
  /** of the latest offer: what belongs to an older one is dropped */
  let n = 0;

  pc.onicecandidate = ({ candidate }) => {
    if (candidate) send({ t: 'ice', to: peerID, n, candidate: candidate.toJSON() as IceCandidate });
  };
  pc.ontrack = ({ track }) => onTrack(track);
  pc.onconnectionstatechange = () => {
    if (pc.connectionState === 'connected') onConnected();
  };

  const describe = () => {
    const { type, sdp } = pc.localDescription ?? {};
    if (type === 'offer' || type === 'answer') send({ t: 'sdp', to: peerID, n, description: { type, sdp: sdp ?? '' } });
  };

  const sendTracks = async () => {
    const [sound, picture] = pc.getTransceivers();
    const { mic, cam } = tracks();
    if (sound && sound.sender.track !== mic) await sound.sender.replaceTrack(mic);
    if (!picture || picture.sender.track === cam) return;
    await picture.sender.replaceTrack(cam);
    if (cam) await limitVideo(picture.sender);
  };

  const offer = async (iceRestart: boolean) => {
    n += 1;
    await pc.setLocalDescription(await pc.createOffer({ iceRestart }));
    describe();
  };

  const answer = async (description: SessionDescription) => {
    await pc.setRemoteDescription(description);
    for (const transceiver of pc.getTransceivers()) transceiver.direction = 'sendrecv';
    await sendTracks();
    await pc.setLocalDescription(await pc.createAnswer());
    describe();
  };

  return {
    peerID,
    sendTracks,
    async start() {
      if (!offers) return;
      pc.addTransceiver('audio', { direction: 'sendrecv' });
      pc.addTransceiver('video', { direction: 'sendrecv' });
      await sendTracks();
      await offer(false);
    },
    /** Looks for a new way between the two, such as after a change of networks. */
    async restart() {
      if (offers) await offer(true);
      else send({ t: 'restart', to: peerID });
    },
    async receive(frame: RoomRelayFrame) {
      if (frame.t === 'restart') return offers ? offer(true) : undefined;
      if (frame.t === 'ice') return frame.n === n ? pc.addIceCandidate(frame.candidate) : undefined;
      if (frame.description.type === 'answer') {
        if (frame.n === n && pc.signalingState === 'have-local-offer') await pc.setRemoteDescription(frame.description);
      } else if (!offers && frame.n > n) {
        n = frame.n;
        await answer(frame.description);
      }
    },
    isDown: () => pc.connectionState === 'failed' || pc.connectionState === 'disconnected',
    /** How many packets have come so far; a kind is missing while nothing of it is sent. */
    async countPackets(): Promise<{ audio?: number; video?: number }> {
      const counts: { audio?: number; video?: number } = {};
      for (const report of (await pc.getStats()).values()) {
        if (report.type !== 'inbound-rtp') continue;
        const kind: 'audio' | 'video' = report.kind;
        counts[kind] = (counts[kind] ?? 0) + report.packetsReceived;
      }
      return counts;
    },
    close() {
      pc.onicecandidate = pc.ontrack = pc.onconnectionstatechange = null;
      pc.close();
    },
  };
}
