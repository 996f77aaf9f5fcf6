/*
 * Carries a single call from its start or invitation to its end. Events from the user, the timers,
 * the room and the server enter through `dispatch`, where `reduceCall` gives the next state and
 * the effects to carry out. Some effects run at once, the others one by one in a promise queue,
 * and their outcome returns as further events. The call may end during any wait, so queued steps
 * look at `ended` again before going on. `startOutgoing` or `receiveInvite` has to come first, as
 * the queue needs the invitation they store.
 */
import { readErrCode } from '@/api/errorText';
import type { RoomCredentials } from './callApi';
import type { CallEffect, CallEvent, CallRefusal, CallTimer, CallUserMessage } from './callEvents';
import { orderCallEffects, reduceCall } from './callMachine';
import type { CallPorts, TimerHandle } from './callPorts';
import { buildCallInvitation, type CallInvitation, signalPeerOf } from './callSignals';
import { type CallMachineState, type CallMediaType, type CallPeer, initialCallMachineState } from './callState';
import { callEndToast, callMessageToast } from './callTexts';

/**
 * `alreadyRinging` is also found in `REFUSALS`: it first raises the question whether both call
 * each other. `notPeersFriend` is not, as it matters when the invitation is sent, not at
 * registration.
 */
const CALL_ERROR_CODES = { alreadyRinging: 20604, takenByOtherDevice: 20605, notPeersFriend: 1303 } as const;
/**
 * A code in this table is final, and registration is not tried again after it.
 */
const REFUSALS: Readonly<Record<number, CallRefusal>> = { 20602: 'notFriend', 1302: 'blocked', 20604: 'busy' };
/**
 * Two waits allow three attempts; the failure of the third is passed on.
 */
const CALL_REGISTER_RETRY_DELAYS_MS = [500, 1000];

interface ControllerInit {
  selfUserID: string;
  platformID: number;
}

type EffectOf<K extends CallEffect['kind']> = Extract<CallEffect, { kind: K }>;

/** These wait for one another; all others happen at once. */
const CALL_QUEUED_EFFECTS = [
  'registerCall',
  'reportFinish',
  'sendSignal',
  'fetchToken',
  'joinRoom',
  'applyMic',
  'applySpeaker',
  'applyCamera',
  'flipCamera',
] as const;
/**
 * Both the type and the check at run time come from the list above. A kind added there leaves
 * `runNow` and needs a case in `runQueued`.
 */
type QueuedEffect = EffectOf<(typeof CALL_QUEUED_EFFECTS)[number]>;
const isQueued = (effect: CallEffect): effect is QueuedEffect =>
  (CALL_QUEUED_EFFECTS as readonly string[]).includes(effect.kind);

const TIMER_EVENTS = {
  ringOut: 'ringTimeout',
  ringIn: 'ringTimeout',
  tick: 'tick',
  peerReconnect: 'peerReconnectTimeout',
  localReconnect: 'localReconnectTimeout',
} as const satisfies Record<CallTimer, CallEvent['type']>;

/**
 * Prefers the message of an `Error`, then the error code, and otherwise turns the value itself
 * into text.
 */
const errorText = (error: unknown) => (error instanceof Error ? error.message : String(readErrCode(error) ?? error));

/** Runs one call: feeds its events to the state machine and carries out what that asks for. */
export class CallController {
  private machine: CallMachineState = initialCallMachineState;
  private invitation: CallInvitation | null = null;
  /**
   * Filled by `fetchToken` and read by `joinRoom`, which does nothing while it is null.
   */
  private auth: RoomCredentials | null = null;
  /**
   * The tail of the chain. `enqueue` catches every failure, so it does not reject and later
   * effects still get their turn.
   */
  private queue: Promise<void> = Promise.resolve();
  /**
   * Holds one entry per timer name at most, and remembers the sort of timer because each has its
   * own function to clear it.
   */
  private readonly timers = new Map<CallTimer, { handle: TimerHandle; isInterval: boolean }>();
  private readonly listeners = new Set<(state: CallMachineState) => void>();
  private unsubscribeRoom: (() => void) | null = null;
  private disposed = false;
  private missedWhileBusy = false;
  /** the refused call meets one that comes from the callee, and rings in its place */
  private isCrossed = false;
  /** what the room was last told */
  private micInRoom: boolean | null = null;
  /** resolves when the call is over */
  private readonly over: Promise<void>;
  /**
   * Replaced in the constructor. The function given to a promise runs immediately, so the real one
   * is in place before any event can come.
   */
  private markOver = () => {};

