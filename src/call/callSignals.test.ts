/*
 * Checks how batches of received messages turn into ringing, busy answers and call events, and how
 * signals are parsed and addressed. The helpers build on one another: an invitation is encoded
 * into a signal, the signal is wrapped as a message, and `fold` runs a batch as alice and reduces
 * the result to room IDs and event types.
 */
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import {
  buildCallInvitation,
  type CallInvitation,
  createCallDedupe,
  encodeCallSignal,
  foldCallSignals,
  parseCallInvitation,
  parseCallSignal,
  signalPeerOf,
} from './callSignals';

let messages = 0;
/**
 * The counter gives each message its own `clientMsgID`; with equal ones the dedupe would drop the
 * second message.
 */
const message = (data: string, sendID = 'ben') => {
  messages += 1;
  return { contentType: 110, clientMsgID: `m${messages}`, sendID, customElem: { data } } as ImMessage;
};
const invitation = (roomID: string): CallInvitation =>
  buildCallInvitation({ inviterUserID: 'ben', inviteeUserID: 'alice', roomID, mediaType: 'audio', platformID: 5 });
const signal = (kind: Parameters<typeof encodeCallSignal>[0], roomID: string, sendID?: string) =>
  message(encodeCallSignal(kind, invitation(roomID)), sendID);
/**
 * Has no status, which matters only for own records; one sent by ben gives `peerCancelled`
 * whatever its status.
 */
const record = (callId: string) => message(JSON.stringify({ customType: 205, data: { callId } }));

/**
 * Each call gets a fresh memory unless one is passed in, so the rows of the table do not affect
 * each other.
 */
const fold = (batch: ImMessage[], currentCallId?: string, memory = createCallDedupe()) => {
  const { ringable, busy, events } = foldCallSignals(batch, { selfUserID: 'alice', currentCallId, memory });
  return { rings: ringable?.roomID, busy: busy.map(({ roomID }) => roomID), events: events.map(({ type }) => type) };
};

// Each row names just what differs from an empty result. With two invitations, "a" takes the
// ringing place and "b" goes to `busy`; a cancel in the same batch settles "a" before its
// invitation is looked at.
test.each([
  ['an invitation', [signal('invite', 'a')], { rings: 'a' }],
  ['one that was cancelled meanwhile', [signal('invite', 'a'), signal('cancel', 'a')], {}],
  ['one whose call is over', [signal('invite', 'a'), record('a')], {}],
  ['two at once', [signal('invite', 'a'), signal('invite', 'b')], { rings: 'a', busy: ['b'] }],
  ['the own one, from another device', [signal('invite', 'a', 'alice')], {}],
  ['the end of another call', [signal('hangUp', 'other')], {}],
  ['the end of the current call', [signal('hangUp', 'now')], { events: ['peerHangUp'] }],
  ['the record of the current call', [record('now')], { events: ['peerCancelled'] }],
  ['answered on another device', [signal('accept', 'now', 'alice')], { events: ['handledElsewhere'] }],
])('%s', (_, batch, expected) => {
  expect(fold(batch, 'now')).toEqual({ rings: undefined, busy: [], events: [], ...expected });
});

test('what arrives twice counts once, and a settled call never rings again', () => {
  const memory = createCallDedupe();
  const hangUp = signal('hangUp', 'now');
  // The same message object is folded twice, so its ID is already in `dispatched` the second time.
  // The hang-up has also settled "now", which silences the later invitation even with no current
  // call.
  expect(fold([hangUp], 'now', memory).events).toHaveLength(1);
  expect(fold([hangUp], 'now', memory).events).toHaveLength(0);
  expect(fold([signal('invite', 'now')], undefined, memory).rings).toBeUndefined();
});

test('only well-formed signals are read', () => {
  const valid = invitation('a');
  // A missing field gets its default, and "Audio" becomes video because the comparison is
  // case-sensitive.
  expect(parseCallInvitation({ roomID: 'a', inviterUserID: 'ben', mediaType: 'Audio' })).toMatchObject({
    mediaType: 'video',
    timeout: 60,
    inviteeUserIDList: [],
  });
  // One wrong field at a time over a valid invitation: a present value of the wrong type is
  // refused, not replaced by the default.
  for (const broken of [{ roomID: '' }, { inviterUserID: 7 }, { inviteeUserIDList: [1] }, { timeout: '60' }]) {
    expect(parseCallInvitation({ ...valid, ...broken })).toBeNull();
  }
  for (const data of ['{', '{"customType":"200"}', '{"customType":200}', '{"customType":205,"data":{}}']) {
    expect(parseCallSignal(message(data))).toBeNull();
  }
});

test('each signal goes to the side that waits for it', () => {
  const call = invitation('a');
  expect(signalPeerOf('invite', call, 'ben')).toBe('alice');
  expect(signalPeerOf('cancel', call, 'ben')).toBe('alice');
  // Here the receiver depends on who sends: alice is not the inviter, so it goes to ben.
  expect(signalPeerOf('reject', call, 'alice')).toBe('ben');
  expect(signalPeerOf('busy', call, 'alice')).toBe('ben');
});
