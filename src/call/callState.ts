import { clamp } from '@/base/numbers';

/** In the order of the columns of the transition table. */
export const CALL_PHASES = ['idle', 'dialing', 'ringingOut', 'ringingIn', 'connecting', 'active', 'ended'] as const;
export type CallPhase = (typeof CALL_PHASES)[number];

/** The phases in which this side may be in the media room. */
export const CALL_BUSY_STATES: readonly CallPhase[] = ['ringingOut', 'connecting', 'active'];

export const CALL_TIMEOUTS = { ringTimeoutSeconds: 60, reconnectTimeoutSeconds: 15 } as const;

export type CallMediaType = 'audio' | 'video';
export type CallRole = 'caller' | 'callee';

export type CallEndReason =
  | 'registerFailed'
  | 'rejected'
  | 'cancelled'
  | 'ended'
  | 'busy'
  | 'handledElsewhere'
  | 'missed'
  | 'disconnected'
  | 'networkError'
  | 'permissionDenied';

/** What the server is told. */
export type CallFinishReason = 'rejected' | 'cancelled' | 'ended' | 'busy' | 'missed';

export interface CallPeer {
  userID: string;
  nickname: string;
  faceURL: string;
}

export interface CallMedia {
  micOn: boolean;
  speakerOn: boolean;
  camOn: boolean;
  frontCamera: boolean;
  remoteCamOn: boolean;
  /** the own camera may show behind an incoming video call */
  localPreview: boolean;
}

/** Fractions of the free area. */
export interface WindowOffset {
  x: number;
  y: number;
}

/** What the screens show. Fields are replaced, never changed in place. */
export interface CallUi {
  phase: CallPhase;
  role: CallRole;
  /** the call was placed with */
  mediaType: CallMediaType;
  /** the other side has accepted */
  isAnswered: boolean;
  endReason: CallEndReason | null;
  durationSec: number;
  /** whose connection is down */
  reconnect: 'none' | 'local' | 'peer';
  media: CallMedia;
  window: 'full' | 'minimized';
  windowOffset: WindowOffset;
  /** the small picture shows the other person instead of oneself */
  smallIsRemote: boolean;
  peer: CallPeer;
  /** also the name of the media room */
  callId: string;
}

export interface CallMachineState {
  ui: CallUi;
  /** the end of the call has been reported */
  finished: boolean;
  localDown: boolean;
  peerDown: boolean;
}

export const initialCallMedia = (mediaType: CallMediaType): CallMedia => ({
  micOn: true,
  speakerOn: mediaType === 'video',
  camOn: mediaType === 'video',
  frontCamera: true,
  remoteCamOn: false,
  localPreview: false,
});

const initialCallUi: CallUi = {
  phase: 'idle',
  role: 'caller',
  mediaType: 'audio',
  isAnswered: false,
  endReason: null,
  durationSec: 0,
  reconnect: 'none',
  media: initialCallMedia('audio'),
  window: 'full',
  windowOffset: { x: 0.95, y: 0.05 },
  smallIsRemote: false,
  peer: { userID: '', nickname: '', faceURL: '' },
  callId: '',
};

export const initialCallMachineState: CallMachineState = {
  ui: initialCallUi,
  finished: false,
  localDown: false,
  peerDown: false,
};

/** Placed as a video call, or one by now. */
export const isVideoCall = ({ mediaType, media }: CallUi): boolean =>
  mediaType === 'video' || media.camOn || media.remoteCamOn;

export const clamp01 = (value: number): number => clamp(value, 0, 1);
