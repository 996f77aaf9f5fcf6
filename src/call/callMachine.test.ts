/*
 * Feeds event lists to the call reducer and compares the state and effects it returns, without
 * timers, signals or a media room. Each test first walks a fresh state into a starting phase along
 * the event paths in WAYS, then sends the event under test. Effects are put in order and shortened
 * to strings, so an expectation covers which effects come out and in which sequence. The table
 * covers the ways a call ends; the tests after it cover refused and late events, a second
 * invitation, lost connections and the microphone.
 */
import { expect, test } from 'vitest';
import type { CallEffect, CallEvent } from './callEvents';
import { orderCallEffects, reduceCall } from './callMachine';
import { type CallMachineState, type CallPhase, initialCallMachineState } from './callState';

const peer = { userID: 'ben', nickname: 'Ben', faceURL: '' };
/**
 * Shares callId c1 with the outgoing calls in WAYS, so the test with a second invitation has to
 * set another id.
 */
const invite: CallEvent = { type: 'inviteReceived', peer, callId: 'c1', mediaType: 'video', inviterUserID: 'ben' };

/** The way into each phase. */
const WAYS: Record<Exclude<CallPhase, 'idle' | 'ended'>, CallEvent[]> = {
  dialing: [{ type: 'startCall', peer, callId: 'c1', mediaType: 'audio' }],
  ringingOut: [{ type: 'startCall', peer, callId: 'c1', mediaType: 'audio' }, { type: 'registerOk' }],
  ringingIn: [invite],
  connecting: [invite, { type: 'accept' }],
  active: [
    { type: 'startCall', peer, callId: 'c1', mediaType: 'audio' },
    { type: 'registerOk' },
    { type: 'peerJoined' },
    { type: 'tick' },
  ],
};

/**
 * Each event works on the state the one before left. The effects are not collected: the result
 * holds those of the last event only.
 */
const run = (events: CallEvent[], from: CallMachineState = initialCallMachineState) =>
  events.reduce((step, event) => reduceCall(step.state, event), {
    state: from,
    effects: [] as CallEffect[],
    accepted: true,
  });
/**
 * Drops the effects of the way in, so a test sees just what its own event causes.
 */
const inPhase = (phase: keyof typeof WAYS) => run(WAYS[phase]).state;

/** An effect in short: "sendSignal cancel", "stopTimer tick". */
const brief = (effects: CallEffect[]) =>
  orderCallEffects(effects).map((effect) => {
    // Relies on property order: the first value after kind becomes the detail. A userMessage
    // therefore shows its message and not its args, and reportFinish its reason without the
    // duration.
    const { kind, ...rest } = effect;
    const [detail] = Object.values(rest);
    return detail === undefined ? kind : `${kind} ${detail}`;
  });

