/*
 * Turns one event and the present call state into a new state and a list of effects, and carries
 * out none of them itself. reduceCall asks the transition table what the event means in the
 * current phase, lets the matching rule change a Step, and then adds the effects of leaving the
 * old phase and entering the new one. A Step gathers state copies and effects while a rule runs;
 * the phase itself changes only after the rule. The returned effects are not yet in sending order:
 * orderCallEffects moves the finish report behind the last signal.
 */
import type { CallEffect, CallEvent, CallEventType, CallSignal, CallUserMessage, RingMode } from './callEvents';
import {
  CALL_BUSY_STATES,
  CALL_TIMEOUTS,
  type CallEndReason,
  type CallFinishReason,
  type CallMachineState,
  type CallMedia,
  type CallPhase,
  type CallUi,
  clamp01,
  initialCallMedia,
} from './callState';
import { callTransition } from './callTransitions';

interface CallStep {
  state: CallMachineState;
  effects: CallEffect[];
  /** false: the command is not available now, and nothing happened */
  accepted: boolean;
}

const { ringTimeoutSeconds, reconnectTimeoutSeconds } = CALL_TIMEOUTS;

const ring = (mode: RingMode): CallEffect => ({ kind: 'ring', mode });
const signal = (kind: CallSignal): CallEffect => ({ kind: 'sendSignal', signal: kind });
const tell = (message: CallUserMessage): CallEffect => ({ kind: 'userMessage', ...message });

/**
 * Added only when the phase changes, not when an event stays in it. Active stops both reconnect
 * timers whether or not they run, so no timeout outlives the call. These arrays are shared by all
 * calls and must be copied, never pushed to.
 */
const LEAVE_EFFECTS: Partial<Record<CallPhase, CallEffect[]>> = {
  ringingOut: [ring('off'), { kind: 'stopTimer', timer: 'ringOut' }],
  ringingIn: [ring('off'), { kind: 'stopTimer', timer: 'ringIn' }],
  active: [
    { kind: 'stopTimer', timer: 'tick' },
    { kind: 'stopTimer', timer: 'peerReconnect' },
    { kind: 'stopTimer', timer: 'localReconnect' },
  ],
};

/**
 * The tick interval has to stay at one second, because each tick event adds exactly 1 to
 * durationSec.
 */
const ENTER_EFFECTS: Partial<Record<CallPhase, CallEffect[]>> = {
  ringingOut: [ring('outgoing'), { kind: 'startTimer', timer: 'ringOut', seconds: ringTimeoutSeconds }],
  ringingIn: [ring('incoming'), { kind: 'startTimer', timer: 'ringIn', seconds: ringTimeoutSeconds }],
  active: [{ kind: 'startTimer', timer: 'tick', seconds: 1 }],
};

/** One event at work: the state it leaves behind and what it asks for. */
class Step {
  readonly effects: CallEffect[] = [];

  /**
   * The setters replace this state by a copy and leave the object passed in untouched, which
   * callers may still hold.
   */
  constructor(public state: CallMachineState) {}

  /**
   * The merge is shallow: a partial media object given here would wipe its other fields, which is
   * why setMedia exists.
   */
  setUi(change: Partial<CallUi>): void {
    this.state = { ...this.state, ui: { ...this.state.ui, ...change } };
  }

  setMedia(change: Partial<CallMedia>): void {
    this.setUi({ media: { ...this.state.ui.media, ...change } });
  }

  /**
   * Both flags are kept although only one shows, the local one first. With both down reconnect is
   * local; once localDown clears it becomes peer rather than none.
   */
  setDown(change: { localDown?: boolean; peerDown?: boolean }): void {
    this.state = { ...this.state, ...change };
    const { localDown, peerDown } = this.state;
    this.setUi({ reconnect: localDown ? 'local' : peerDown ? 'peer' : 'none' });
  }

  /**
   * Leaves the phase alone, which reduceCall sets afterwards. A second call replaces the endReason
   * of the first.
   */
  end(endReason: CallEndReason): void {
    this.state = { ...this.state, localDown: false, peerDown: false };
    this.setUi({ endReason, reconnect: 'none' });
  }

  /** The end is reported once. */
  finish(reason: CallFinishReason): void {
    // The first reason wins; later calls in the same call add no second report.
    if (this.state.finished) return;
    this.state = { ...this.state, finished: true };
    this.effects.push({ kind: 'reportFinish', reason, durationSec: this.state.ui.durationSec });
  }

  run(...effects: CallEffect[]): void {
    this.effects.push(...effects);
  }

  switchCamera(on: boolean): void {
    this.setMedia({ camOn: on });
    this.run({ kind: 'applyCamera', on });
  }

  /** How this side gives up a call that is not up yet, or hangs up. */
  giveUp(phase: CallPhase): void {
    // The invite goes out only with registerOk, so at this point there is nobody to signal and
    // nothing to report.
    if (phase === 'dialing') {
      this.end('cancelled');
    } else if (phase === 'ringingOut') {
      this.end('cancelled');
      this.finish('cancelled');
      this.run(signal('cancel'));
    } else if (phase === 'active') {
      this.end('ended');
      this.finish('ended');
      this.run(signal('hangUp'));
    } else {
      // Covers the side that was called, while it rings and while it connects. A cancel in
      // connecting therefore ends as rejected and sends reject.
      this.end('rejected');
      this.finish('rejected');
      this.run(signal('reject'));
    }
  }

