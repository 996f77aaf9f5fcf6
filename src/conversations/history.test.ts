import { beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';
import { hearMessages, pushStoredMessage } from '@/messages/useMessageStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import { createHistory, type History } from './history';
import { core, holdReads, IMSDK, resetCore, storedMessage, storedRange } from './testCore';

const CHAT = 'si_1_2';
const SELF = '1';

const server = vi.hoisted(() => ({ readSeq: null as number | null }));
vi.mock('@/im/imsdk', () => import('./testCore'));
vi.mock('@/diagnostics/readWatermark', () => ({
  readWatermark: async () => server.readSeq,
  forgetReadWatermark: () => {},
}));

let history: History;
const state = () => history.store.getState();
const ids = () => state().messageList.map(({ clientMsgID }) => clientMsgID);
const ends = () => [ids()[0], ids().at(-1), ids().length];

/** The chats list as it names the conversation. */
function list(unreadCount: number, latestSeq = 0): void {
  const latestMsg = latestSeq ? JSON.stringify(storedMessage(latestSeq)) : '';
  const conversation = { conversationID: CHAT, unreadCount, latestMsg, minSeq: 1 } as ImConversation;
  useConversationStore.setState({ conversationList: [conversation] });
}

function create(): void {
  history = createHistory(CHAT);
  hearMessages(history.store);
}

async function open(unread = 0): Promise<void> {
  list(unread);
  create();
  await history.open();
}

/** Somebody writes: the core stores it and tells of it. */
const write = (seq: number) => {
  core.history.push(storedMessage(seq));
  pushStoredMessage(storedMessage(seq), (conversationID) => conversationID === CHAT);
};

beforeEach(() => {
  useUserStore.setState({ selfInfo: { userID: SELF, nickname: '', faceURL: '' } });
  useConnectionStore.setState({ state: 'connected', firstSyncSettled: true });
  server.readSeq = null;
  resetCore(storedRange(1, 1000));
});

test.each([
  [0, 40, ''],
  [10, 50, 'm991'],
  [180, 200, 'm821'],
])('a chat with %i unread messages opens with %i', async (unread, size, unreadID) => {
  await open(unread);
  expect(core.asked[0]).toBe(size);
  expect([ids().length, state().unreadID, state().newerCursor]).toEqual([size, unreadID, '']);
});

test.each([
  ['read position', 700],
  ['count alone', null],
])('a chat with 300 unread messages opens around the first of them, by the %s', async (_, readSeq) => {
  server.readSeq = readSeq;
  await open(300);
  expect([...ends(), state().unreadID]).toEqual(['m681', 'm721', 41, 'm701']);
  write(1001);
  while (state().newerCursor) expect(await history.loadNewer()).toBe(true);
  expect(await history.loadNewer()).toBe(false);
  expect(ends()).toEqual(['m681', 'm1001', 321]);
});

test("the first unread message is not one of one's own, and lies further back than a page", async () => {
  server.readSeq = 400;
  core.history = core.history.map((message) => (message.seq < 410 ? { ...message, sendID: SELF } : message));
  await open(600);
  expect(state().unreadID).toBe('m410');
});

test('with a wrong unread count the newest messages show', async () => {
  server.readSeq = 1000;
  await open(400);
  expect([ids().at(-1), state().newerCursor, state().unreadID]).toEqual(['m1000', '', '']);
});

test('pictures that were sent together come with the same page', async () => {
  const picture = { contentType: 102, ex: '{"groupId":"g"}' };
  core.history = core.history.map((m) => (m.seq > 918 && m.seq < 924 ? { ...m, ...picture } : m));
  await open();
  expect(ends()).toEqual(['m961', 'm1000', 40]);
  await history.loadOlder();
  expect([...ends(), state().hasMoreOld]).toEqual(['m919', 'm1000', 82, true]);
});

test('a chat that was left begins with whole albums', async () => {
  const picture = { contentType: 102, ex: '{"groupId":"g"}' };
  core.history = core.history.map((m) => (m.seq > 958 && m.seq < 964 ? { ...m, ...picture } : m));
  await open();
  await history.loadOlder();
  list(0, 1000);
  create();
  expect([state().phase, ...ends()]).toEqual(['kept', 'm959', 'm1000', 42]);
});

test('a chat begins with the newest of what it listed last, unless something is new', async () => {
  await open();
  await history.loadOlder();
  list(0, 1000);
  create();
  expect([state().phase, ...ends()]).toEqual(['kept', 'm961', 'm1000', 40]);
  core.history = core.history.with(989, storedMessage(990, { ex: 'edited' }));
  await history.open();
  expect([state().phase, state().messageList.find(({ seq }) => seq === 990)?.ex]).toEqual(['ready', 'edited']);
  for (const [unread, latestSeq] of [
    [0, 1001],
    [1, 1000],
  ]) {
    list(unread ?? 0, latestSeq);
    create();
    expect(state()).toMatchObject({ phase: 'loading', messageList: [] });
  }
});

test('two pages that show the same chat keep their places, and both hear what is new', async () => {
  await open();
  const below = history;
  await open();
  await history.locate('m100');
  write(1001);
  expect(ends()).toEqual(['m80', 'm120', 41]);
  history = below;
  expect(ends()).toEqual(['m961', 'm1001', 41]);
});

test('a page that comes after the list has gone elsewhere is dropped', async () => {
  await open();
  await history.locate('m500');
  const answer = holdReads();
  const pages = [history.loadNewer(), history.loadOlder()];
  core.beforeReading = () => {};
  await history.showNewest();
  answer();
  expect(await Promise.all(pages)).toEqual([false, false]);
  expect([...ends(), state().newerCursor]).toEqual(['m961', 'm1000', 40, '']);
});

test('an empty answer counts only when the core knows what there is', async () => {
  resetCore([]);
  useConnectionStore.setState({ state: 'connecting', firstSyncSettled: false });
  await open();
  expect(state().phase).toBe('failed');
  useConnectionStore.setState({ state: 'connected', firstSyncSettled: true });
  await history.open();
  expect(state().phase).toBe('ready');
});

test('a chat that could not be loaded still knows what was unread when it is loaded again', async () => {
  core.isOnline = false;
  await open(3);
  expect(state().phase).toBe('failed');
  core.isOnline = true;
  list(0);
  await history.open();
  expect(state()).toMatchObject({ phase: 'ready', unreadID: 'm998' });
});

test('a message that arrives with the first page is listed once', async () => {
  core.beforeReading = () => {
    core.beforeReading = () => {};
    write(1001);
  };
  core.beforeAnswer = () => {
    core.beforeAnswer = () => {};
    write(1002);
  };
  await open();
  expect(ids().slice(-3)).toEqual(['m1000', 'm1001', 'm1002']);
});

test('older pages follow each other to the beginning, one at a time', async () => {
  resetCore(storedRange(1, 100));
  await open();
  expect(await Promise.all([history.loadOlder(), history.loadOlder()])).toEqual([true, true]);
  expect(ends()).toEqual(['m21', 'm100', 80]);
  expect(await history.loadOlder()).toBe(true);
  expect([...ends(), state().hasMoreOld]).toEqual(['m1', 'm100', 100, false]);
  expect(await history.loadOlder()).toBe(false);
});

test('a message that is looked for shows with all up to the newest, one far away among its neighbours', async () => {
  await open();
  expect(await Promise.all(['m900', 'm900', 'm30'].map(history.locate))).toEqual(['found', 'found', 'found']);
  expect([...ends(), state().hasMoreOld, state().newerCursor]).toEqual(['m10', 'm50', 41, true, 'm50']);
  expect(await history.locate('m995')).toBe('found');
  expect([...ends(), state().newerCursor]).toEqual(['m975', 'm1000', 26, '']);
  expect(await history.locate('m900')).toBe('found');
  expect(ends()).toEqual(['m895', 'm1000', 106]);
  expect(await history.locate('gone')).toBe('missing');
});

test.each([41, 100, 500])('behind an old message that is looked for follow also %i unsent ones', async (count) => {
  const unsent = Array.from({ length: count }, (_, n) => storedMessage(0, { clientMsgID: `unsent${n}`, status: 3 }));
  core.history.push(...unsent);
  await open();
  for (const sought of ['m500', 'm980', 'unsent25']) {
    expect(await history.locate(sought)).toBe('found');
    while (state().newerCursor) await history.loadNewer();
    expect(ids().slice(-count - 1)).toEqual(['m1000', ...unsent.map(({ clientMsgID }) => clientMsgID)]);
  }
  write(1001);
  expect(ids().at(-1)).toBe('m1001');
});

test('a message that cannot be read just now is not called missing', async () => {
  await open();
  core.isOnline = false;
  expect(await history.locate('m30')).toBe('failed');
  vi.spyOn(IMSDK, 'findMessageList').mockRejectedValueOnce({ errCode: 10005 });
  expect(await history.locate('m31')).toBe('failed');
  core.isOnline = true;
  expect(await history.locate('m30')).toBe('found');
});

test('the way back from an old message brings all that is unread', async () => {
  await open(60);
  await history.locate('m30');
  await history.showNewest();
  expect([...ends(), state().unreadID]).toEqual(['m901', 'm1000', 100, 'm941']);
});

test('who writes further up comes back to the newest messages, and to those that came meanwhile', async () => {
  await open();
  await history.locate('m30');
  write(1001);
  core.beforeAnswer = () => {
    core.beforeAnswer = () => {};
    write(1002);
  };
  await history.showNewest();
  expect([ids().at(-1), state().newerCursor]).toEqual(['m1002', '']);
  write(1003);
  expect(ids().slice(-3)).toEqual(['m1001', 'm1002', 'm1003']);
});
