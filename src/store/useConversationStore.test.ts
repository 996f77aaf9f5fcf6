/*
 * Tests the conversation list against a mocked IM core: its order, live updates that meet running
 * loads, paging, and chats that are deleted, hidden or merely open. Rows reach the store in two
 * ways, through `updateConversationList` as live changes and through `getConversationListByReq` as
 * answers of the core. Most cases turn on which of the two is newer, so they steer the send times
 * and the moment of each answer. The store is put back to its initial state after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';

/**
 * Hoisted because the mock factories run before the imports. The answers given here serve all
 * tests; the two mocks without one get theirs before each test.
 */
const sdk = vi.hoisted(() => ({
  getConversationListSplit: vi.fn(),
  hideConversation: vi.fn(async () => ({})),
  setConversationRecvMessageOpt: vi.fn(async () => ({})),
  getSpecifiedGroupMembersInfo: vi.fn(),
  getSpecifiedGroupsInfo: vi.fn(async ([groupID]: string[]) => ({ data: [{ groupID }] })),
}));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/userApi', () => ({
  findUsersFull: async (ids: string[]) => ({ data: { users: ids.map((userID) => ({ userID })) } }),
}));

import {
  forgetUnreadCarryOver,
  rememberUnreadCarryOver,
  sortConversations,
  takeUnreadCarryOver,
} from './conversationOrder';
import { isSoftDeleted, writeDeletionTombstone } from './deletionTombstone';
import { useConnectionStore } from './useConnectionStore';
import { findConversation, useConversationStore } from './useConversationStore';
import { useUserStore } from './useUserStore';

/**
 * A plain chat whose last message is at 100. Chats without other fields are thus equal in order,
 * and a test names only what matters to it.
 */
const chat = (conversationID: string, fields: Partial<ImConversation> = {}) =>
  ({
    conversationID,
    conversationType: 1,
    userID: `peer-${conversationID}`,
    groupID: '',
    showName: conversationID,
    recvMsgOpt: 0,
    unreadCount: 0,
    latestMsgSendTime: 100,
    draftTextTime: 0,
    isPinned: false,
    ex: '',
    ...fields,
  }) as ImConversation;

const store = () => useConversationStore.getState();
const listedIDs = () => store().conversationList.map(({ conversationID }) => conversationID);

beforeEach(() => {
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  sdk.getConversationListSplit.mockResolvedValue({ data: [] });
  sdk.getSpecifiedGroupMembersInfo.mockResolvedValue({ data: [] });
});

afterEach(() => {
  useConversationStore.setState(useConversationStore.getInitialState());
  useConnectionStore.getState().reset();
  // Clears the recorded calls but leaves the answers from the hoisted block in place, unlike
  // `resetAllMocks`.
  vi.clearAllMocks();
});

// In the first case 'draft' counts as 200, its draft being newer than its message at 100, and so
// stands between 'new' at 300 and 'old' at 100. In the second, 'b' is given twice and listed once,
// and 'new' leads because the previous list lacks it.
test.each<[string, ImConversation[], ImConversation[] | undefined, string[]]>([
  [
    'pinned chats lead, then the latest message or newer draft',
    [
      chat('old'),
      chat('new', { latestMsgSendTime: 300 }),
      chat('draft', { draftTextTime: 200 }),
      chat('pin', { isPinned: true }),
    ],
    undefined,
    ['pin', 'new', 'draft', 'old'],
  ],
  [
    'of equal chats a new one comes first and the others keep their places',
    [chat('b'), chat('new'), chat('a'), chat('b')],
    [chat('a'), chat('b')],
    ['new', 'a', 'b'],
  ],
  ['without a previous list equal chats stay as they come', [chat('b'), chat('a')], undefined, ['b', 'a']],
])('order: %s', (_, list, previous, expected) => {
  expect(sortConversations(list, previous).map(({ conversationID }) => conversationID)).toEqual(expected);
});

test('a message for one of a thousand chats leaves all other rows as they are', () => {
  // The times fall from 5000 to 4001, so the rows are in order from the start. c700 has 4300, and
  // 9000 takes it to the top.
  const rows = Array.from({ length: 1000 }, (_, index) => chat(`c${index}`, { latestMsgSendTime: 5000 - index }));
  store().updateConversationList(rows, 'push');
  // Holds the row objects themselves, so the filter below counts the rows that were replaced: just
  // one may be new.
  const before = new Set(store().conversationList);
  store().updateConversationList([{ ...chat('c700'), latestMsgSendTime: 9000, unreadCount: 1 }], 'filter');
  expect(listedIDs()[0]).toBe('c700');
  expect(store().conversationList.filter((row) => !before.has(row))).toHaveLength(1);

  const list = store().conversationList;
  store().updateConversationList(
    list.slice(0, 40).map((row) => ({ ...row })),
    'filter',
  );
  // Equal copies must leave even the array the same, or each repeated signal would draw the whole
  // list again.
  expect(store().conversationList).toBe(list);
});

