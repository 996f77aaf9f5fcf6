/*
 * Runs the history against a real table layout in an in-memory SQLite, with a function in place of
 * the server. The first test builds random chats with gaps, unsent and deleted messages, reads
 * each one to the end in both directions, and compares the result with the list noted while
 * building. The other two refuse all requests and check where a page stops and when an error has
 * to come instead. The database is shared by all tests, so each chat needs a conversation ID of
 * its own.
 */
import { expect, test, vi } from 'vitest';
import { createLane } from '@/base/lane';
import type { ImMessage } from '@/im/types';
import type { DbResult } from '@/localdb/dbResult';
import { methods } from '@/localdb/methods';
import type { Connection } from './connection';
import { createConversations } from './conversations';
import { noConnection } from './coreError';
import { createHistory } from './history';
import { createLocalDatabase } from './localDatabase';
import { createMessageTables } from './messageTables';
import { conversationRecord } from './records';

// Vitest moves this call above the imports, so the database methods imported below already get the
// replacement.
vi.mock('@/localdb/openSqlite', () => import('@/localdb/memorySqlite'));

const database = methods as unknown as Record<string, (...params: unknown[]) => Promise<DbResult>>;
const db = createLocalDatabase({
  // Calls the methods directly, without a worker. An unknown name is rejected with that name as
  // its text, so a misspelt one shows up in the failure.
  call: (method, params) => database[method]?.(...params) ?? Promise.reject(new Error(method)),
  restart() {},
});
// Awaited at the top level, so the tables exist before the first test is registered.
await db.run('initDB', 'ann', '');

/** The same numbers for the same seed, so that a failure can be repeated. */
function randomFrom(seed: number) {
  // Results lie from 0 up to but not including 1. Seed 0 begins with 12345 / 2147483648, about
  // 0.0000057. Large products are rounded, but in the same way on each run.
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}

/**
 * A seq of 0 makes a message that never reached the server: it has no server ID, gets status 3,
 * and is from 'ann', because 0 % 3 is 0.
 */
const messageOf = (conversationID: string, id: string, seq: number, sendTime: number): ImMessage => ({
  clientMsgID: id,
  serverMsgID: seq ? `s-${id}` : '',
  seq,
  sendID: seq % 3 ? 'ben' : 'ann',
  recvID: 'ann',
  groupID: '',
  sessionType: 1,
  contentType: 101,
  status: seq ? 2 : 3,
  isRead: false,
  sendTime,
  createTime: sendTime,
  senderNickname: '',
  senderFaceUrl: '',
  senderPlatformID: 5,
  ex: '',
  localEx: '',
  conversationID,
  textElem: { content: id },
});

/** A chat of which this device saw only parts, with messages that never left it in between. */
async function patchyChat(seed: number, length: number) {
  const random = randomFrom(seed);
  const conversationID = `si_ann_ben${seed}`;
  const tables = createMessageTables(db);
  const onServer: ImMessage[] = [];
  const visible: string[] = [];
  // Can come out as 0, which hides nothing, just like 1.
  const minSeq = random() < 0.3 ? Math.floor(random() * length) : 1;
  let isOnline = true;
  for (let seq = 1; seq <= length; seq += 1) {
    // Two neighbours share a time: seq 2 and 3 both get 1001. So the order cannot rest on the time
    // alone.
    const message = messageOf(conversationID, `m${seq}`, seq, 1000 + Math.floor(seq / 2));
    // Such a message keeps its seq, so it is no gap, but it must not appear on a page.
    if (random() < 0.15) message.status = 4;
    onServer.push(message);
    if (seq < minSeq) continue;
    if (message.status < 4) visible.push(message.clientMsgID);
    // Flips about once in ten messages, so the stored seqs come in runs with gaps between them.
    if (random() < 0.1) isOnline = !isOnline;
    const sendsInVain = random() < 0.1;
    if (isOnline) await tables.store(conversationID, [message]);
    // The clock of the device may be wrong.
    const clock = Math.floor(random() * 50_000);
    // The limit is drawn again in each round, and three messages are the most that can come of it,
    // since 3 < 3 * random() is never true.
    for (let n = 0; sendsInVain && n < 3 * random(); n += 1) {
      const local = messageOf(conversationID, `l${seq}-${n}`, 0, clock + n);
      // Anchored to the current seq, whether or not that message was stored here. The test expects
      // it right behind that message, whatever its clock says.
      await tables.insert(local, seq);
      visible.push(local.clientMsgID);
    }
  }
  const conversations = createConversations(db, () => {});
  await conversations.store([conversationRecord({ conversationID, maxSeq: length, minSeq, latestMsgSendTime: 1 })]);
  interface Asked {
    before?: number;
    after?: number;
    count: number;
  }
  // Plays the server. Both limits are exclusive, and the messages nearest to the limit are given,
  // oldest first: before 6 with count 3 gives 3, 4 and 5, after 6 gives 7, 8 and 9.
  const answer = async (_: string, asked: Asked, { apply }: { apply(found: { messages: ImMessage[] }): unknown }) => {
    const { before, after = 0, count } = asked;
    const seen = onServer.filter(({ seq }) => seq >= minSeq);
    return apply({
      messages: before
        ? seen.filter(({ seq }) => seq < before).slice(-count)
        : seen.filter(({ seq }) => seq > after).slice(0, count),
    });
  };
  const request = answer as unknown as Connection['request'];
  const history = createHistory({ db, lane: createLane(), conversations, tables, request });
  return { conversationID, history, visible, random };
}

