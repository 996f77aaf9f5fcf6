import { beforeEach, expect, test, vi } from 'vitest';
import type { HistoryQuery } from '@/im/sdkOperations';
import type { ImMessage } from '@/im/types';
import { getMessageShard, pushStoredMessage, useMessageStore } from '@/messages/useMessageStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useUserStore } from '@/store/useUserStore';
import {
  historyPhaseOf,
  loadFirstScreen,
  loadNewerPage,
  loadOlderPage,
  locateMessage,
  showNewestMessages,
} from './historyPaging';

const CHAT = 'si_1_2';
const SELF = '1';

const server = vi.hoisted(() => ({
  history: [] as unknown[],
  readSeq: null as number | null,
  /** the sizes of the pages that were asked for */
  asked: [] as number[],
  beforeAnswer: () => {},
}));

vi.mock('@/im/imsdk', () => {
  const all = () => server.history as ImMessage[];
  const read = (isReverse: boolean) => async (query: HistoryQuery) => {
    const { startClientMsgID, count } = query;
    server.asked.push(count);
    await Promise.resolve();
    server.beforeAnswer();
    const start = all().findIndex(({ clientMsgID }) => clientMsgID === startClientMsgID);
    const rest = isReverse ? all().slice(start + 1) : all().slice(0, startClientMsgID ? start : undefined);
    const messageList = isReverse ? rest.slice(0, count) : rest.slice(-count);
    return { data: { messageList, isEnd: rest.length <= count } };
  };
  return {
    IMSDK: {
      getAdvancedHistoryMessageList: read(false),
      getAdvancedHistoryMessageListReverse: read(true),
      findMessageList: async ([asked]: { clientMsgIDList: string[] }[]) => ({
        data: {
          findResultItems: [{ messageList: all().filter((m) => asked?.clientMsgIDList.includes(m.clientMsgID)) }],
        },
      }),
    },
  };
});
vi.mock('@/diagnostics/readWatermark', () => ({
  readWatermark: async () => server.readSeq,
  forgetReadWatermark: () => {},
}));

const message = (seq: number, fields: Partial<ImMessage> = {}) =>
  ({ clientMsgID: `m${seq}`, seq, sendTime: seq, status: 2, contentType: 101, sendID: '2', ...fields }) as ImMessage;
const writeHistory = (count: number) => {
  server.history = Array.from({ length: count }, (_, index) => message(index + 1));
};

async function open(unread = 0): Promise<void> {
  useMessageStore.getState().openConversation(CHAT, { unread, selfID: SELF });
  await loadFirstScreen(CHAT);
}
const shard = () => getMessageShard(CHAT);
const ids = () => shard().messageList.map(({ clientMsgID }) => clientMsgID);
const ends = () => [ids()[0], ids().at(-1), ids().length];

beforeEach(() => {
  useMessageStore.setState({ shards: {}, activeConversationID: '' });
  useUserStore.setState({ selfInfo: { userID: SELF, nickname: '', faceURL: '' } });
  useConnectionStore.setState({ state: 'connected', firstSyncSettled: true });
  Object.assign(server, { readSeq: null, asked: [], beforeAnswer: () => {} });
  writeHistory(1000);
});

test.each([
  [0, 40, ''],
  [10, 50, 'm991'],
  [180, 200, 'm821'],
])('a chat with %i unread messages opens with %i', async (unread, size, divider) => {
  await open(unread);
  expect(server.asked).toEqual([size]);
  expect([ids().length, shard().unreadDividerID, shard().hasMoreNew]).toEqual([size, divider, false]);
});

test.each([
  ['read position', 700],
  ['count alone', null],
])('a chat with 300 unread messages opens around the first of them, by the %s', async (_, readSeq) => {
  server.readSeq = readSeq;
  await open(300);
  expect([...ends(), shard().unreadDividerID]).toEqual(['m681', 'm721', 41, 'm701']);
  pushStoredMessage(message(1001));
  server.history.push(message(1001));
  while (shard().hasMoreNew) expect(await loadNewerPage(CHAT)).toBe(true);
  expect(await loadNewerPage(CHAT)).toBe(false);
  expect(ends()).toEqual(['m681', 'm1001', 321]);
});

test("the first unread message is not one of one's own, and lies further back than a page", async () => {
  server.readSeq = 400;
  server.history = (server.history as ImMessage[]).map((m) => (m.seq < 410 ? { ...m, sendID: SELF } : m));
  await open(600);
  expect(shard().unreadDividerID).toBe('m410');
});

test('with a wrong unread count the newest messages show', async () => {
  server.readSeq = 1000;
  await open(400);
  expect([ids().at(-1), shard().hasMoreNew, shard().unreadDividerID]).toEqual(['m1000', false, '']);
});

test('pictures that were sent together come with the same page', async () => {
  const picture = { contentType: 102, ex: '{"groupId":"g"}' };
  const history = server.history as ImMessage[];
  server.history = history.map((m) => (m.seq > 918 && m.seq < 924 ? { ...m, ...picture } : m));
  await open();
  expect(ends()).toEqual(['m961', 'm1000', 40]);
  await loadOlderPage(CHAT);
  expect([...ends(), shard().hasMoreOld]).toEqual(['m919', 'm1000', 82, true]);
});

