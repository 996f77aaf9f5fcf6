/*
 * Runs the message store and its ordering and unread helpers through one chat, from opening it to
 * pages, pushes, edits and deletion. Each test starts from an empty set of shards with that chat
 * open, so a test only sets up what differs from that. The small builders make messages whose ids
 * follow their numbers, and the page helpers hand over the generation read at that moment, so a
 * page belongs to the present visit unless a test passes an older one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { addLocalFailedPlaceholder, forgetLocalFailedPlaceholder } from './localFailed';
import { normalizeMessageOrder } from './messageOrder';
import { needsAnchoredUnread, unreadDividerOf } from './unreadDivider';
import {
  currentPushMark,
  getMessageShard,
  pushStoredMessage,
  reanchorUnreadFromWatermark,
  updateStoredMessage,
  useMessageStore,
} from './useMessageStore';

// Vitest lifts this above the imports, so the store loads with an empty SDK object; a test that
// reached an SDK method would fail.
vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

const CHAT = 'si_1_2';
const SELF = '1';

/**
 * With seq 0 a message has no server number yet, and sender '2' is not SELF, so it can count as
 * unread.
 */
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
/**
 * The id comes from the number, so building the same number twice gives a duplicate: acked(1) is
 * 'm1' each time.
 */
const acked = (seq: number, fields: Partial<ImMessage> = {}) => message(`m${seq}`, { seq, sendTime: seq, ...fields });
/**
 * Both ends are included: range(41, 43) gives three messages.
 */
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => acked(from + index));

const store = useMessageStore.getState;
const ids = () => getMessageShard(CHAT).messageList.map(({ clientMsgID }) => clientMsgID);
const generation = () => getMessageShard(CHAT).anchorGen;
/**
 * The defaults are worked out at each call, so without an explicit mark nothing counts as pushed
 * while the page was loading.
 */
const applyFirst = (page: ImMessage[], readSeq: number | null = null, mark = currentPushMark()) =>
  store().applyHistoryPage(CHAT, page, false, false, generation(), readSeq, mark);
const applyOlder = (page: ImMessage[], isEnd = false) =>
  store().applyHistoryPage(CHAT, page, isEnd, true, generation());

beforeEach(() => {
  useMessageStore.setState({ shards: {}, activeConversationID: '' });
  store().openConversation(CHAT);
});

test('numbered messages stand in order, failed ones stay, those being sent come last', () => {
  const list = [
    message('A', { seq: 5 }),
    message('P', { status: 3 }),
    message('B', { seq: 3 }),
    message('S1', { status: 1, sendTime: 20 }),
    message('C', { seq: 4 }),
    message('S2', { status: 1, sendTime: 10 }),
  ];
  // P keeps the second place, not its neighbour: A stood before it, and after sorting B does. S2
  // precedes S1 by sendTime, 10 before 20.
  expect(normalizeMessageOrder(list).map(({ clientMsgID }) => clientMsgID)).toEqual(['B', 'P', 'C', 'A', 'S2', 'S1']);
});

test('a first page keeps what arrived while it was on its way, and texts that were never built', () => {
  applyFirst([acked(1), acked(2)]);
  // The mark must be taken before the pushes, as it tells what arrived during the load. Of those,
  // m3 lies below the new page and goes, while m6 and the one being sent stay.
  const mark = currentPushMark();
  for (const pushed of [acked(3), acked(6), message('new', { status: 1 })]) pushStoredMessage(pushed);
  addLocalFailedPlaceholder(CHAT, message('local-failed-1', { status: 3 }));
  applyFirst([acked(4), acked(5)], null, mark);
  expect(ids()).toEqual(['m4', 'm5', 'local-failed-1', 'm6', 'new']);
  // The reset before each test covers only store fields, so the placeholder is taken back by hand.
  forgetLocalFailedPlaceholder('local-failed-1');
});

test('an answer for an earlier visit changes nothing', () => {
  // Read before closing and reopening, so both late answers carry an outdated generation and are
  // refused.
  const earlier = generation();
  store().closeConversation(CHAT);
  store().openConversation(CHAT);
  expect(store().applyHistoryPage(CHAT, [acked(1)], true, false, earlier)).toBe(false);
  expect(store().appendNewerPage(CHAT, [acked(1)], true, earlier)).toBe(false);
  expect(getMessageShard(CHAT)).toMatchObject({ messageList: [], initLoading: true });
});

test('older pages go before the list, each message once', () => {
  applyFirst(range(41, 43));
  expect(applyOlder([acked(39), acked(40, { serverMsgID: 's40' }), acked(41)])).toBe(true);
  // The copy has another client id but shares 's40' with m40, so it is not listed; the page is
  // still accepted and its end flag clears hasMoreOld.
  expect(applyOlder([message('copy', { serverMsgID: 's40', seq: 40 })], true)).toBe(true);
  expect(ids()).toEqual(['m39', 'm40', 'm41', 'm42', 'm43']);
  expect(getMessageShard(CHAT).hasMoreOld).toBe(false);
});

