/*
 * Checks that the open chat's list has no holes after a sync, a broken connection or a cleared
 * history. The shared world object holds both sides: what the server has and what the list shows.
 * The mocked SDK reads the first, the mocked store changes the second, and the code under test
 * moves messages between them. The reading point lives in the tested module and is not reset
 * between tests, so each test has to end caught up.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { catchUpOpenChat, noteOpenChat, resyncActiveConversationIfStale } from './openChatCatchUp';

/**
 * Mock factories run before the module's own constants exist, so the state they use has to be
 * hoisted with them.
 */
const world = vi.hoisted(() => ({
  /** what the server has, by seq from 1 */
  history: [] as { seq: number; clientMsgID: string; status: number }[],
  shard: {
    messageList: [] as { seq: number; clientMsgID: string; status: number; sendID?: string }[],
    hasMoreNew: false,
  },
  isOnline: true,
  /** the first message that was not cleared */
  minSeq: 1,
  /** called with every page that is read on */
  onPage: () => {},
}));

vi.mock('@/im/imsdk', () => ({
  IMSDK: {
    getAdvancedHistoryMessageListReverse: async ({
      startClientMsgID,
      count,
    }: {
      startClientMsgID: string;
      count: number;
    }) => {
      if (!world.isOnline) throw { errCode: 90004 };
      // Runs before the page is returned, so a hook that cuts the connection here still lets this
      // page through, and the next request fails.
      world.onPage();
      const start = world.history.findIndex(({ clientMsgID }) => clientMsgID === startClientMsgID);
      // The same code that the reader takes for an unknown start message; it then asks whether the
      // history was cleared.
      if (start < 0) throw { errCode: 1004 };
      const messageList = world.history.slice(start + 1, start + 1 + count);
      // After m100 of 200 messages a page of 40 ends at m140, so isEnd is false; after m180 it is
      // true.
      return { data: { messageList, isEnd: start + 1 + count >= world.history.length } };
    },
    findMessageList: async ([{ clientMsgIDList }]: [{ clientMsgIDList: string[] }]) => ({
      data: {
        findResultItems: [
          { messageList: world.history.filter(({ clientMsgID }) => clientMsgIDList.includes(clientMsgID)) },
        ],
      },
    }),
    getMultipleConversation: async () => ({ data: [{ minSeq: world.minSeq }] }),
    getAdvancedHistoryMessageList: async () => ({ data: { messageList: world.history.slice(-20), isEnd: true } }),
  },
}));
vi.mock('@/store/useUserStore', () => ({ selfUserID: () => 'me' }));
vi.mock('@/messages/useMessageStore', () => ({
  currentPushMark: () => 0,
  updateStoredMessage: (message: ImMessage) => {
    const listed = world.shard.messageList.find(({ clientMsgID }) => clientMsgID === message.clientMsgID);
    // A message that is not listed is ignored, since the copy goes into a throwaway object.
    Object.assign(listed ?? {}, message);
  },
  // The spread copies the flags, so a caller keeps the hasMoreNew of the moment it asked, while
  // the message array itself is shared.
  getMessageShard: () => ({ ...world.shard, anchorGen: 1, initLoading: false }),
  useMessageStore: {
    getState: () => ({
      activeConversationID: 'open',
      appendNewerPage: (_: string, page: ImMessage[], isEnd: boolean) => {
        // Pages may overlap the list, so known messages are dropped and the rest is sorted by seq.
        const known = new Set(world.shard.messageList.map(({ clientMsgID }) => clientMsgID));
        world.shard.messageList.push(...page.filter(({ clientMsgID }) => !known.has(clientMsgID)));
        world.shard.messageList.sort((a, b) => a.seq - b.seq);
        world.shard.hasMoreNew = !isEnd;
        return true;
      },
      applyHistoryPage: (_: string, page: ImMessage[]) => {
        world.shard.messageList = [...page];
        return true;
      },
    }),
  },
}));

/**
 * Both ends are included: messages(51, 100) gives 50 messages, m51 to m100.
 */
const messages = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => ({
    seq: from + index,
    clientMsgID: `m${from + index}`,
    status: 2,
  }));
const listedSeqs = () => world.shard.messageList.map(({ seq }) => seq);
const range = (from: number, to: number) => messages(from, to).map(({ seq }) => seq);

