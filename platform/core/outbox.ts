import type { ConvState, ImRequests } from '@platform/wire';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import type { ImMessage } from '@/im/types';
import { hasLocalMedia, type MessageFiles, type UploadFile, uploadAttachments } from './attachments';
import type { Connection } from './connection';
import { mergeState, parseLatest } from './conversationState';
import type { Conversations } from './conversations';
import { CODE, CoreError, isNoConnection, noConnection } from './coreError';
import type { CoreEnvironment } from './environment';
import type { History } from './history';
import { createLane, type Lane } from './lane';
import type { LocalDatabase } from './localDatabase';
import { toRow } from './messageRows';
import type { MessageTables } from './messageTables';
import type { OpenConversation } from './openConversation';
import { isCallSignal } from './signals';

const GIVE_UP_MS = 25_000;
/** A message whose sending the end of the page interrupted is sent after all, unless it has grown old. */
const RESUME_WITHIN_MS = 5 * 60_000;

const SENDING = 1;
const FAILED = 3;

interface SendArgument {
  recvID: string;
  groupID: string;
  message: ImMessage;
  isOnlineOnly?: boolean;
}

interface Outbox {
  send(argument: SendArgument): Promise<ImMessage>;
  keepFiles(clientMsgID: string, files: MessageFiles): void;
  /** A new connection is there: whatever has no answer yet goes out again, in the same order. */
  repeat(): void;
  /** Takes up what the last page left unfinished. */
  resume(): Promise<void>;
  /** Resolves when nothing waits for an answer. */
  settled(): Promise<unknown>;
  /** The session ends: nothing more goes out. */
  close(): void;
}

interface Job {
  message: ImMessage;
  isSignal: boolean;
  isOnlineOnly: boolean;
  resolve(message: ImMessage): void;
  reject(error: unknown): void;
  stopTimer(): void;
}

interface OutboxParts {
  selfID: string;
  env: CoreEnvironment;
  db: LocalDatabase;
  lane: Lane;
  conversations: Conversations;
  tables: MessageTables;
  history: History;
  connection: Connection;
  openConversation: OpenConversation;
  upload: UploadFile;
}

