/*
 * Plays a message storage, a shaky connection and a reader against one chat history and checks
 * which sequence numbers end up listed. write fills the storage alone, tell announces a message to
 * the page, and sync plays the events of a sync; many cases turn on the order of these three.
 * Before each test the storage is reset to 1 to 100 and a fresh history is opened and handed to
 * keepCurrent. Its first page holds 40 messages, which is why so many expected lists begin at 61.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import { clearStoredConversation, pushStoredMessage } from '@/messages/useMessageStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import { catchUpTo, keepCurrent } from './catchUp';
import { createHistory, type History } from './history';
import { core, holdReads, resetCore, storedMessage, storedRange } from './testCore';

vi.mock('@/im/imsdk', () => import('./testCore'));

const SELF = '1';

let history: History;
const listedSeqs = () => history.store.getState().messageList.map(({ seq }) => seq);
const range = (from: number, to: number) => storedRange(from, to).map(({ seq }) => seq);

/**
 * The page learns nothing of these until it reads the storage.
 */
const write = (from: number, to: number) => void core.history.push(...storedRange(from, to));
/** The core tells of a message, which a full storage may not have taken. */
const tell = (seq: number, fields: Partial<ImMessage> = {}) =>
  pushStoredMessage(storedMessage(seq, fields), () => true);

const { onConnectFailed, onSyncStart, onSyncFinish } = useConnectionStore.getState();
/** All that was asked for has been answered. */
const settle = () => new Promise((resolve) => setTimeout(resolve));
/**
 * Start and finish come without a pause; the turn waited afterwards lets the reads they set off
 * come back.
 */
async function sync(isFull = false): Promise<void> {
  onSyncStart(isFull);
  onSyncFinish();
  await settle();
}

beforeEach(async () => {
  useUserStore.setState({ selfInfo: { userID: SELF, nickname: '', faceURL: '' } });
  useConversationStore.setState({ conversationList: [] });
  // Ends whatever connection state the test before left behind, while there is no new history yet
  // that could react to it.
  await sync();
  resetCore(storedRange(1, 100));
  history = createHistory('si_1_2');
  await history.open();
  // Vitest calls a function returned from beforeEach once the test is over, so this stops the
  // watching.
  return keepCurrent(history);
});

test('closes the hole that a new message leaves behind it, without dropping what was read', async () => {
  // One more page makes the list begin at 21. The expected range therefore shows both that this
  // page survived and that 101 to 249 were filled in.
  await history.loadOlder();
  onConnectFailed();
  write(101, 250);
  onSyncStart(false);
  onSyncFinish();
  tell(250);
  await settle();
  expect(listedSeqs()).toEqual(range(21, 250));
});

test('the line stands above what came while the phone was away, and not above what comes after that', async () => {
  /** What the core tells of the chat during a sync. */
  const syncWith = async (unread: Partial<ImConversation>) => {
    onSyncStart(false);
    const conversation = { conversationID: 'si_1_2', ...unread } as ImConversation;
    useConversationStore.setState({ conversationList: [conversation] });
    onSyncFinish();
    await settle();
  };
  write(101, 250);
  // With 110 as the last one read, the first unread message is 111, and the line belongs above it.
  await syncWith({ unreadCount: 140, hasReadSeq: 110 });
  expect(history.store.getState()).toMatchObject({ unreadID: 'm111', newerCursor: '' });

  // written before the sync has ended
  write(251, 300);
  tell(301, { sendID: SELF });
  await syncWith({ unreadCount: 50, hasReadSeq: 250 });
  // The line keeps its first place: the 50 unread messages from 251 on do not move it.
  expect(history.store.getState().unreadID).toBe('m111');

  // marked as unread by hand
  await syncWith({ unreadCount: 1, hasReadSeq: 301 });
  write(302, 302);
  tell(302);
  expect(history.store.getState().unreadID).toBe('m111');
});