test('a window around the first unread message grows to the newest end, and only then takes new messages', () => {
  store().openConversation(CHAT, { unread: 300, selfID: SELF });
  const window = { messageList: range(80, 120), hasMoreOld: true, hasMoreNew: true };
  store().applyWindow(CHAT, window, generation(), 'm100');
  // Listing 400 now would leave a hole after 120, so it waits until the newest end is loaded.
  pushStoredMessage(acked(400));
  expect(applyFirst([acked(400)])).toBe(false);
  expect(getMessageShard(CHAT)).toMatchObject({ newerCursor: 'm120', hasMoreNew: true, unreadDividerID: 'm100' });
  store().appendNewerPage(CHAT, range(121, 123), true, generation());
  pushStoredMessage(acked(124));
  expect(ids().slice(-3)).toEqual(['m122', 'm123', 'm124']);
});

test('signals and messages listed already are not added', () => {
  applyFirst([acked(1)]);
  const signal = (customType: unknown) => ({ data: JSON.stringify({ customType }), extension: '', description: '' });
  pushStoredMessage(message('call', { contentType: 110, customElem: signal(203) }));
  pushStoredMessage(message('sync', { contentType: 110, customElem: signal('draft_update') }));
  pushStoredMessage(message('friends', { contentType: 1201, sendID: '2', recvID: '2' }));
  pushStoredMessage(acked(1));
  expect(ids()).toEqual(['m1']);
});

test('a message that is sent again keeps its place until the server has numbered it', () => {
  applyFirst([acked(1), message('failed', { status: 3 }), acked(2)]);
  updateStoredMessage({ clientMsgID: 'failed', status: 1 });
  expect(ids()).toEqual(['m1', 'failed', 'm2']);
  // Only now does a number place it: 3 sorts after m2.
  updateStoredMessage({ clientMsgID: 'failed', status: 2, seq: 3 });
  expect(ids()).toEqual(['m1', 'm2', 'failed']);
});

test('a deleted message leaves every list and does not come back; the divider moves on', () => {
  store().openConversation(CHAT, { unread: 2, selfID: SELF });
  applyFirst([acked(11), acked(12), acked(13)]);
  expect(getMessageShard(CHAT).unreadDividerID).toBe('m12');
  store().dropDeletedMessage('m12');
  expect(getMessageShard(CHAT).unreadDividerID).toBe('m13');
  // The server may still return m12 in a page, and it must stay out.
  applyFirst([acked(11), acked(12), acked(13)]);
  expect(ids()).toEqual(['m11', 'm13']);
});

test('a cached list without the newest message is not shown', () => {
  applyFirst([acked(21)]);
  store().closeConversation(CHAT);
  store().openConversation(CHAT, { latestID: 'm21' });
  expect(getMessageShard(CHAT)).toMatchObject({ initLoading: false, hideCached: false });
  store().openConversation(CHAT, { latestID: 'm22' });
  expect(getMessageShard(CHAT)).toMatchObject({ initLoading: true, hideCached: true });
  // A failed load falls back to the cached list instead of showing a failure.
  store().markInitFailed(CHAT);
  expect(getMessageShard(CHAT)).toMatchObject({ initLoading: false, initFailed: false, hideCached: false });
});

/**
 * The sender stays '2'; only opUser in the detail makes this notice one's own.
 */
const ownNotice = { contentType: 1519, notificationElem: { detail: '{"opUser":{"userID":"1"}}' } };
const declinedCall = {
  contentType: 110,
  customElem: { data: '{"customType":205,"data":{"status":"rejected"}}', extension: '', description: '' },
};
/**
 * Indexes 3 and 4 hold 101 and 102, both one's own, so the first unread after 100 is 103.
 */
const read = range(98, 105)
  .with(3, acked(101, { sendID: SELF }))
  .with(4, acked(102, ownNotice));

// A known readSeq overrides the count. Without it the search starts at length minus count: 8 - 3 =
// 5 is m103, 8 - 5 = 3 skips two own messages to m103, and 500 is held at 0.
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

test('back in a chat, the divider moves to what came meanwhile', () => {
  applyFirst(range(31, 33));
  pushStoredMessage(acked(34));
  expect(reanchorUnreadFromWatermark(CHAT, { readSeq: 33, count: 1 }, SELF)).toBe(true);
  expect(getMessageShard(CHAT).unreadDividerID).toBe('m34');
  // The divider already stands at m34, so nothing moves.
  expect(reanchorUnreadFromWatermark(CHAT, { readSeq: 33, count: 1 }, SELF)).toBe(false);
});

test('from 181 unread messages on the first of them is looked for', () => {
  // 180 + 20 just fits the first page of 200; 181 + 20 does not.
  expect([180, 181].map(needsAnchoredUnread)).toEqual([false, true]);
});
