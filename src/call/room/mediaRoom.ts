import type { RoomCredentials } from '@/call/callApi';

/** A running camera picture. */
export interface RoomVideo {
  /** Shows it in the element; gives the function that takes it out again. */
  attach(element: HTMLVideoElement): () => void;
}

/** null while the camera is off or its picture has not come yet. */
export interface RoomVideos {
  local: RoomVideo | null;
  remote: RoomVideo | null;
}

/** One object for each track: a picture that is shown already is not put up anew. */
export function createVideos<Track extends object>(attach: (track: Track, element: HTMLVideoElement) => () => void) {
  const known = new WeakMap<Track, RoomVideo>();
  return (track: Track): RoomVideo => {
    const video = known.get(track) ?? { attach: (element) => attach(track, element) };
    known.set(track, video);
    return video;
  };
}

export const NO_VIDEOS: RoomVideos = { local: null, remote: null };

export type RoomSignal =
  /** sound and picture find their way from now on */
  | { type: 'peerArrived' }
  /** both are in the room, and there is no way between them */
  | { type: 'peerUnreachable' }
  /** `hasHungUp`: for good, and not because its page or network has gone */
  | { type: 'peerGone'; hasHungUp?: boolean }
  /** this side's connection to the room */
  | { type: 'reconnecting' | 'reconnected' }
  | { type: 'quality'; of: 'self' | 'peer'; isLost: boolean }
  | { type: 'videosChanged' }
  /** The room is lost for good, without `leave`. */
  | { type: 'disconnected' }
  /** without an error the device has gone by itself */
  | { type: 'deviceFailed'; device: 'microphone' | 'camera'; error?: unknown };

interface RoomHealth {
  /** no microphone is open on the other side; a muted one is open */
  isPeerMute: boolean;
  isTransportDown: boolean;
  /** received so far of the other side's sound; nothing while it sends none */
  soundPackets?: number;
}

/**
 * Where two people hear and see each other: our own room, or one on a media server. The room plays the other
 * side's sound by itself.
 */
export interface MediaRoom {
  /** Rejects when the room cannot be joined. */
  connect(credentials: RoomCredentials): Promise<void>;
  setMicrophone(on: boolean): Promise<void>;
  setCamera(on: boolean): Promise<void>;
  /** Does nothing while the camera is off. */
  flipCamera(): Promise<void>;
  /** For good, also while it is still connecting. */
  leave(): Promise<void>;
  isConnected(): boolean;
  /** the other side has arrived and not gone */
  hasPeer(): boolean;
  videos(): RoomVideos;
  health(): Promise<RoomHealth>;
  /** Gives the remover. */
  listen(listener: (signal: RoomSignal) => void): () => void;
}