test.each(Array.from({ length: 20 }, (_, seed) => seed))(
  'history %i pages without gap or repeat, both ways',
  async (seed) => {
    // Lengths run from 10 to 295, so the longer chats cannot be filled by one fetch of the
    // smallest size.
    const chat = await patchyChat(seed, 10 + seed * 15);
    for (const direction of ['older', 'newer'] as const) {
      const read: string[] = [];
      let start = '';
      for (let isEnd = false; !isEnd; ) {
        const count = 1 + Math.floor(chat.random() * 40);
        const page = await chat.history[direction]({
          conversationID: chat.conversationID,
          startClientMsgID: start,
          count,
        });
        const ids = page.messageList.map(({ clientMsgID }) => clientMsgID);
        expect(ids.length).toBeLessThanOrEqual(count);
        // An empty page that is not the end would leave the start where it is, and a reader would
        // ask for the same page again.
        if (!page.isEnd) expect(ids.length).toBeGreaterThan(0);
        // Pages are oldest first in both directions, so an older page goes in front as a whole.
        if (direction === 'older') read.unshift(...ids);
        else read.push(...ids);
        // The last page may be empty; the start then stays as it was.
        start = (direction === 'older' ? ids[0] : ids.at(-1)) ?? start;
        isEnd = page.isEnd;
      }
      expect(read).toEqual(chat.visible);
    }
  },
);

function openOffline() {
  const conversations = createConversations(db, () => {});
  const tables = createMessageTables(db);
  const request: Connection['request'] = () => Promise.reject(noConnection());
  return { conversations, tables, history: createHistory({ db, lane: createLane(), conversations, tables, request }) };
}

test('without a connection a page ends before the gap, begins with the newest that is here, and is refused when there is none', async () => {
  const conversationID = 'si_ann_cat';
  const { conversations, tables, history } = openOffline();
  const newest = { conversationID, startClientMsgID: '', count: 20 };
  await conversations.store([conversationRecord({ conversationID, maxSeq: 9 })]);
  // Nothing is stored although the chat has messages up to 9. An empty page would look like an
  // empty chat.
  await expect(history.older(newest)).rejects.toMatchObject({ errCode: 90004 });

  const storing = (...seqs: number[]) =>
    tables.store(
      conversationID,
      seqs.map((seq) => messageOf(conversationID, `c${seq}`, seq, seq)),
    );
  await storing(2, 3);
  // Seq 9 is wanted but 3 is the newest stored, so the walk begins again at 3, passes 3 and 2, and
  // stops at the missing 1.
  expect((await history.older(newest)).messageList.map(({ seq }) => seq)).toEqual([2, 3]);
  await storing(8, 9);
  // Now 9 and 8 are passed and 7 is missing. The older 2 and 3 must not follow directly, as that
  // would hide the gap.
  const page = await history.older(newest);
  expect(page.messageList.map(({ seq }) => seq)).toEqual([8, 9]);
  expect(page.isEnd).toBe(false);
});

test('without a connection nobody who reads on takes an unsent message before the gap for the end of the chat', async () => {
  const conversationID = 'si_ann_dan';
  const { conversations, tables, history } = openOffline();
  await tables.store(
    conversationID,
    [1, 2].map((seq) => messageOf(conversationID, `d${seq}`, seq, seq)),
  );
  // Anchored behind seq 2, so it stands before the gap that begins at 3.
  await tables.insert(messageOf(conversationID, 'unsent', 0, 3), 2);
  await conversations.store([conversationRecord({ conversationID, maxSeq: 9 })]);

  const readFrom = (startClientMsgID: string) => history.newer({ conversationID, startClientMsgID, count: 20 });
  const { messageList, isEnd } = await readFrom('d1');
  expect([messageList.map(({ clientMsgID }) => clientMsgID), isEnd]).toEqual([['d2', 'unsent'], false]);
  // Behind d2 just the unsent message is left before the gap. A page with it alone would pass for
  // the end of the chat, so the lost connection is reported.
  await expect(readFrom('d2')).rejects.toMatchObject({ errCode: 90004 });
});