test('whoever comes back from another page finds all that was loaded; the next visit begins anew', async () => {
  await open();
  while (ids().length < 400) await loadOlderPage(CHAT);
  server.history.push(message(1001), message(1002));
  useMessageStore.getState().openConversation(CHAT, { unread: 2, selfID: SELF, latestID: 'm1002', left: shard() });
  expect(historyPhaseOf(shard())).toBe('ready');
  await loadFirstScreen(CHAT, { isReturn: true });
  expect([...ends(), shard().unreadDividerID]).toEqual(['m601', 'm1002', 402, 'm1001']);
  await open();
  expect(ends()).toEqual(['m963', 'm1002', 40]);
});

test('a page that comes after the list has gone elsewhere is dropped', async () => {
  await open();
  await locateMessage(CHAT, 'm500');
  const pages = [loadNewerPage(CHAT), loadOlderPage(CHAT)];
  await showNewestMessages(CHAT);
  await Promise.all(pages);
  expect([...ends(), shard().hasMoreNew]).toEqual(['m961', 'm1000', 40, false]);
});

test('a chat that was left far up is there again, also when another page showed another place of it', async () => {
  await open();
  await locateMessage(CHAT, 'm500');
  const left = shard();
  await open();
  await locateMessage(CHAT, 'm100');
  useMessageStore.getState().openConversation(CHAT, { latestID: 'm1000', left });
  expect([historyPhaseOf(shard()), ...ends()]).toEqual(['ready', 'm480', 'm520', 41]);
  server.history = (server.history as ImMessage[]).map((m) => (m.seq === 490 ? { ...m, ex: 'edited' } : m));
  await loadFirstScreen(CHAT, { isReturn: true });
  expect([shard().hasMoreNew, shard().messageList.find(({ seq }) => seq === 490)?.ex]).toEqual([true, 'edited']);
  expect(ids().at(-1)).toBe('m520');
});

test('an empty answer counts only when the core knows what there is', async () => {
  writeHistory(0);
  useConnectionStore.setState({ state: 'connecting', firstSyncSettled: false });
  await open();
  expect(historyPhaseOf(shard())).toBe('failed');
  useConnectionStore.setState({ state: 'connected', firstSyncSettled: true });
  await loadFirstScreen(CHAT);
  expect(historyPhaseOf(shard())).toBe('ready');
});

test('a chat that was left and opened again loads for the new visit', async () => {
  useMessageStore.getState().openConversation(CHAT);
  const first = loadFirstScreen(CHAT);
  useMessageStore.getState().closeConversation(CHAT);
  await Promise.all([first, open()]);
  expect(ends()).toEqual(['m961', 'm1000', 40]);
});

test('a message that arrives with the first page is listed once', async () => {
  server.beforeAnswer = () => {
    server.beforeAnswer = () => {};
    server.history.push(message(1001));
    pushStoredMessage(message(1001));
    pushStoredMessage(message(1002));
  };
  await open();
  expect(ids().slice(-3)).toEqual(['m1000', 'm1001', 'm1002']);
});

test('older pages follow each other to the beginning, one at a time', async () => {
  writeHistory(100);
  await open();
  expect(await Promise.all([loadOlderPage(CHAT), loadOlderPage(CHAT)])).toEqual([true, false]);
  expect(await loadOlderPage(CHAT)).toBe(true);
  expect([...ends(), shard().hasMoreOld]).toEqual(['m1', 'm100', 100, false]);
  expect(await loadOlderPage(CHAT)).toBe(false);
});

test('a message that is looked for shows with all up to the newest, one far away among its neighbours', async () => {
  await open();
  expect(await Promise.all([locateMessage(CHAT, 'm900'), locateMessage(CHAT, 'm900')])).toEqual([true, false]);
  expect(ends()).toEqual(['m881', 'm1000', 120]);
  expect(await locateMessage(CHAT, 'm30')).toBe(true);
  expect([...ends(), shard().hasMoreOld, shard().hasMoreNew]).toEqual(['m10', 'm50', 41, true, true]);
  expect(await locateMessage(CHAT, 'm995')).toBe(true);
  expect([...ends(), shard().hasMoreNew]).toEqual(['m975', 'm1000', 26, false]);
  expect(await locateMessage(CHAT, 'gone')).toBe(false);
});

test('who writes further up comes back to the newest messages, and to those that came meanwhile', async () => {
  await open();
  await locateMessage(CHAT, 'm30');
  pushStoredMessage(message(1001));
  server.history.push(message(1001));
  await showNewestMessages(CHAT);
  expect([...ends(), shard().hasMoreNew]).toEqual(['m962', 'm1001', 40, false]);
  pushStoredMessage(message(1002));
  expect(ids().at(-1)).toBe('m1002');
});
