/*
 * Drives the real `CallController`, and through it the real state machine, against ports that only
 * write down what they are asked. Signals, room calls and toasts all land in the one list `done`,
 * so the tests can check their order across all ports. Time is faked: `settle` lets the queued
 * promises run, and longer steps let the call's clock tick.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CallController } from './callController';
import type { CallPermissions, CallPorts } from './callPorts';

const ben = { userID: 'ben', nickname: 'Ben', faceURL: '' };
/**
 * Rejects with a plain object that carries `errCode`, the way in which the controller learns why a
 * request failed.
 */
const refusal = (errCode: number) => Promise.reject({ errCode });

// Needed by every test: the call's timers must advance on demand, and `vi.getTimerCount` counts
// faked timers only.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A call from alice to ben against ports that write down what they are asked. */
function makeCall(permissions: Partial<CallPermissions> = {}, more: Partial<CallPorts> = {}) {
  const done: string[] = [];
  // Writes at the moment of the call, not on completion, so `done` shows the order in which
  // requests were started.
  const note = (text: string) => {
    done.push(text);
    return Promise.resolve();
  };
  // `registerCall` and `send` are mocks so that a test can let single calls fail. A replaced call
  // does not go through `note` and leaves no entry.
  const signaling: CallPorts['signaling'] = {
    registerCall: vi.fn(() => note('register')),
    reportFinish: (_, reason) => note(`report ${reason}`),
    getToken: () => note('token').then(() => ({ serverUrl: '/room', token: 't', iceServers: [] })),
    send: vi.fn((signal) => note(`send ${signal}`)),
  };
  const controller = new CallController(
    {
      signaling,
      room: {
        subscribe: () => () => {},
        connect: (_, { micOn, camOn }) => note(`connect mic=${micOn} cam=${camOn}`),
        applyMic: (on) => note(`mic ${on}`),
        applySpeaker: (on) => note(`speaker ${on}`),
        applyCamera: (on) => note(`camera ${on}`),
        flipCamera: () => note('flip'),
        disconnect: () => note('leave'),
      },
      audio: { ring: () => {} },
      timers: {
        setTimeout: (task, ms) => setTimeout(task, ms),
        clearTimeout: (handle) => clearTimeout(handle),
        setInterval: (task, ms) => setInterval(task, ms),
        clearInterval: (handle) => clearInterval(handle),
        // Resolves at once and merely notes the length, so the waits between attempts appear in
        // `done` without costing time.
        sleep: (ms) => note(`wait ${ms}`),
      },
      permissions: { ensureMic: async () => true, ensureCam: async () => true, onMicDenied: () => {}, ...permissions },
      // Toasts are listed by their bare key, between the requests.
      toast: ({ key }) => void done.push(key),
      log: () => {},
      ...more,
    },
    { selfUserID: 'alice', platformID: 5 },
  );
  // One millisecond is enough for the promise chains to run, yet too short for the clock of the
  // call to tick.
  return { controller, done, signaling, settle: () => vi.advanceTimersByTimeAsync(1) };
}

test('an outgoing call goes its way, and what was muted while it rang stays muted', async () => {
  const { controller, done, settle } = makeCall();
  controller.startOutgoing(ben, 'c1', 'audio');
  await settle();
  // The room is joined while the other phone still rings, which is why muting at that time needs
  // care.
  expect(done).toEqual(['register', 'send invite', 'token', 'connect mic=true cam=false']);
  controller.dispatch({ type: 'toggleMic' });
  expect(done).toHaveLength(4);
  controller.dispatch({ type: 'peerJoined' });
  // 2100 ms hold two full ticks, at 1000 and at 2000, so the duration is 2.
  await vi.advanceTimersByTimeAsync(2100);
  expect(controller.state.ui.durationSec).toBe(2);
  controller.dispatch({ type: 'hangUp' });
  await settle();
  // `mic false` comes only after the peer has joined. On hanging up, leaving and the toast come
  // first, because they do not wait in the queue as the signal and the report do.
  expect(done.slice(4)).toEqual(['mic false', 'leave', 'uirCallEnded', 'send hangUp', 'report ended']);
  expect(vi.getTimerCount()).toBe(0);
});

// The codes are handed out one per attempt. The first three are final and bring a text without any
// wait; 500 is tried again after 500 and 1000 ms, so three failures use up all attempts, while
// after two the third gets through.
test.each([
  ['not a friend', [20602], ['uirCallNotFriend']],
  ['blocked by a friend', [1302], ['callFail']],
  ['somebody else rings there', [20604], ['uirCallPeerBusy']],
  ['a server in trouble', [500, 500, 500], ['wait 500', 'wait 1000', 'callRegisterFailedHint']],
  ['a server that recovers', [500, 500], ['wait 500', 'wait 1000', 'register', 'send invite']],
])('registration: %s', async (_, codes, expected) => {
  const { controller, done, signaling, settle } = makeCall();
  for (const code of codes) vi.mocked(signaling.registerCall).mockImplementationOnce(() => refusal(code));
  controller.startOutgoing(ben, 'c1', 'audio');
  await settle();
  expect(done.slice(0, expected.length)).toEqual(expected);
  // A row that expects `register` is one in which the call goes on; in all others it has ended.
  expect(controller.ended).toBe(!expected.includes('register'));
});

