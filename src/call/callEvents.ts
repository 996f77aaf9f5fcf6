import type { CallFinishReason, CallMediaType, CallPeer, CallPhase, WindowOffset } from './callState';
import type { MicFailure } from './micProbe';

export type CallSignal = 'invite' | 'accept' | 'reject' | 'cancel' | 'hangUp' | 'busy';
export type CallTimer = 'ringOut' | 'ringIn' | 'tick' | 'peerReconnect' | 'localReconnect';
export type RingMode = 'off' | 'outgoing' | 'incoming';

export type PlainEventType =
  // the controller, about the registration
  | 'registerOk'
  /** both were answered, and the other one was faster */
  | 'takenByOtherDevice'
  // the person
  | 'accept'
  | 'reject'
  | 'cancel'
  | 'hangUp'
  | 'toggleMic'
  | 'toggleSpeaker'
  | 'toggleCamera'
  | 'flipCamera'
  | 'upgradeToVideo'
  | 'minimize'
  | 'restore'
  | 'swapVideos'
  // the other side's signals
  | 'peerAccepted'
  | 'peerRejected'
  | 'peerCancelled'
  | 'peerHangUp'
  | 'peerBusy'
  // the media room
  | 'peerJoined'
  | 'peerLeft'
  | 'peerRejoined'
  /** both are in the room, and find no way to each other */
  | 'peerUnreachable'
  | 'roomReconnecting'
  | 'roomReconnected'
  /** the other side has no open microphone: none that works, or muted from the start */
  | 'peerMute'
  | 'micPermissionDenied'
  | 'camPermissionDenied'
  // the controller's timers, and its end
  | 'ringTimeout'
  | 'peerReconnectTimeout'
  | 'localReconnectTimeout'
  | 'tick'
  | 'dispose';

/** why somebody cannot be called at all */
export type CallRefusal = 'notFriend' | 'blocked' | 'busy';

export type CallEvent =
  | { type: PlainEventType }
  | { type: 'startCall'; peer: CallPeer; callId: string; mediaType: CallMediaType }
  | { type: 'registerFailed'; refusal?: CallRefusal }
  | { type: 'inviteReceived'; peer: CallPeer; callId: string; mediaType: CallMediaType; inviterUserID: string }
  /** another device of this user has answered or declined */
  | { type: 'handledElsewhere'; accepted: boolean }
  | { type: 'roomDisconnected'; stage: 'token' | 'room'; error?: string }
  | { type: 'remoteCamChanged'; on: boolean }
  /** the call goes on without a microphone */
  | { type: 'micFailed'; failure: MicFailure }
  | { type: 'moveWindow'; offset: WindowOffset };

export type CallEventType = CallEvent['type'];

export type CallUserMessage =
  | { message: 'registerFailed'; args?: CallRefusal }
  | { message: 'droppedBusy' | 'peerMute' }
  | { message: 'micFailed'; args: MicFailure }
  | { message: 'handledElsewhere'; args: boolean }
  | { message: 'tokenFailed' | 'connectFailed'; args?: string };

export type CallEffect =
  | { kind: 'registerCall' | 'fetchToken' | 'joinRoom' | 'flipCamera' }
  | { kind: 'leaveRoom' }
  | { kind: 'reportFinish'; reason: CallFinishReason; durationSec: number }
  /** without `to` and `callId` it concerns this call and goes to the other side */
  | { kind: 'sendSignal'; signal: CallSignal; to?: string; callId?: string }
  | { kind: 'applyMic' | 'applySpeaker' | 'applyCamera'; on: boolean }
  | { kind: 'ring'; mode: RingMode }
  | { kind: 'startTimer'; timer: CallTimer; seconds: number }
  | { kind: 'stopTimer'; timer: CallTimer }
  | ({ kind: 'userMessage' } & CallUserMessage)
  | { kind: 'logIgnored'; event: CallEventType; phase: CallPhase };
