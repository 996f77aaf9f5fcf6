import { expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import {
  addNewer,
  addOlder,
  clear,
  type HistoryState,
  leaveHole,
  moveUnread,
  newHistory,
  noteHole,
  receive,
  remove,
  showNewest,
  showWindow,
  update,
} from './historyState';
import { addLocalFailedPlaceholder, forgetLocalFailedPlaceholder } from './localFailed';
import { normalizeMessageOrder, noteDeletedMessage } from './messageOrder';
import { needsAnchoredUnread, unreadDividerOf } from './unreadDivider';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

const CHAT = 'si_1_2';
const SELF = '1';

const message = (clientMsgID: string, fields: Partial<ImMessage> = {}) =>
  ({
    clientMsgID,
    serverMsgID: '',
    contentType: 101,
    status: 2,
    seq: 0,
    sendTime: 0,
    sendID: '2',
    ...fields,
  }) as ImMessage;
const acked = (seq: number, fields: Partial<ImMessage> = {}) => message(`m${seq}`, { seq, sendTime: seq, ...fields });
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => acked(from + index));
const ids = ({ messageList }: HistoryState) => messageList.map(({ clientMsgID }) => clientMsgID);

const page = (messageList: ImMessage[], isEnd = false) => ({ messageList, isEnd });
const listing = (messageList: ImMessage[]) => showNewest(newHistory(CHAT), page(messageList), []);
const readOn = (state: HistoryState, messageList: ImMessage[], isEnd = false) =>
  addNewer(state, page(messageList, isEnd), state.hole);
const receiveAll = (state: HistoryState, messages: ImMessage[]) => messages.reduce(receive, state);

test('numbered messages stand in order, failed ones stay, those being sent come last', () => {
  const list = [
    message('A', { seq: 5 }),
    message('P', { status: 3 }),
    message('B', { seq: 3 }),
    message('S1', { status: 1, sendTime: 20 }),
    message('C', { seq: 4 }),
    message('S2', { status: 1, sendTime: 10 }),
  ];
  expect(normalizeMessageOrder(list).map(({ clientMsgID }) => clientMsgID)).toEqual(['B', 'P', 'C', 'A', 'S2', 'S1']);
});

test('the newest page keeps what arrived while it was on its way, and texts that were never built', () => {
  const before = listing([acked(1), acked(2)]);
  addLocalFailedPlaceholder(CHAT, message('local-failed-1', { status: 3 }));
  const state = receiveAll(before, [acked(3), acked(6), message('new', { status: 1 })]);
  const next = showNewest(state, page([acked(4), acked(5)]), before.messageList);
  forgetLocalFailedPlaceholder('local-failed-1');
  expect(ids(next)).toEqual(['m4', 'm5', 'local-failed-1', 'm6', 'new']);
});

test('the newest page takes back nothing that was sent while it was on its way', () => {
  const [again, photo] = [message('m3', { status: 3 }), message('photo', { status: 1 })];
  const before = receiveAll(listing([acked(2), again]), [photo]);
  const sent = update(before, { clientMsgID: 'm3', seq: 3, status: 2 });
  const { messageList } = showNewest(sent, page([acked(1), acked(2), again]), before.messageList);
  expect(messageList.map(({ clientMsgID, status }) => [clientMsgID, status])).toEqual([
    ['m1', 2],
    ['m2', 2],
    ['m3', 2],
    ['photo', 1],
  ]);
});

test('a page that holds unsent messages alone, of more than them, is no history yet', () => {
  const unsent = [message('unsent', { status: 3 })];
  const phaseOf = (isEnd: boolean) => showNewest(newHistory(CHAT), page(unsent, isEnd), []).phase;
  expect([phaseOf(false), phaseOf(true)]).toEqual(['failed', 'ready']);
});

test('older pages go before the list, each message once, and not after that was cleared', () => {
  const first = addOlder(listing(range(41, 43)), page([acked(39), acked(40, { serverMsgID: 's40' }), acked(41)]));
  const second = addOlder(first, page([message('copy', { serverMsgID: 's40', seq: 40 })], true));
  expect(ids(second)).toEqual(['m39', 'm40', 'm41', 'm42', 'm43']);
  expect(second.hasMoreOld).toBe(false);
  expect(ids(addOlder(clear(first, 41, false), page([acked(38)])))).toEqual(['m42', 'm43']);
});