  leaveToOtherDevice(isAccepted: boolean): void {
    this.end('handledElsewhere');
    this.run(tell({ message: 'handledElsewhere', args: isAccepted }));
  }

  /**
   * While it still rings on the other side, that side needs a cancel. In connecting the loss is
   * reported as missed, and in active as ended, both without a signal.
   */
  loseRoom(phase: CallPhase, { stage, error }: Extract<CallEvent, { type: 'roomDisconnected' }>): void {
    this.end(phase === 'active' ? 'disconnected' : 'networkError');
    if (phase === 'ringingOut') {
      this.finish('cancelled');
      this.run(signal('cancel'));
    }
    if (phase === 'connecting') this.finish('missed');
    if (phase === 'active') this.finish('ended');
    if (stage === 'token') this.run(tell({ message: 'tokenFailed', args: error }));
    else if (error || phase !== 'active') this.run(tell({ message: 'connectFailed', args: error || 'room' }));
  }
}

/**
 * Ties each handler to the event shape of its key. An event without a rule, such as peerJoined,
 * can still change the phase.
 */
type Rules = {
  [T in CallEventType]?: (step: Step, event: Extract<CallEvent, { type: T }>, phase: CallPhase) => void;
};

/**
 * The phase decides the outcome, not which of the three commands was given.
 */
const giveUp = (step: Step, _: unknown, phase: CallPhase) => step.giveUp(phase);
/**
 * Sends no signal, unlike giveUp: the other side has hung up or has not come back in time.
 */
const endByPeer = (step: Step) => {
  step.end('ended');
  step.finish('ended');
};

/** What an event does beside the change of phase, which for some is all. */
const RULES: Rules = {
  startCall(step, { peer, callId, mediaType }) {
    step.setUi({ role: 'caller', peer, callId, mediaType, media: initialCallMedia(mediaType) });
    step.run({ kind: 'registerCall' });
  },
  // The invitation waits for the registration, and the token is asked for before the room is
  // joined.
  registerOk: (step) => step.run(signal('invite'), { kind: 'fetchToken' }, { kind: 'joinRoom' }),
  registerFailed(step, { refusal }) {
    step.end('registerFailed');
    step.run(tell({ message: 'registerFailed', args: refusal }));
  },
  inviteReceived(step, { peer, callId, mediaType, inviterUserID }, phase) {
    if (phase === 'idle') {
      const media = { ...initialCallMedia(mediaType), localPreview: mediaType === 'video' };
      step.setUi({ role: 'callee', peer, callId, mediaType, media });
    } else {
      // Without to and callId the signal would go to the peer of the running call instead of the
      // second caller.
      const busy: CallEffect = { kind: 'sendSignal', signal: 'busy', to: inviterUserID, callId };
      step.run(busy, tell({ message: 'droppedBusy' }));
    }
  },
  accept: (step) => step.run(signal('accept'), { kind: 'fetchToken' }, { kind: 'joinRoom' }),
  reject: giveUp,
  cancel: giveUp,
  hangUp: giveUp,

  peerAccepted(step) {
    step.setUi({ isAnswered: true });
    // whoever answers in the last moment has time to arrive
    step.run(ring('off'), { kind: 'startTimer', timer: 'ringOut', seconds: ringTimeoutSeconds });
  },
  peerRejected(step) {
    step.end('rejected');
    step.finish('rejected');
  },
  // Ends without a finish report, unlike a rejection or a busy answer.
  peerCancelled: (step) => step.end('cancelled'),
  peerHangUp: endByPeer,
  peerBusy(step) {
    step.end('busy');
    step.finish('busy');
  },
  handledElsewhere: (step, { accepted }) => step.leaveToOtherDevice(accepted),
  takenByOtherDevice: (step) => step.leaveToOtherDevice(true),

  peerLeft(step) {
    step.setDown({ peerDown: true });
    step.run({ kind: 'startTimer', timer: 'peerReconnect', seconds: reconnectTimeoutSeconds });
  },
  peerRejoined(step) {
    step.setDown({ peerDown: false });
    step.run({ kind: 'stopTimer', timer: 'peerReconnect' });
  },
  peerUnreachable(step) {
    step.end('networkError');
    step.finish('missed');
    step.run(tell({ message: 'connectFailed', args: 'unreachable' }));
  },
  roomReconnecting(step) {
    step.setDown({ localDown: true });
    step.run({ kind: 'startTimer', timer: 'localReconnect', seconds: reconnectTimeoutSeconds });
  },
  roomReconnected(step) {
    step.setDown({ localDown: false });
    step.run({ kind: 'stopTimer', timer: 'localReconnect' });
  },
  roomDisconnected: (step, event, phase) => step.loseRoom(phase, event),
  peerReconnectTimeout: endByPeer,
  // The person sees disconnected, while the report says ended, as for any call that was up.
  localReconnectTimeout(step) {
    step.end('disconnected');
    step.finish('ended');
  },
  ringTimeout(step, _, phase) {
    step.end('missed');
    step.finish('missed');
    // Only the caller has to stop the ringing elsewhere; a callee whose time runs out sends
    // nothing.
    if (phase === 'ringingOut') step.run(signal('cancel'));
  },
  tick: (step) => step.setUi({ durationSec: step.state.ui.durationSec + 1 }),

  toggleMic(step, _, phase) {
    const on = !step.state.ui.media.micOn;
    step.setMedia({ micOn: on });
    // Before the call is active the choice is only kept in micOn. The speaker has no such
    // condition and is applied at once.
    if (phase === 'active') step.run({ kind: 'applyMic', on });
  },
  toggleSpeaker(step) {
    const on = !step.state.ui.media.speakerOn;
    step.setMedia({ speakerOn: on });
    step.run({ kind: 'applySpeaker', on });
  },
  toggleCamera: (step) => step.switchCamera(!step.state.ui.media.camOn),
  upgradeToVideo: (step) => step.switchCamera(true),
  flipCamera(step) {
    step.setMedia({ frontCamera: !step.state.ui.media.frontCamera });
    step.run({ kind: 'flipCamera' });
  },
  remoteCamChanged(step, { on }) {
    // An unchanged value leaves the state object as it is, so no new copy is made for it.
    if (on !== step.state.ui.media.remoteCamOn) step.setMedia({ remoteCamOn: on });
  },
  minimize: (step) => step.setUi({ window: 'minimized' }),
  restore: (step) => step.setUi({ window: 'full' }),
  moveWindow: (step, { offset }) => step.setUi({ windowOffset: { x: clamp01(offset.x), y: clamp01(offset.y) } }),
  swapVideos: (step) => step.setUi({ smallIsRemote: !step.state.ui.smallIsRemote }),

  micPermissionDenied(step, _, phase) {
    // The order matters: giveUp picks report and signal by phase and sets its own endReason, which
    // the next line replaces. From ringingOut the report and signal say cancelled and cancel,
    // while the person sees permissionDenied.
    step.giveUp(phase);
    step.end('permissionDenied');
  },
  micFailed(step, { failure }) {
    step.setMedia({ micOn: false });
    step.run(tell({ message: 'micFailed', args: failure }));
  },
  peerMute: (step) => step.run(tell({ message: 'peerMute' })),
  camPermissionDenied: (step) => step.setMedia({ camOn: false }),
  dispose(step, _, phase) {
    // A ringing call is declined without a finish report here, which giveUp would add.
    if (phase !== 'ringingIn') return step.giveUp(phase);
    step.end('rejected');
    step.run(signal('reject'));
  },
};