export function createOutbox(parts: OutboxParts): Outbox {
  const { selfID, env, db, lane, conversations, tables, history, connection, openConversation, upload } = parts;
  const files = new Map<string, MessageFiles>();
  const underWay = new Map<string, Promise<ImMessage>>();
  /** Sent or about to be, in the order in which they became ready. */
  const waiting = new Set<Job>();
  const preparation = new Map<string, Lane>();
  let closed = false;

  function prepareInOrder<T>(conversationID: string, task: () => Promise<T>): Promise<T> {
    const inOrder = preparation.get(conversationID) ?? createLane();
    preparation.set(conversationID, inOrder);
    return inOrder(task);
  }

  async function acknowledge({ message: sent, isSignal }: Job, answer: ImRequests['sendMessage']['d']) {
    const conversationID = sent.conversationID ?? '';
    const message: ImMessage = { ...sent, ...answer.message, conversationID };
    if (isSignal) return message;
    await tables.store(conversationID, [message]);
    await db.run('deleteSendingMessage', conversationID, message.clientMsgID);
    if (answer.conversation) await showLatest(answer.conversation, message);
    files.delete(message.clientMsgID);
    return message;
  }

  async function showLatest(state: ConvState, message: ImMessage) {
    // A repeated send is answered as the first time; the chat may have gone on since.
    const latest = state.latestMsg ?? (state.maxSeq === message.seq ? message : null);
    await conversations.store([mergeState(conversations.get(state.conversationID), state, latest)]);
    conversations.announceUnread();
  }

  async function fail(message: ImMessage) {
    const conversationID = message.conversationID ?? '';
    const failed: ImMessage = { ...message, status: FAILED };
    await tables.update(conversationID, message.clientMsgID, { status: FAILED });
    await db.run('deleteSendingMessage', conversationID, message.clientMsgID);
    const conversation = conversations.get(conversationID);
    if (!conversation) return;
    const latest = parseLatest(conversation.latestMsg);
    if (latest && latest.clientMsgID !== message.clientMsgID && latest.sendTime > message.sendTime) return;
    const latestMsgSendTime = Math.max(conversation.latestMsgSendTime, message.sendTime);
    await conversations.store([{ ...conversation, latestMsg: JSON.stringify(failed), latestMsgSendTime }]);
  }

  function transmit(job: Job) {
    const { conversationID: _, ...message } = job.message;
    const { recvID, groupID } = message;
    const argument = { recvID, groupID, message, ...(job.isOnlineOnly ? { isOnlineOnly: true } : {}) };
    connection.request('sendMessage', argument, { withinMs: null, apply: (answer) => acknowledge(job, answer) }).then(
      (message) => settle(job, () => job.resolve(message)),
      (error) => {
        // After a broken connection the next one takes it up.
        if (!isNoConnection(error)) settle(job, () => job.reject(error));
      },
    );
  }

  /** From ready to answered, over as many connections as it takes. */
  function deliver(message: ImMessage, isSignal: boolean, isOnlineOnly: boolean): Promise<ImMessage> {
    return new Promise<ImMessage>((resolve, reject) => {
      const job: Job = { message, isSignal, isOnlineOnly, resolve, reject, stopTimer: () => {} };
      job.stopTimer = env.after(GIVE_UP_MS, () => settle(job, () => reject(noConnection())));
      waiting.add(job);
      transmit(job);
    });
  }

  function settle(job: Job, how: () => void) {
    job.stopTimer();
    waiting.delete(job);
    how();
  }

  /** Gives the stored copy of a message that was sent already, else a place among the others. */
  async function prepare(message: ImMessage): Promise<{ sent: ImMessage | null; written: Promise<unknown> }> {
    const { clientMsgID, conversationID = '' } = message;
    const [stored] = await Promise.all([
      tables.find(conversationID, clientMsgID),
      history.ensureNewest(conversationID),
    ]);
    if (stored && stored.seq > 0) return { sent: stored, written: Promise.resolve() };
    const written = lane(() =>
      Promise.all([
        stored ? tables.update(conversationID, clientMsgID, toRow(message)) : tables.insert(message),
        stored && db.run('deleteSendingMessage', conversationID, clientMsgID),
        db.run('insertSendingMessage', { conversationID, clientMsgID, ex: '' }),
      ]),
    );
    return { sent: null, written };
  }

  async function withUploads(message: ImMessage): Promise<ImMessage> {
    const uploaded = await uploadAttachments(message, files.get(message.clientMsgID), upload);
    const { content } = toRow(uploaded);
    // In the lane, where the message itself is written first.
    await lane(() => tables.update(message.conversationID ?? '', message.clientMsgID, { content }));
    return uploaded;
  }

  /** A message without files is handed over at once, so that the next one cannot overtake it. */
  async function finish(message: ImMessage): Promise<ImMessage> {
    try {
      return await deliver(hasLocalMedia(message) ? await withUploads(message) : message, false, false);
    } catch (error) {
      // What the end of the session interrupts is taken up by the next one.
      if (!closed) await lane(() => fail(message));
      throw error;
    }
  }

  async function sendStored(message: ImMessage): Promise<ImMessage> {
    const conversationID = message.conversationID ?? '';
    // The message leaves while it is written down; its answer is handled after that, in the lane.
    const { outcome } = await prepareInOrder(conversationID, async () => {
      // A text is written down before anybody is asked anything.
      await openConversation({ userID: message.recvID, groupID: message.groupID }, { named: false });
      const { sent, written } = await prepare(message);
      return { outcome: Promise.all([sent ?? finish(message), written]) };
    });
    const [delivered] = await outcome;
    return delivered;
  }

  async function send({ recvID, groupID, message, isOnlineOnly = false }: SendArgument): Promise<ImMessage> {
    const addressed: ImMessage = {
      ...message,
      recvID: groupID ? '' : recvID,
      groupID,
      sessionType: groupID ? 3 : 1,
      conversationID: groupID ? groupConversationID(groupID) : pairConversationID(selfID, recvID),
      status: SENDING,
    };
    if (isOnlineOnly || isCallSignal(message)) return deliver(addressed, true, isOnlineOnly);
    return sendStored(addressed);
  }

  function track(clientMsgID: string, sending: Promise<ImMessage>): Promise<ImMessage> {
    const tracked = sending.finally(() => underWay.delete(clientMsgID));
    underWay.set(clientMsgID, tracked);
    return tracked;
  }

  return {
    keepFiles: (clientMsgID, kept) => files.set(clientMsgID, kept),
    async send(argument) {
      const { recvID, groupID, message } = argument;
      if (!message?.clientMsgID || (!recvID && !groupID)) {
        throw new CoreError(CODE.BadArgument, 'a message and a receiver are needed');
      }
      if (underWay.has(message.clientMsgID)) throw new CoreError(CODE.AlreadySending, 'this message is being sent');
      return track(message.clientMsgID, send(argument));
    },
    repeat() {
      for (const job of waiting) transmit(job);
    },
    async resume() {
      const left = await db.list<{ conversationID: string; clientMsgID: string }>('getAllSendingMessages');
      for (const { conversationID, clientMsgID } of left) {
        const message = await tables.find(conversationID, clientMsgID);
        if (!message || message.seq > 0) {
          await db.run('deleteSendingMessage', conversationID, clientMsgID);
        } else if (hasLocalMedia(message) || env.now() - message.createTime > RESUME_WITHIN_MS) {
          await fail(message);
        } else {
          // Nobody waits for it: its state tells how it went.
          track(clientMsgID, finish(message)).catch(() => {});
        }
      }
    },
    settled: () => Promise.allSettled(underWay.values()),
    close() {
      closed = true;
      for (const job of waiting) settle(job, () => job.reject(noConnection()));
      files.clear();
    },
  };
}