test('a connection that breaks off while reading on leaves a list that takes new messages, and no hole later', async () => {
  write(101, 200);
  // The connection goes with the first answer: one page gets through, up to 140, and 141 to 200
  // stay unread.
  core.beforeAnswer = () => {
    core.isOnline = false;
  };
  await sync();
  expect(listedSeqs()).toEqual(range(61, 140));
  // An empty cursor means that the list takes new messages at its end, so 201 is listed right
  // behind 140 until the next sync fills the gap.
  expect(history.store.getState().newerCursor).toBe('');

  write(201, 201);
  tell(201);
  expect(listedSeqs().slice(-2)).toEqual([140, 201]);
  Object.assign(core, { isOnline: true, beforeAnswer: () => {} });
  await sync();
  expect(listedSeqs()).toEqual(range(61, 201));
});

test('a chat that is opened during the sync reads on as well', async () => {
  // The first read stays unanswered until answer is called, so the whole sync passes before the
  // chat has loaded.
  const answer = holdReads();
  history = createHistory('si_1_2');
  void history.open();
  const stop = keepCurrent(history);
  core.beforeAnswer = () => {
    // Takes itself out first, or each further answer would write 101 to 150 once more.
    core.beforeAnswer = () => {};
    write(101, 150);
  };
  await sync();
  answer();
  await settle();
  stop();
  expect(listedSeqs()).toEqual(range(61, 150));
});

test('a chat that could not be loaded comes by itself when the line lives again without a break', async () => {
  vi.useFakeTimers();
  core.isOnline = false;
  history = createHistory('si_1_3');
  const stop = keepCurrent(history);
  await history.open();
  // An own message in the list must not make the chat pass for loaded: the phase is still expected
  // to be 'failed'.
  tell(0, { clientMsgID: 'written meanwhile', sendID: SELF, status: 3 });
  // Ten minutes with fewer than 20 requests leave room for about one every 30 seconds, so the
  // attempts have to be spaced out.
  await vi.advanceTimersByTimeAsync(600_000);
  // Noted now and checked once the real clock is back, so that a failed check cannot leave fake
  // timers to the tests that follow.
  const { phase } = history.store.getState();
  const asked = core.asked.length;
  core.isOnline = true;
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  stop();
  expect(phase).toBe('failed');
  // rather a refusal than a dead line
  expect(asked).toBeLessThan(20);
  expect(history.store.getState().phase).toBe('ready');
});

test('whoever reads above many unsent messages stays there', async () => {
  const unsent = Array.from({ length: 50 }, (_, n) => storedMessage(0, { clientMsgID: `unsent${n}`, status: 3 }));
  core.history.push(...unsent);
  history = createHistory('si_1_2');
  await history.open();
  const stop = keepCurrent(history);
  for (const _ of [1, 2]) await history.loadOlder();
  // The length is compared because the unsent messages all carry the number 0 and could not be
  // told apart by it.
  const before = listedSeqs().length;
  await sync();
  stop();
  expect(listedSeqs().length).toBe(before);
});

test('an own message that is numbered during the sync hides nothing that was written before it', async () => {
  write(101, 200);
  // The list now ends with 150 while 101 to 149 are unread. Reading on from the highest number
  // listed would skip them.
  tell(150, { sendID: SELF });
  await sync();
  expect(listedSeqs()).toEqual(range(61, 200));
});

test('after the server was put back from a backup the list holds what it has', async () => {
  // The storage shrinks from 100 messages to 6, so a full sync has to take entries away and not
  // only add some.
  core.history = storedRange(1, 6);
  await sync(true);
  expect(listedSeqs()).toEqual(range(1, 6));
});

test('a list that lags behind its conversation reads on to the end', async () => {
  write(101, 200);
  // m100 is listed already, so nothing is read although the storage goes on to 200; only an ID
  // that the list lacks sets the reading off.
  await catchUpTo(history, 'm100');
  expect(listedSeqs()).toEqual(range(61, 100));
  await catchUpTo(history, 'm200');
  expect(listedSeqs()).toEqual(range(61, 200));
});