/** What one event makes of a call. Pure: the controller carries the effects out. */
export function reduceCall(state: CallMachineState, event: CallEvent): CallStep {
  // Read before the rule runs: rules and leave effects both work with the phase the event arrived
  // in.
  const { phase } = state.ui;
  const transition = callTransition(event.type, phase);
  if (transition.kind === 'rejected') return { state, effects: [], accepted: false };
  if (transition.kind === 'ignored') {
    return { state, effects: [{ kind: 'logIgnored', event: event.type, phase }], accepted: true };
  }
  const step = new Step(state);
  // The lookup loses the link between key and event type, so the cast restores a callable type. It
  // holds because the key is the type of the very event passed on.
  const rule = RULES[event.type] as ((step: Step, event: CallEvent, phase: CallPhase) => void) | undefined;
  rule?.(step, event, phase);
  if (transition.kind === 'stay') {
    return { state: step.state, effects: step.effects, accepted: true };
  }
  const { to } = transition;
  step.setUi({ phase: to });
  // Old timers and ringing stop before new ones start, and the rule's own effects follow.
  const effects = [...(LEAVE_EFFECTS[phase] ?? []), ...(ENTER_EFFECTS[to] ?? []), ...step.effects];
  // Stands last, so signal and report are listed before the room is left.
  if (to === 'ended' && CALL_BUSY_STATES.includes(phase)) effects.push({ kind: 'leaveRoom' });
  return { state: step.state, effects, accepted: true };
}

/** The other side hears of the end before the server does. */
export function orderCallEffects(effects: CallEffect[]): CallEffect[] {
  const report = effects.findIndex(({ kind }) => kind === 'reportFinish');
  const lastSignal = effects.findLastIndex(({ kind }) => kind === 'sendSignal');
  const moved = effects[report];
  // With no report the index is -1 and moved is undefined; with no signal lastSignal is -1 and
  // lies below the report. Both cases keep the list as it is.
  if (!moved || lastSignal < report) return effects;
  // For ring, stopTimer, reportFinish, sendSignal, leaveRoom the report is at 2 and the signal at
  // 3. The slices give ring and stopTimer, then sendSignal, then the report, then leaveRoom.
  return [
    ...effects.slice(0, report),
    ...effects.slice(report + 1, lastSignal + 1),
    moved,
    ...effects.slice(lastSignal + 1),
  ];
}