test('a window grows to the newest end, and only then takes new messages; none of them is left out', () => {
  const window = { messageList: range(80, 120), hasMoreOld: true, hasMoreNew: true };
  const state = receive(showWindow(newHistory(CHAT), window), acked(124));
  expect([ids(state).at(-1), state.newerCursor]).toEqual(['m120', 'm120']);
  // read before that message was stored
  const atEnd = readOn(state, range(121, 123), true);
  expect(atEnd).toMatchObject({ newerCursor: '', hole: { after: 'm123' } });
  const whole = readOn(receive(atEnd, acked(125)), range(124, 125), true);
  expect(whole).toMatchObject({ newerCursor: '', hole: undefined });
  expect(ids(whole).slice(-3)).toEqual(['m123', 'm124', 'm125']);
});

test('signals and messages listed already are not added', () => {
  const signal = (customType: unknown) => ({ data: JSON.stringify({ customType }), extension: '', description: '' });
  const state = receiveAll(listing([acked(1)]), [
    message('call', { contentType: 110, customElem: signal(203) }),
    message('sync', { contentType: 110, customElem: signal('draft_update') }),
    message('friends', { contentType: 1201, sendID: '2', recvID: '2' }),
    acked(1),
  ]);
  expect(ids(state)).toEqual(['m1']);
});

test('a message that is sent again keeps its place until the server has numbered it', () => {
  const failed = listing([acked(1), message('failed', { status: 3 }), acked(2)]);
  const again = update(failed, { clientMsgID: 'failed', status: 1 });
  expect(ids(again)).toEqual(['m1', 'failed', 'm2']);
  expect(ids(update(again, { clientMsgID: 'failed', status: 2, seq: 3 }))).toEqual(['m1', 'm2', 'failed']);
});

test('a deleted message does not come back; the line above the first unread one moves on', () => {
  const state = moveUnread(listing(range(11, 13)), { readSeq: null, count: 2 }, SELF);
  noteDeletedMessage('m12');
  const next = remove(state, 'm12');
  expect([state.unreadID, next.unreadID]).toEqual(['m12', 'm13']);
  expect(ids(showNewest(next, page(range(11, 13)), next.messageList))).toEqual(['m11', 'm13']);
});

test.each([
  ['elsewhere', false, ['m0', 'm5']],
  ['here', true, ['m5']],
])('a history that was cleared %s', (_, isAll, expected) => {
  expect(ids(clear(listing([acked(3), acked(4), acked(0), acked(5)]), 4, isAll))).toEqual(expected);
});

test('after a lost connection the list is read on from the last message that cannot follow a hole', () => {
  const opened = readOn(listing(range(1, 3)), [], true);
  const state = noteHole(receive(opened, acked(8, { sendID: SELF })), SELF);
  expect(state.hole).toEqual({ after: 'm3' });
  expect(noteHole(receive(state, acked(9)), SELF).hole).toEqual({ after: 'm3' });
  expect(leaveHole(readOn(state, range(4, 5)))).toMatchObject({ hole: { after: 'm5' }, newerCursor: '' });
});

test('a page that was asked for before the connection was lost closes no hole', () => {
  const before = noteHole(listing(range(1, 3)), SELF);
  const state = noteHole(before, SELF);
  expect(addNewer(state, page([], true), before.hole).hole).toEqual({ after: 'm3' });
  expect(addNewer(state, page([], true), state.hole).hole).toBeUndefined();
});

const ownNotice = { contentType: 1519, notificationElem: { detail: '{"opUser":{"userID":"1"}}' } };
const declinedCall = {
  contentType: 110,
  customElem: { data: '{"customType":205,"data":{"status":"rejected"}}', extension: '', description: '' },
};
const read = range(98, 105)
  .with(3, acked(101, { sendID: SELF }))
  .with(4, acked(102, ownNotice));

test.each([
  ['after the read position', read, { readSeq: 100, count: 9 }, 'm103'],
  ['after a call that was declined', [acked(101, declinedCall), acked(102)], { readSeq: 100, count: 1 }, 'm102'],
  ['when all has been read', read, { readSeq: 105, count: 9 }, ''],
  ['by the count', read, { readSeq: null, count: 3 }, 'm103'],
  ["by a count that begins at one's own message", read, { readSeq: null, count: 5 }, 'm103'],
  ['by a count above the list', read, { readSeq: null, count: 500 }, 'm98'],
  ['for nothing unread', read, { readSeq: null, count: 0 }, ''],
])('the unread divider %s', (_, list, unread, expected) => {
  expect(unreadDividerOf(list, unread, SELF)).toBe(expected);
});

test('from 181 unread messages on the first of them is looked for', () => {
  expect([180, 181].map(needsAnchoredUnread)).toEqual([false, true]);
});
