/** What pages and the server say to each other in our own media room. The server only passes on what two people send. */

/** What a person's side sends at present. */
export interface RoomMediaState {
  /** a microphone is open; a muted one sends silence */
  mic: boolean;
  cam: boolean;
}

export interface RoomPeer {
  /** changes when the person's side begins anew */
  id: string;
  state: RoomMediaState;
  /** The side that was there first makes every offer; the other one asks for them. */
  offers: boolean;
}

export interface SessionDescription {
  type: 'offer' | 'answer';
  sdp: string;
}

export interface IceCandidate {
  candidate: string;
  sdpMid?: string | null;
  sdpMLineIndex?: number | null;
  usernameFragment?: string | null;
}

/** Passed on to the peer while `to` is its present ID. Answers and candidates carry the number of their offer. */
export type RoomRelayFrame =
  | { t: 'sdp'; to: string; n: number; description: SessionDescription }
  | { t: 'ice'; to: string; n: number; candidate: IceCandidate }
  /** asks the side that offers for a new offer */
  | { t: 'restart'; to: string };

/** Passed on as well: there is no way between the two, and both give up. */
interface UnreachableFrame {
  t: 'unreachable';
  to: string;
}

export type RoomClientFrame =
  | { t: 'join'; token: string; id: string; state: RoomMediaState }
  | { t: 'state'; state: RoomMediaState }
  /** the two hear each other */
  | { t: 'connected' }
  | { t: 'ping' }
  | UnreachableFrame
  | RoomRelayFrame;

export type RoomServerFrame =
  | { t: 'joined'; peer?: RoomPeer }
  /** has come, come back, or sends something else now */
  | { t: 'peer'; peer: RoomPeer }
  | { t: 'gone'; id: string; hasHungUp: boolean }
  | { t: 'pong' }
  | UnreachableFrame
  | RoomRelayFrame;

/** The person's side has left; a page that closes says 1001. Any other end only means that the connection was lost. */
export const ROOM_LEFT_CODE = 1000;
/** Another connection of the same side takes over. */
export const ROOM_REJOIN_CODE = 4000;
/** The server ends the connection for good: the call is over, the token is wrong, or the same side has joined elsewhere. */
export const ROOM_CLOSED_CODE = 4001;