test('a chat deleted on another device disappears, closes and comes back with a newer message', () => {
  // The mark is as old as the last message, 100, which counts as deleted.
  const gone = chat('gone', { ex: '{"vrelDeletedAt":100,"mine":1}' });
  store().updateConversationList([chat('gone'), chat('stays')], 'push');
  store().updateConversationList([gone], 'filter');
  expect(listedIDs()).toEqual(['stays']);
  expect(sdk.hideConversation).toHaveBeenCalledWith('gone');

  // The mark is still in `ex`; the message at 101 is newer than 100, and that alone brings the
  // chat back.
  store().updateConversationList([{ ...gone, latestMsgSendTime: 101 }], 'filter');
  expect(listedIDs()).toEqual(['gone', 'stays']);
});

test('a chat that the core hides leaves the list; its page may still be open', () => {
  store().updateConversationList([chat('emptied'), chat('stays')], 'push');
  // A send time of 0 stands for a chat without messages. It leaves the list but can still be
  // found, for a page that shows it.
  store().updateConversationList([chat('emptied', { latestMsgSendTime: 0 })], 'filter');
  expect(listedIDs()).toEqual(['stays']);
  expect(findConversation('emptied')).toMatchObject({ latestMsgSendTime: 0 });
});

test('the tombstone keeps what else `ex` holds, and needs a message', async () => {
  const setEx = vi.fn(async (_id: string, _ex: string) => {});
  expect(await writeDeletionTombstone(chat('a', { ex: '{"mine":1}' }), { setEx })).toBe(true);
  // The second argument is the whole new `ex`; it must still have the field that was there before.
  const ex = setEx.mock.calls[0]?.[1] ?? '';
  expect(JSON.parse(ex)).toEqual({ mine: 1, vrelDeletedAt: 100 });
  expect(isSoftDeleted(chat('a', { ex }))).toBe(true);
  // With a send time of 0 there is no message to date the mark by, so nothing is written and the
  // answer is false.
  expect(await writeDeletionTombstone(chat('b', { latestMsgSendTime: 0 }), { setEx })).toBe(false);
});

test('answers of earlier loads are dropped', async () => {
  // Collects the answers in the order of the requests: 0 belongs to `more`, 1 to `fresh`.
  const answers: ((rows: ImConversation[]) => void)[] = [];
  sdk.getConversationListSplit.mockImplementation(
    () => new Promise((resolve) => answers.push((data) => resolve({ data }))),
  );
  const more = store().getConversationListByReq(true);
  const fresh = store().getConversationListByReq();
  answers[1]?.([chat('fresh')]);
  // The superseded request answers last and must not add its row.
  answers[0]?.([chat('late')]);
  await Promise.all([more, fresh]);
  expect(listedIDs()).toEqual(['fresh']);
});

test('a message that comes while the list is being read is not undone by what was read before it', async () => {
  let answer = (_: ImConversation[]) => {};
  sdk.getConversationListSplit.mockImplementation(
    () => new Promise((resolve) => (answer = (data) => resolve({ data }))),
  );
  // The state before the load: 'a' at 300, the others at 100.
  const rows = [chat('a', { latestMsgSendTime: 300 }), chat('b'), chat('c'), chat('deleted')];
  store().updateConversationList(rows, 'push');
  const load = store().getConversationListByReq();
  store().updateConversationList([chat('b', { latestMsgSendTime: 400, unreadCount: 1 })], 'filter');
  store().updateConversationList([chat('new', { latestMsgSendTime: 500 })], 'push');
  // This change to 'c' carries the time 100, while the answer below has 'c' at 350. Here the
  // answer is the newer one and wins, name included.
  store().updateConversationList([chat('c', { showName: 'old', unreadCount: 0 })], 'push');
  store().removeConversationsFromList(['deleted']);
  // Holds 'b' at its old 100 and the removed chat, and lacks 'new'. The right order is 'new' at
  // 500, 'b' at 400, 'c' at 350 and 'a' at 300.
  answer([rows[0], chat('c', { latestMsgSendTime: 350 }), rows[1], rows[3]] as ImConversation[]);
  await load;
  expect(listedIDs()).toEqual(['new', 'b', 'c', 'a']);
  expect(store().conversationList[1]?.unreadCount).toBe(1);
  expect(store().conversationList[2]?.showName).toBe('c');
});