test('a message that an earlier page left on its way shows how far it has come', async () => {
  // Listed without a number first, then stored under the same ID with one: the stored state must
  // replace the listed one.
  tell(0, { clientMsgID: 'm101', status: 1 });
  write(101, 101);
  await catchUpTo(history, 'm101');
  expect(history.store.getState().messageList.at(-1)).toMatchObject({ seq: 101, status: 2 });
});

test.each(['was told here', 'was missed'])(
  'a history that was cleared elsewhere, which %s, is read anew',
  async (how) => {
    // Only the first case also announces the clearing; in the second the list has to find out
    // while it reads.
    Object.assign(core, { history: storedRange(300, 301), minSeq: 300 });
    if (how === 'was told here') clearStoredConversation('si_1_2', 299);
    await catchUpTo(history, 'm301');
    expect(listedSeqs()).toEqual([300, 301]);
  },
);

test('messages that a full storage did not take stay listed, and those that follow come once there is room', async () => {
  // Told but never written: the sync finds a storage that ends at 100 and must not take these two
  // for deleted.
  tell(101);
  tell(102);
  await sync();
  expect(listedSeqs()).toEqual(range(61, 102));
  write(101, 110);
  await sync();
  expect(listedSeqs()).toEqual(range(61, 110));
});

/** People write, the connection comes and goes, the reader goes here and there: all of it at any moment. */
async function liveThrough(seed: number): Promise<number[]> {
  let state = seed;
  const pick = (limit: number) => {
    // A small generator of its own, so that a seed gives the same numbers in the same order on
    // every run. The product stays below 2^53 and is therefore exact.
    state = (state * 48_271 + 11) % 2_147_483_647;
    return state % limit;
  };
  const wait = async (turns: number) => {
    for (let turn = 0; turn < turns; turn += 1) await new Promise((resolve) => setImmediate(resolve));
  };
  core.beforeReading = core.beforeAnswer = () => wait(pick(5));
  // What lies between stored and sent has been written by people but has not reached the device.
  let [isConnected, stored, sent] = [true, 100, 100];
  const deliver = () => {
    for (; stored < sent; stored += 1) {
      write(stored + 1, stored + 1);
      tell(stored + 1);
    }
    const latestID = `m${stored}`;
    // The ID is fixed now and used nine turns later, when the list may have moved on or may still
    // lag behind.
    void wait(9).then(() => catchUpTo(history, latestID));
  };
  for (let step = 0; step < 60; step += 1) {
    const wish = pick(9);
    // One burst in four brings 90 messages, more than two pages, so that catching up takes several
    // reads.
    if (wish < 3) sent += pick(4) === 0 ? 90 : 2;
    if (wish < 3 && isConnected) deliver();
    if (wish === 3) onConnectFailed();
    if (wish === 3) isConnected = false;
    if (wish === 4 && !isConnected) {
      onSyncStart(false);
      await wait(pick(4));
      // What was missed is stored without being told, as in a sync. Up to one further message is
      // left for deliver, which also tells of it.
      write(stored + 1, sent);
      stored = sent;
      sent += pick(2);
      isConnected = true;
      onSyncFinish();
      deliver();
    }
    if (wish === 5) void history.locate(`m${1 + pick(stored)}`);
    if (wish === 6) void history.showNewest();
    if (wish === 7) void history.loadNewer();
    if (wish === 8) void history.loadOlder();
    await wait(pick(5));
  }
  Object.assign(core, { beforeReading: () => {}, beforeAnswer: () => {} });
  deliver();
  await sync();
  await wait(20);
  // The reader may have stopped far up in the history, so the list is read to its end before the
  // last number is compared.
  while (history.store.getState().newerCursor) await history.loadNewer();
  expect(listedSeqs().at(-1), `the end of ${seed}`).toBe(sent);
  return listedSeqs();
}

test.each(Array.from({ length: 40 }, (_, index) => index + 1))(
  'nothing is missing in the middle, run %i',
  async (seed) => {
    const seqs = await liveThrough(seed);
    // The list must equal every number from its first to its last, so a hole, a duplicate or a
    // wrong order fails alike, wherever the reader began.
    expect(seqs).toEqual(range(seqs[0] ?? 0, seqs.at(-1) ?? 0));
  },
);
