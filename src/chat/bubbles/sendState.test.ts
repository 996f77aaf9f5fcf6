/*
 * Pins down what the sender of a message is told about it, first as a table of plain facts and
 * then through a real message with a clock. The clock is passed in as `nowMs`, so no timers have
 * to be faked.
 */
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { messageSendState, sendStateOf } from './sendState';

const sent = { status: 'sent', isGroup: false, isSelfChat: false, isRead: false } as const;

// A group shows a count only while some have read and some have not: 3 and 2 give 3, but 5 and 0
// give "read" without a count.
test.each([
  ['one to one', sent, 'sent', null],
  ['one to one, read', { ...sent, isRead: true }, 'read', null],
  ['to oneself', { ...sent, isSelfChat: true, isRead: true }, 'sent', null],
  ['a group of whom nobody is known', { ...sent, isGroup: true }, 'sent', null],
  ['a group, three of five', { ...sent, isGroup: true, groupHasRead: 3, groupUnread: 2 }, 'sent', 3],
  ['a group, nobody yet', { ...sent, isGroup: true, groupHasRead: 0, groupUnread: 5 }, 'sent', null],
  ['a group, all', { ...sent, isGroup: true, groupHasRead: 5, groupUnread: 0 }, 'read', null],
  ['failed, though read before', { ...sent, status: 'failed', isRead: true }, 'failed', null],
] as const)('%s', (_, facts, state, groupReadCount) => {
  expect(sendStateOf(facts)).toEqual({ state, groupReadCount });
});

test('a message counts as failed thirty seconds after its last attempt began', () => {
  const message = { status: 1, sendID: 'a', recvID: 'b', sessionType: 1, createTime: 1000 } as ImMessage;
  const stateAt = (nowMs: number, sendingSince?: number) =>
    messageSendState(message, { selfUserID: 'a', nowMs, sendingSince }).state;
  // Created at 1000, the message has one millisecond left at 30,999 and none at 31,000. An attempt
  // begun at 20,000 has used only 11 of its 30 seconds by then.
  expect(stateAt(30_999)).toBe('sending');
  expect(stateAt(31_000)).toBe('failed');
  expect(stateAt(31_000, 20_000)).toBe('sending');
});