test('every chat is in the list once, whatever changes while it is read', async () => {
  // Times from 5000 down to 3801. The mock cuts its pages from the present `core`, so each change
  // shifts what lies behind an offset.
  let core = Array.from({ length: 1200 }, (_, index) => chat(`c${index}`, { latestMsgSendTime: 5000 - index }));
  sdk.getConversationListSplit.mockImplementation(async ({ offset, count }: { offset: number; count: number }) => ({
    data: core.slice(offset, offset + count),
  }));
  // Changes the core and then tells the store, as a live signal would. The new row stands first in
  // `core`, so sorting keeps it and drops the old one with the same ID.
  const change = (conversationID: string, fields: Partial<ImConversation>) => {
    const row = chat(conversationID, { ...core.find((known) => known.conversationID === conversationID), ...fields });
    core = sortConversations([row, ...core]);
    store().updateConversationList([row], 'filter');
  };
  change('c3', { isPinned: true });
  await store().getConversationListByReq();
  change('c700', { showName: 'renamed where it is not loaded yet' });
  // Jumps from behind the loaded part to the top and pushes every chat before it down by one,
  // which a page read by offset could repeat.
  change('c900', { latestMsgSendTime: 6000, unreadCount: 1 });
  // Without its pin c3 belongs at 4400, next to c600 and so behind the first 500 chats.
  change('c3', { isPinned: false, latestMsgSendTime: 4400 });
  // The mark at 7000 is later than the last message at 4995, so c5 counts as deleted although the
  // core still lists it.
  change('c5', { ex: '{"vrelDeletedAt":7000}' });
  const more = store().getConversationListByReq(true);
  // Moves a chat of the very page that is being read, after the request went out.
  change('c501', { latestMsgSendTime: 6001 });
  // False says that nothing is left to load.
  expect(await more).toBe(false);
  // A pin reads the list anew: who has scrolled down keeps the chats there.
  await store().getConversationListByReq();
  // The whole list must match the core in content and order, apart from the deleted c5.
  expect(listedIDs()).toEqual(core.map(({ conversationID }) => conversationID).filter((id) => id !== 'c5'));
});

test('chats behind the first page are read without anybody scrolling there: they count as unread too', async () => {
  // Set before the store is imported, so that the timers it starts are the fake ones.
  vi.useFakeTimers();
  // Gives the test a store module of its own, without what earlier tests left in module variables.
  vi.resetModules();
  const { useConversationStore: fresh } = await import('./useConversationStore');
  const core = Array.from({ length: 1200 }, (_, index) => chat(`c${index}`));
  // The mock ignores the offset and counts from the start, so the second read has to ask for at
  // least 1200 chats to pass.
  sdk.getConversationListSplit.mockImplementation(async ({ count }: { count: number }) => ({
    data: core.slice(0, count),
  }));
  await fresh.getState().getConversationListByReq();
  expect(fresh.getState().conversationList).toHaveLength(500);
  // Nobody asks for more here: the store itself has to read on within these ten seconds.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(fresh.getState().conversationList).toHaveLength(1200);
  expect(sdk.getConversationListSplit).toHaveBeenCalledTimes(2);
  // The last test waits on a real `setTimeout` and would hang with fake timers.
  vi.useRealTimers();
});

test('a failed load keeps the list, says so and does not end the paging', async () => {
  store().updateConversationList([chat('a')], 'push');
  sdk.getConversationListSplit.mockRejectedValueOnce({ errCode: 10001 });
  // True says that there may be more to load, so a failure does not look like the end of the list.
  expect(await store().getConversationListByReq()).toBe(true);
  expect(store()).toMatchObject({ conversationLoadFailed: true, conversationList: [{ conversationID: 'a' }] });
});

test('a chat that the list lacks is known while it is open, and by the list as soon as that has it', () => {
  store().keepConversation(chat('a'));
  // Keeping the same chat again replaces the earlier copy.
  store().keepConversation(chat('a', { isPinned: true }));
  expect(findConversation('a')).toMatchObject({ showName: 'a', isPinned: true });
  // From here on the row of the list is the one that counts, not the copy that was kept.
  store().updateConversationList([chat('a', { showName: 'Ann' })], 'filter');
  expect(findConversation('a')?.showName).toBe('Ann');
  store().removeConversationsFromList(['a']);
  // Removal also forgets the kept copy, or the old one would turn up again.
  expect(findConversation('a')).toBeUndefined();
});

test('a chat remembers its unread count from when it was opened', () => {
  rememberUnreadCarryOver('a', 7);
  // The count at hand is already 0, so the remembered 7 is given. A count of 2 is returned as it
  // is.
  expect(takeUnreadCarryOver('a', 0)).toBe(7);
  expect(takeUnreadCarryOver('a', 2)).toBe(2);
  rememberUnreadCarryOver('b', 3);
  forgetUnreadCarryOver('b');
  expect(takeUnreadCarryOver('b', 0)).toBe(0);
});

test('a chat that receives nothing is set to receive silently, once', async () => {
  // The first attempt fails, which must not count as done.
  sdk.setConversationRecvMessageOpt.mockRejectedValueOnce({ errCode: 90004 });
  const deaf = chat('deaf', { recvMsgOpt: 1 });
  for (let batch = 0; batch < 3; batch += 1) {
    store().updateConversationList([deaf], 'filter');
    // Lets the request of this batch settle before the next batch comes.
    await new Promise((resolve) => setTimeout(resolve));
  }
  // Two calls for three batches: the first failed, the second succeeded, and the third batch finds
  // nothing left to do.
  expect(sdk.setConversationRecvMessageOpt.mock.calls).toEqual(
    Array.from({ length: 2 }, () => [{ conversationID: 'deaf', opt: 2 }]),
  );
});