// Columns: name, phase before the event, event, expected endReason, expected effects in order.
// Effects of leaving the phase come first, then signal, report and user message, with leaveRoom
// last. The first row expects nothing at all, because giving up in dialing neither signals nor
// reports and no room is left.
test.each<[string, keyof typeof WAYS, CallEvent, string, string[]]>([
  ['cancel before it is registered', 'dialing', { type: 'cancel' }, 'cancelled', []],
  [
    'cancel while it rings',
    'ringingOut',
    { type: 'cancel' },
    'cancelled',
    ['ring off', 'stopTimer ringOut', 'sendSignal cancel', 'reportFinish cancelled', 'leaveRoom'],
  ],
  [
    'nobody answers',
    'ringingOut',
    { type: 'ringTimeout' },
    'missed',
    ['ring off', 'stopTimer ringOut', 'sendSignal cancel', 'reportFinish missed', 'leaveRoom'],
  ],
  [
    'not answered here',
    'ringingIn',
    { type: 'ringTimeout' },
    'missed',
    ['ring off', 'stopTimer ringIn', 'reportFinish missed'],
  ],
  [
    'decline',
    'ringingIn',
    { type: 'reject' },
    'rejected',
    ['ring off', 'stopTimer ringIn', 'sendSignal reject', 'reportFinish rejected'],
  ],
  [
    'the page goes while it rings',
    'ringingIn',
    { type: 'dispose' },
    'rejected',
    ['ring off', 'stopTimer ringIn', 'sendSignal reject'],
  ],
  [
    'give up while connecting',
    'connecting',
    { type: 'cancel' },
    'rejected',
    ['sendSignal reject', 'reportFinish rejected', 'leaveRoom'],
  ],
  [
    'the room cannot be joined',
    'connecting',
    { type: 'roomDisconnected', stage: 'room' },
    'networkError',
    ['reportFinish missed', 'userMessage connectFailed', 'leaveRoom'],
  ],
  [
    'answered, but out of reach',
    'ringingOut',
    { type: 'peerUnreachable' },
    'networkError',
    ['ring off', 'stopTimer ringOut', 'reportFinish missed', 'userMessage connectFailed', 'leaveRoom'],
  ],
  [
    'no microphone',
    'ringingOut',
    { type: 'micPermissionDenied' },
    'permissionDenied',
    ['ring off', 'stopTimer ringOut', 'sendSignal cancel', 'reportFinish cancelled', 'leaveRoom'],
  ],
  [
    'hang up',
    'active',
    { type: 'hangUp' },
    'ended',
    [
      'stopTimer tick',
      'stopTimer peerReconnect',
      'stopTimer localReconnect',
      'sendSignal hangUp',
      'reportFinish ended',
      'leaveRoom',
    ],
  ],
  [
    'the room drops',
    'active',
    { type: 'roomDisconnected', stage: 'room' },
    'disconnected',
    ['stopTimer tick', 'stopTimer peerReconnect', 'stopTimer localReconnect', 'reportFinish ended', 'leaveRoom'],
  ],
])('%s', (_, phase, event, endReason, effects) => {
  const { state, effects: found } = reduceCall(inPhase(phase), event);
  // Only the named fields are compared; reconnect has to be back at none after any end.
  expect(state.ui).toMatchObject({ phase: 'ended', endReason, reconnect: 'none' });
  expect(brief(found)).toEqual(effects);
});

test('commands that make no sense are refused, late news is only logged', () => {
  const active = inPhase('active');
  expect(reduceCall(active, { type: 'accept' })).toEqual({ state: active, effects: [], accepted: false });
  const late = reduceCall(active, { type: 'peerCancelled' });
  // Identity, not just equality: a late event must hand back the very same state object.
  expect(late.state).toBe(active);
  expect(brief(late.effects)).toEqual(['logIgnored peerCancelled']);
});

test('a second invitation is answered with "busy" and leaves the call alone', () => {
  const other: CallEvent = { ...invite, callId: 'c2', inviterUserID: 'chen' } as CallEvent;
  const { state, effects } = reduceCall(inPhase('active'), other);
  expect(state.ui).toMatchObject({ phase: 'active', callId: 'c1' });
  // The busy signal needs the caller and id of the second call. It is read at index 0, so it must
  // also precede the droppedBusy message.
  expect(effects[0]).toEqual({ kind: 'sendSignal', signal: 'busy', to: 'chen', callId: 'c2' });
});

test('of two lost connections the own one is named', () => {
  // Both flags are set now. Clearing the local one uncovers the peer's, which is still down, and
  // only peerRejoined brings none.
  const states = run([{ type: 'peerLeft' }, { type: 'roomReconnecting' }], inPhase('active')).state;
  expect(states.ui.reconnect).toBe('local');
  const own = reduceCall(states, { type: 'roomReconnected' }).state;
  expect(own.ui.reconnect).toBe('peer');
  expect(reduceCall(own, { type: 'peerRejoined' }).state.ui.reconnect).toBe('none');
});

test('a call goes on without a microphone, says so, and can try it again', () => {
  const mute = reduceCall(inPhase('active'), { type: 'micFailed', failure: 'no-device' });
  expect(mute.state.ui).toMatchObject({ phase: 'active', media: { micOn: false } });
  expect(brief(mute.effects)).toEqual(['userMessage micFailed']);
  // The failure left micOn at false, so the toggle turns it to true and asks for the microphone
  // again.
  expect(brief(reduceCall(mute.state, { type: 'toggleMic' }).effects)).toEqual(['applyMic true']);
});

test('"mute" while it rings reaches the room later, in a running call at once', () => {
  const early = reduceCall(inPhase('ringingOut'), { type: 'toggleMic' });
  expect(early.state.ui.media.micOn).toBe(false);
  // Only micOn remembers the choice while it rings; an applyMic effect here would come before the
  // call is active.
  expect(early.effects).toEqual([]);
  expect(brief(reduceCall(inPhase('active'), { type: 'toggleMic' }).effects)).toEqual(['applyMic false']);
});