test('after the server was put back from a backup the list holds what it has', async () => {
  world.shard.messageList = messages(1, 9);
  world.history = messages(1, 6);
  // True empties the reading point, so the newest page replaces the list, and 7 to 9, which the
  // server lacks, go away.
  await catchUpOpenChat(true);
  expect(listedSeqs()).toEqual(range(1, 6));
});

beforeEach(async () => {
  Object.assign(world, {
    history: messages(1, 200),
    shard: { messageList: messages(51, 100), hasMoreNew: false },
    isOnline: true,
    minSeq: 1,
    onPage: () => {},
  });
});

test('closes the hole that a new message leaves behind it, without dropping what was read', async () => {
  noteOpenChat();
  world.shard.messageList.push(...messages(200, 200));
  // Reads from m100 in three pages, 101 to 140, 141 to 180 and 181 to 200; the m200 already listed
  // is not added twice.
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 200));
});

test('what could not be read goes on at the next sync, from the same point', async () => {
  noteOpenChat();
  world.isOnline = false;
  await catchUpOpenChat();
  world.shard.messageList.push(...messages(200, 200));
  world.isOnline = true;
  // The point m100 from the failed attempt is kept. A new one would be m200, and 101 to 199 would
  // stay missing.
  noteOpenChat();
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 200));
});

test('a connection that breaks off while reading on leaves a list that takes new messages, and no hole later', async () => {
  noteOpenChat();
  world.onPage = () => {
    world.isOnline = false;
  };
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 140));
  // The first page had set this to true because more was to come; the failure has to set it back,
  // or the later catch-up would leave the list alone.
  expect(world.shard.hasMoreNew).toBe(false);

  world.shard.messageList.push(...messages(200, 200));
  Object.assign(world, { isOnline: true, onPage: () => {} });
  noteOpenChat();
  // Starts from m100 again, not from m140; the 40 messages read before are simply known.
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 200));
});

test('a chat that was opened during the sync reads on as well', async () => {
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 200));
});

test('an own message that is numbered during the sync hides nothing that was written before it', async () => {
  // Taking m150 as the reading point would leave out 101 to 149. An own message that jumps ahead
  // of m100 is passed over, so reading starts there.
  world.shard.messageList.push({ clientMsgID: 'm150', seq: 150, status: 2, sendID: 'me' });
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 200));
});

test('a list that lags behind its conversation reads on to the end', async () => {
  // The latest message is already the last one listed, so nothing is read.
  await resyncActiveConversationIfStale('open', 'm100');
  expect(listedSeqs()).toEqual(range(51, 100));
  await resyncActiveConversationIfStale('open', 'm200');
  expect(listedSeqs()).toEqual(range(51, 200));
});

test('a message that an earlier page left on its way shows how far it has come', async () => {
  const [last] = messages(200, 200);
  // Still unsent in the list, with seq 0, while the server's copy has seq 200 and status 2; the
  // refresh takes over that copy.
  world.shard.messageList = [...messages(190, 199), { clientMsgID: 'm200', seq: 0, status: 1 }];
  await resyncActiveConversationIfStale('open', 'm200');
  expect(world.shard.messageList.at(-1)).toEqual(last);
});

test('a list without a known message, or with one that was cleared elsewhere, is read anew', async () => {
  world.shard.messageList = [];
  await resyncActiveConversationIfStale('open', 'm200');
  expect(listedSeqs()).toEqual(range(181, 200));
  // m200 is unknown to the server now and its seq 200 lies below minSeq 300, so it counts as
  // cleared and the first page is read anew.
  Object.assign(world, { history: messages(300, 301), minSeq: 300 });
  await resyncActiveConversationIfStale('open', 'm301');
  expect(listedSeqs()).toEqual([300, 301]);
});

test('messages that a full storage did not take stay listed, and those that follow come once there is room', async () => {
  world.shard.messageList.push(...messages(101, 102));
  world.history = messages(1, 100);
  // m102 is unknown as well, but its seq is not below minSeq 1. The read therefore fails, the list
  // stays, and m102 remains the point for the next call.
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 102));
  world.history = messages(1, 110);
  await catchUpOpenChat();
  expect(listedSeqs()).toEqual(range(51, 110));
});