test('who is called by the very person they call reads of no failure', async () => {
  // The code alone would read as "busy". As the callee is calling too, the controller stays
  // silent, and `done` remains empty.
  const { controller, done, signaling, settle } = makeCall({}, { isCalledByCallee: async () => true });
  vi.mocked(signaling.registerCall).mockImplementationOnce(() => refusal(20604));
  controller.startOutgoing(ben, 'c1', 'audio');
  await settle();
  expect(controller.state.ui.endReason).toBe('registerFailed');
  expect(done).toEqual([]);
});

test('whoever hangs up is heard no more, however silent the server is', async () => {
  const { controller, done, signaling, settle } = makeCall();
  controller.startOutgoing(ben, 'c1', 'video');
  await settle();
  controller.dispatch({ type: 'peerJoined' });
  // From here on no signal completes, so whatever waits behind one in the queue never gets its
  // turn.
  vi.mocked(signaling.send).mockImplementation(() => new Promise(() => {}));
  controller.dispatch({ type: 'toggleMic' });
  controller.dispatch({ type: 'hangUp' });
  // Checked before `settle`: leaving has to happen within `dispatch` itself.
  expect(done).toContain('leave');
  await settle();
  // The switch was queued before the end but its turn came after it, so it is dropped.
  expect(done).not.toContain('mic false');
});

test('"cancel" does not wait for an open question of the browser', async () => {
  // A question that is never answered. Joining the room waits for it, and `cancel` is queued
  // behind that.
  const { controller, done, settle } = makeCall({ ensureMic: () => new Promise(() => {}) });
  controller.startOutgoing(ben, 'c1', 'audio');
  await settle();
  controller.dispatch({ type: 'cancel' });
  await settle();
  expect(done).toEqual(['register', 'send invite', 'token', 'leave', 'send cancel', 'report cancelled']);
});

test('of two devices that accept, the slower one reads that the other has the call', async () => {
  const getToken = () => refusal(20605);
  const { controller, done, signaling, settle } = makeCall();
  // Replacing the method works after construction because the controller keeps this very object
  // and looks the method up on each call.
  signaling.getToken = getToken;
  const facts = { inviteeUserIDList: ['alice'], groupID: '', timeout: 60, sessionType: 1, platformID: 5 };
  controller.receiveInvite({ ...facts, inviterUserID: 'ben', roomID: 'c1', mediaType: 'audio' }, ben);
  controller.dispatch({ type: 'accept' });
  await settle();
  // No signal and no report follow the refusal, for the call lives on at the other device.
  expect(done).toEqual(['send accept', 'otherCallAnswered', 'leave']);
});

test('a refused microphone ends the call before it is heard, a refused camera makes it a voice call', async () => {
  const silent = makeCall({ ensureMic: async () => false });
  silent.controller.startOutgoing(ben, 'c1', 'video');
  await silent.settle();
  expect(silent.controller.state.ui.endReason).toBe('permissionDenied');
  expect(silent.done).toContain('uirCallMicPermission');
  // Joined into one string, so that `connect` is found whatever its arguments are.
  expect(silent.done.join()).not.toContain('connect');

  const blind = makeCall({ ensureCam: async () => false });
  blind.controller.startOutgoing(ben, 'c1', 'video');
  await blind.settle();
  // The room is told `cam=false` from the start, since the refusal changes the state before the
  // media are read for connecting.
  expect(blind.done.slice(-2)).toEqual(['uirCallCamPermission', 'connect mic=true cam=false']);
});

test.each([
  ['is refused', 1303, 'uirCallNotFriend'],
  ['does not get through', 500, 'callRegisterFailedHint'],
])('an invitation that %s cancels the call and says why', async (_, code, text) => {
  const { controller, done, signaling, settle } = makeCall();
  // Only the invitation fails; the `cancel` that follows goes through the noting version again.
  vi.mocked(signaling.send).mockImplementationOnce(() => refusal(code));
  controller.startOutgoing(ben, 'c1', 'audio');
  await settle();
  expect(controller.state.ui.endReason).toBe('cancelled');
  expect(done).toContain(text);
});

test('a missed caller is mentioned when the call ends; after its end a controller does nothing more', async () => {
  const { controller, done, settle } = makeCall();
  controller.startOutgoing(ben, 'c1', 'audio');
  await settle();
  controller.noteDroppedBusy();
  controller.dispose();
  await settle();
  // The missed caller takes the place of the usual text about the end. Signal and report still go
  // out, although the controller is disposed of by then.
  expect(done.slice(-4)).toEqual(['leave', 'uirCallDroppedBusy', 'send cancel', 'report cancelled']);
  expect(controller.dispatch({ type: 'peerAccepted' })).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});