  constructor(
    private readonly ports: CallPorts,
    private readonly init: ControllerInit,
  ) {
    this.over = new Promise((resolve) => {
      this.markOver = resolve;
    });
  }

  get state(): CallMachineState {
    return this.machine;
  }
  get callId(): string {
    return this.machine.ui.callId;
  }
  get ended(): boolean {
    return this.machine.ui.phase === 'ended';
  }
  /**
   * Not the opposite of `ended`: a controller that has not started yet is neither.
   */
  get busy(): boolean {
    return !this.ended && this.machine.ui.phase !== 'idle';
  }

  /** Called with the state after every accepted event; gives the remover. */
  subscribe(listener: (state: CallMachineState) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  startOutgoing(peer: CallPeer, callId: string, mediaType: CallMediaType): boolean {
    const { selfUserID: inviterUserID, platformID } = this.init;
    const facts = { inviterUserID, inviteeUserID: peer.userID, roomID: callId, mediaType, platformID };
    // Stored before the dispatch, because the effects that it queues read the invitation.
    this.invitation = buildCallInvitation(facts);
    return this.dispatch({ type: 'startCall', peer, callId, mediaType });
  }

  receiveInvite(invitation: CallInvitation, peer: CallPeer): boolean {
    this.invitation = invitation;
    const { roomID: callId, mediaType, inviterUserID } = invitation;
    return this.dispatch({ type: 'inviteReceived', peer, callId, mediaType, inviterUserID });
  }

  /** false when the call has no use for the event. */
  dispatch = (event: CallEvent): boolean => {
    if (this.disposed) return false;
    const { phase } = this.machine.ui;
    const { state, effects, accepted } = reduceCall(this.machine, event);
    if (!accepted) {
      this.ports.log(`call[${phase}] rejected ${event.type}`);
      return false;
    }
    // Set before the effects run, since these, and any event they cause in turn, read the state
    // from here.
    this.machine = state;
    for (const effect of orderCallEffects(effects)) {
      if (isQueued(effect)) this.enqueue(effect);
      else this.runNow(effect);
    }
    // Taken from this event's own result. A listener may dispatch again, and the comparisons below
    // must still speak of this step, so that the end is told once.
    const phaseNow = state.ui.phase;
    if (phaseNow === 'active' && phase !== 'active') this.catchUpMicrophone();
    // Releases whatever `unlessOver` still waits for, so that the signals about the end, queued
    // behind it, can go out.
    if (phaseNow === 'ended' && phase !== 'ended') this.markOver();
    // Iterates over a copy, so listeners may come or go during the round without changing it.
    for (const listener of [...this.listeners]) listener(state);
    if (phaseNow === 'ended' && phase !== 'ended') this.tellEnd();
    return true;
  };

  /** Ends the call where there is one; what is queued still runs, so that the other side and the server hear of it. */
  dispose(): void {
    if (this.disposed) return;
    // Has to precede the flag below, as `dispatch` refuses everything once that is set.
    if (this.busy) this.dispatch({ type: 'dispose' });
    this.disposed = true;
    // Covers a call that never started, where no dispatch has done it. Resolving a second time
    // changes nothing.
    this.markOver();
    for (const timer of [...this.timers.keys()]) this.stopTimer(timer);
    this.dropRoomEvents();
    this.listeners.clear();
  }

  /** Completes when everything queued so far has run. */
  idle = (): Promise<void> => this.queue;

  /** Somebody else called meanwhile. */
  noteDroppedBusy(): void {
    this.missedWhileBusy = true;
  }

  // What happens at once

  private runNow(effect: Exclude<CallEffect, QueuedEffect>): void {
    if (effect.kind === 'ring') this.ports.audio.ring(effect.mode);
    else if (effect.kind === 'startTimer') this.startTimer(effect.timer, effect.seconds * 1000);
    else if (effect.kind === 'stopTimer') this.stopTimer(effect.timer);
    else if (effect.kind === 'userMessage') this.tellUser(effect);
    else if (effect.kind === 'leaveRoom') this.leaveRoom();
    else this.ports.log(`call[${effect.phase}] ignored ${effect.event}`);
  }

  /** Nobody hears or sees anything more, however long the server takes to learn of the end. */
  private leaveRoom(): void {
    // Comes first, so that nothing the room reports while it disconnects returns as an event of
    // the call.
    this.dropRoomEvents();
    this.ports.room.disconnect().catch((error) => this.ports.log(`call room not left: ${errorText(error)}`));
  }

  private tellUser(message: CallUserMessage): void {
    // Remembered even if no toast is shown now, because `tellEnd` goes by it.
    if (message.message === 'droppedBusy') this.missedWhileBusy = true;
    const toast = this.isCrossed ? undefined : callMessageToast(message, this.machine.ui.role);
    if (toast) this.ports.toast(toast);
  }

  private startTimer(timer: CallTimer, ms: number): void {
    const { timers } = this.ports;
    // Starting a timer that already runs starts it afresh instead of adding a second one.
    this.stopTimer(timer);
    const isInterval = timer === 'tick';
    const run = () => {
      // Removed before the dispatch, as that event may start the same timer again. Removed
      // afterwards, the new entry would be lost and its timer could no longer be stopped.
      if (!isInterval) this.timers.delete(timer);
      this.dispatch({ type: TIMER_EVENTS[timer] });
    };
    const handle = isInterval ? timers.setInterval(run, ms) : timers.setTimeout(run, ms);
    this.timers.set(timer, { handle, isInterval });
  }

  private stopTimer(timer: CallTimer): void {
    const running = this.timers.get(timer);
    if (!running) return;
    this.timers.delete(timer);
    if (running.isInterval) this.ports.timers.clearInterval(running.handle);
    else this.ports.timers.clearTimeout(running.handle);
  }

  private tellEnd(): void {
    const { endReason, role } = this.machine.ui;
    // A missed caller takes precedence over the reason for the end; only one toast is shown.
    const toast = this.missedWhileBusy
      ? ({ key: 'uirCallDroppedBusy', tone: 'info' } as const)
      : callEndToast(endReason, role);
    if (toast) this.ports.toast(toast);
  }

  /** The room was joined while the other phone still rang: what was pressed meanwhile counts now. */
  private catchUpMicrophone(): void {
    const { micOn } = this.machine.ui.media;
    // Null means that no room has been told anything yet; joining will pass on the current value.
    // Joined with the microphone on and muted while it rang, true meets false and the switch is
    // queued; with equal values nothing is sent.
    if (this.micInRoom !== null && this.micInRoom !== micOn) this.enqueue({ kind: 'applyMic', on: micOn });
  }

  // What waits for its turn

  private enqueue(effect: QueuedEffect): void {
    // Each effect starts only after the one before has settled. The catch turns a failure into a
    // log entry, which keeps the chain going.
    this.queue = this.queue
      .then(async () => void (await this.runQueued(effect)))
      .catch((error) => this.ports.log(`call effect ${effect.kind} failed: ${errorText(error)}`));
  }

  private async runQueued(effect: QueuedEffect): Promise<unknown> {
    const { room } = this.ports;
    const isDeviceSwitch = effect.kind.startsWith('apply') || effect.kind === 'flipCamera';
    // Switching devices is pointless once the call is over. Signals and reports are not stopped
    // here, since the other side and the server must still learn of the end.
    if (isDeviceSwitch && this.ended) return;
    switch (effect.kind) {
      case 'registerCall':
        return this.registerCall();
      case 'reportFinish':
        return this.reportFinish(effect);
      case 'sendSignal':
        return this.sendSignal(effect);
      case 'fetchToken':
        return this.fetchToken();
      case 'joinRoom':
        return this.joinRoom();
      case 'applyMic':
        // Notes what is asked of the room, without waiting for it to succeed.
        this.micInRoom = effect.on;
        return room.applyMic(effect.on);
      case 'applySpeaker':
        return room.applySpeaker(effect.on);
      case 'applyCamera':
        if (effect.on && this.ports.permissions && !(await this.ports.permissions.ensureCam()))
          return this.denyCamera();
        return room.applyCamera(effect.on);
      case 'flipCamera':
        return room.flipCamera();
    }
  }

  private async registerCall(): Promise<void> {
    try {
      await this.registerWithRetries();
    } catch (error) {
      const code = readErrCode(error);
      if (code === CALL_ERROR_CODES.alreadyRinging) {
        // Asked before the dispatch below, because that already brings the message which
        // `isCrossed` silences. Without the port the answer counts as no.
        this.isCrossed = (await this.ports.isCalledByCallee?.()) ?? false;
      }
      this.ports.log(`call register failed: ${errorText(error)}`);
      // An error without a code looks up 0, which is not in the table, so the event carries no
      // particular refusal.
      this.dispatch({ type: 'registerFailed', refusal: REFUSALS[code ?? 0] });
      return;
    }
    // Stands outside the `try`, so that an error thrown while handling it is not mistaken for a
    // failed registration.
    this.dispatch({ type: 'registerOk' });
  }

  private async registerWithRetries(): Promise<void> {
    if (!this.invitation) throw new Error('no invitation');
    const { roomID, inviteeUserIDList, mediaType } = this.invitation;
    for (let attempt = 0; ; attempt += 1) {
      try {
        await this.ports.signaling.registerCall(roomID, inviteeUserIDList[0] ?? '', mediaType);
        return;
      } catch (error) {
        const code = readErrCode(error) ?? 0;
        const wait = CALL_REGISTER_RETRY_DELAYS_MS[attempt];
        // Gives up on a final refusal, when no wait is left, or when the call has ended. For a
        // code such as 500, attempt 0 waits 500 ms, attempt 1 waits 1000 ms, and attempt 2 finds
        // no entry and throws.
        if (code in REFUSALS || wait === undefined || this.ended) throw error;
        await this.ports.timers.sleep(wait);
      }
    }
  }

  private async reportFinish({ reason, durationSec }: EffectOf<'reportFinish'>): Promise<void> {
    if (!this.callId) return;
    await this.ports.signaling
      .reportFinish(this.callId, reason, durationSec)
      .catch((error) => this.ports.log(`call finish report failed: ${errorText(error)}`));
  }

  private async sendSignal({ signal, to, callId }: EffectOf<'sendSignal'>): Promise<void> {
    const { selfUserID } = this.init;
    const own = this.invitation;
    // An invitation whose call ended while it waited is not sent any more. Every other signal
    // still goes out, above all those that announce the end.
    if (!own || (signal === 'invite' && this.ended)) return;
    // A busy signal with `to` answers a third person while this call goes on, so the invitation is
    // rewritten as theirs. If alice talks in c1 and carol calls her in c2, it names carol as
    // inviter, alice as invitee and c2 as room.
    const invitation =
      signal === 'busy' && to
        ? { ...own, inviterUserID: to, inviteeUserIDList: [selfUserID], roomID: callId ?? own.roomID }
        : own;
    try {
      await this.ports.signaling.send(signal, invitation, to ?? signalPeerOf(signal, invitation, selfUserID));
    } catch (error) {
      this.ports.log(`call signal ${signal} failed: ${errorText(error)}`);
      // It rings nowhere; unless only the answer was lost.
      if (signal !== 'invite' || this.machine.ui.isAnswered || !this.dispatch({ type: 'cancel' })) return;
      // Reached only if the failed invitation has really cancelled the call, so the reason is told
      // once and not after another end.
      const isFriend = readErrCode(error) !== CALL_ERROR_CODES.notPeersFriend;
      this.ports.toast({ key: isFriend ? 'callRegisterFailedHint' : 'uirCallNotFriend', tone: 'error' });
    }
  }

  private async fetchToken(): Promise<void> {
    if (this.ended) return;
    try {
      // If the call ends before the token arrives, the race gives undefined, which is stored as
      // null.
      this.auth = (await this.unlessOver(this.ports.signaling.getToken(this.callId, this.init.selfUserID))) ?? null;
    } catch (error) {
      this.ports.log(`call token failed: ${errorText(error)}`);
      // Another device of the same user was quicker. That is no fault of the connection and gets
      // an event of its own.
      const isTaken = readErrCode(error) === CALL_ERROR_CODES.takenByOtherDevice;
      if (isTaken) this.dispatch({ type: 'takenByOtherDevice' });
      else this.dispatch({ type: 'roomDisconnected', stage: 'token', error: errorText(error) });
    }
  }

  private async joinRoom(): Promise<void> {
    const { auth } = this;
    // After a failed token there is nothing to join with; `fetchToken` has already reported it.
    if (this.ended || !auth) return;
    const { room } = this.ports;
    // Subscribed before the questions and the connecting, so that nothing the room reports
    // meanwhile is missed. The phase is passed as a function because it changes later.
    this.unsubscribeRoom ??= room.subscribe(this.hearRoom, () => this.machine.ui.phase);
    if (!(await this.gateMedia(this.machine.ui.media.camOn))) return;
    // Read only after the permissions: a refused camera has switched `camOn` off by then, and the
    // user may have muted while the question was open.
    const { micOn, camOn, speakerOn } = this.machine.ui.media;
    // Set before connecting, so that a change made in the meantime shows up as a difference in
    // `catchUpMicrophone`.
    this.micInRoom = micOn;
    try {
      await this.unlessOver(room.connect(auth, { micOn, camOn, speakerOn }));
    } catch (error) {
      this.ports.log(`call room connect failed: ${errorText(error)}`);
      this.dispatch({ type: 'roomDisconnected', stage: 'room', error: errorText(error) });
    }
  }

  /** A camera that fails in the room, such as one that another app uses, is no silent matter either. */
  private readonly hearRoom = (event: CallEvent): void => {
    // Takes the way through `denyCamera`, which also shows the toast; a bare dispatch would only
    // change the state.
    if (event.type === 'camPermissionDenied') this.denyCamera();
    else this.dispatch(event);
  };

  private dropRoomEvents(): void {
    this.unsubscribeRoom?.();
    this.unsubscribeRoom = null;
  }

  /** An open question or a silent server must not hold back the signal that the call is over. */
  private unlessOver = <T>(pending: Promise<T>): Promise<T | undefined> =>
    Promise.race([pending, this.over.then(() => undefined)]);

  /**
   * Tells whether the room may be connected. False means that the call has ended, either during a
   * question or because of the refused microphone; a refused camera alone does not prevent it.
   */
  private async gateMedia(wantsCamera: boolean): Promise<boolean> {
    const { permissions } = this.ports;
    if (!permissions) return true;
    if (this.invitation?.inviterUserID === this.init.selfUserID && permissions.beforeOutgoingMedia) {
      // Applies to the caller only. A failure here is swallowed, since the questions that count
      // follow.
      await this.unlessOver(permissions.beforeOutgoingMedia().catch(() => undefined));
      if (this.ended) return false;
    }
    const hasMicrophone = await this.unlessOver(permissions.ensureMic());
    // Must come before the check of the answer: if the call ends first, the race gives undefined,
    // which would otherwise pass for a refused microphone.
    if (this.ended) return false;
    if (!hasMicrophone) {
      this.ports.toast({ key: 'uirCallMicPermission', tone: 'error' });
      this.dispatch({ type: 'micPermissionDenied' });
      permissions.onMicDenied();
      return false;
    }
    // Compares with false exactly, because undefined means that the call ended before an answer
    // came, not that the camera was refused.
    if (wantsCamera && (await this.unlessOver(permissions.ensureCam())) === false) this.denyCamera();
    return !this.ended;
  }

  /** The call goes on by voice. */
  private denyCamera(): void {
    // A camera may fail after the call is over, and then there is nothing left to tell.
    if (this.ended) return;
    this.ports.toast({ key: 'uirCallCamPermission', tone: 'info' });
    this.dispatch({ type: 'camPermissionDenied' });
  }
}
