import type { RoomCredentials } from './callApi';
import type { CallEvent, CallSignal, RingMode } from './callEvents';
import type { CallInvitation } from './callSignals';
import type { CallFinishReason, CallMediaType, CallPhase } from './callState';
import type { CallToast } from './callTexts';

export interface RoomPort {
  /** `onEvent` gets call events; gives the function that unsubscribes. */
  subscribe(onEvent: (event: CallEvent) => void, phase: () => CallPhase): () => void;
  connect(
    credentials: RoomCredentials,
    media: { micOn: boolean; camOn: boolean; speakerOn: boolean },
  ): Promise<unknown>;
  applyMic(on: boolean): Promise<unknown>;
  applySpeaker(on: boolean): Promise<unknown>;
  applyCamera(on: boolean): Promise<unknown>;
  flipCamera(): Promise<unknown>;
  disconnect(): Promise<unknown>;
}

export interface CallPermissions {
  /** true: the call may go on */
  ensureMic(): Promise<boolean>;
  ensureCam(): Promise<boolean>;
  /** asks what an outgoing call needs beside its devices */
  beforeOutgoingMedia?(): Promise<unknown>;
  onMicDenied(): void;
}

export type TimerHandle = ReturnType<typeof setTimeout>;

export interface CallPorts {
  signaling: {
    registerCall(callId: string, calleeUserID: string, mediaType: CallMediaType): Promise<unknown>;
    reportFinish(callId: string, reason: CallFinishReason, durationSec: number): Promise<unknown>;
    getToken(room: string, identity: string): Promise<RoomCredentials>;
    send(signal: CallSignal, invitation: CallInvitation, recvID: string): Promise<unknown>;
  };
  room: RoomPort;
  audio: { ring(mode: RingMode): void };
  timers: {
    setTimeout(task: () => void, ms: number): TimerHandle;
    clearTimeout(handle: TimerHandle): void;
    setInterval(task: () => void, ms: number): TimerHandle;
    clearInterval(handle: TimerHandle): void;
    sleep(ms: number): Promise<unknown>;
  };
  permissions?: CallPermissions;
  /** Asked when the server refuses a call because of another one: is the person who is being called the caller of that? */
  isCalledByCallee?(): Promise<boolean>;
  toast(toast: CallToast): void;
  log(text: string): void;
}
