import type { ConvState, ImRequests } from '@platform/wire';
import { createLanes, type Lane } from '@/base/lane';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { hasLocalMedia, type UploadFile, uploadAttachments, withLocalAddresses } from './attachments';
import type { Connection } from './connection';
import { mergeState, parseLatest } from './conversationState';
import type { Conversations } from './conversations';
import { CODE, CoreError, isNoConnection, noConnection } from './coreError';
import type { CoreEnvironment, StoredFiles } from './environment';
import type { LocalDatabase } from './localDatabase';
import { toRow } from './messageRows';
import type { MessageTables } from './messageTables';
import type { OpenConversation } from './openConversation';
import { isCallSignal } from './signals';
import type { UnsentFiles } from './unsentFiles';

const GIVE_UP_MS = 25_000;
/** An upload that breaks off is tried again after each of these. */
const UPLOAD_PAUSES_MS = [1000, 2000, 4000, 8000];
/** Larger than any picture: on a poor line it takes minutes. */
const LONG_UPLOAD_BYTES = 10 * 1024 * 1024;
/** A message whose sending the end of the page interrupted is sent after all, unless it has grown old. */
const RESUME_WITHIN_MS = 5 * 60_000;

interface SendArgument {
  recvID: string;
  groupID: string;
  message: ImMessage;
  isOnlineOnly?: boolean;
}

interface Outbox {
  send(argument: SendArgument): Promise<ImMessage>;
  /** A new connection is there: whatever has no answer yet goes out again, in the same order. */
  repeat(): void;
  /** Writes down what earlier pages left in other databases. */
  adopt(unsent: ImMessage[]): Promise<void>;
  /** Takes up what earlier pages left unfinished, with the files that they have stored. */
  resume(stored: StoredFiles[]): Promise<void>;
  isWaiting(): boolean;
  /** Resolves when nothing waits for an answer. */
  settled(): Promise<unknown>;
  /** Resolves when these messages, as far as they are being sent, will outlive the page. */
  written(clientMsgIDs: string[]): Promise<unknown>;
  /** The session ends: nothing more goes out. */
  close(): void;
}

interface Sending {
  /** ends when the message stands in the database */
  written: Promise<unknown>;
  /** the server's copy */
  outcome: Promise<ImMessage>;
}

interface Job {
  message: ImMessage;
  isSignal: boolean;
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
  connection: Connection;
  openConversation: OpenConversation;
  unsentFiles: UnsentFiles;
  upload: UploadFile;
  /** Something the server has could not be stored. */
  noteMissed(): void;
}

export function createOutbox(parts: OutboxParts): Outbox {
  const { selfID, env, db, lane, conversations, tables, connection, openConversation } = parts;
  const { unsentFiles, upload, noteMissed } = parts;
  const underWay = new Map<string, Sending>();
  /** Sent or about to be, in the order in which they became ready. */
  const waiting = new Set<Job>();
  const beginInOrder = createLanes();
  /** Pictures that were sent together keep their order. Films and large files have one of their own. */
  const uploadInOrder = createLanes();
  let gaveUpUploadAt = Number.NEGATIVE_INFINITY;
  let closed = false;

  async function acknowledge({ message: sent, isSignal }: Job, answer: ImRequests['sendMessage']['d']) {
    const conversationID = sent.conversationID ?? '';
    const message: ImMessage = { ...sent, ...answer.message, conversationID };
    if (isSignal) return message;
    unsentFiles.forget(message.clientMsgID);
    try {
      await tables.store(conversationID, [message]);
      await db.run('deleteSendingMessage', conversationID, message.clientMsgID);
      if (answer.conversation) await showLatest(answer.conversation, message);
    } catch (error) {
      // It has arrived all the same; the next sync stores it.
      env.logError('im: a sent message was not stored', error);
      noteMissed();
    }
    return message;
  }

  async function showLatest(state: ConvState, message: ImMessage) {
    // A repeated send is answered as the first time; the chat may have gone on since.
    const latest = state.latestMsg ?? (state.maxSeq === message.seq ? message : null);
    await conversations.store([mergeState(conversations.get(state.conversationID), state, latest)]);
    conversations.announceUnread();
  }

  /** The chats list shows what was written here before the server has it; false when the chat has gone on since. */
  async function showUnsent(message: ImMessage): Promise<boolean> {
    const conversation = conversations.get(message.conversationID ?? '');
    if (!conversation) return false;
    const latest = parseLatest(conversation.latestMsg);
    if (latest && latest.clientMsgID !== message.clientMsgID && latest.sendTime > message.sendTime) return false;
    const latestMsgSendTime = Math.max(conversation.latestMsgSendTime, message.sendTime);
    await conversations.store([{ ...conversation, latestMsg: JSON.stringify(message), latestMsgSendTime }]);
    return true;
  }

  /** Called in the lane, after all answers that are here. Gives the server's copy when the message has arrived after all. */
  async function fail(message: ImMessage): Promise<ImMessage | null> {
    const { clientMsgID, conversationID = '' } = message;
    const stored = await tables.find(conversationID, clientMsgID);
    const isUnsent = stored?.seq === 0;
    if (isUnsent) await tables.update(conversationID, clientMsgID, { status: MESSAGE_STATUS.failed });
    await db.run('deleteSendingMessage', conversationID, clientMsgID);
    if (!isUnsent) return stored;
    const failed = { ...message, status: MESSAGE_STATUS.failed };
    unsentFiles.storeFailed(failed);
    // For the open chat: nobody waits for what an earlier page had begun to send.
    if (!(await showUnsent(failed))) conversations.announceChanged([conversationID]);
    return null;
  }

  function transmit(job: Job) {
    const { conversationID: _, ...message } = job.message;
    const { recvID, groupID } = message;
    const argument = { recvID, groupID, message };
    const apply = (answer: ImRequests['sendMessage']['d']) => acknowledge(job, answer);
    const options = { withinMs: null, isProbing: true, apply, heard: () => job.stopTimer() };
    connection.request('sendMessage', argument, options).then(
      (message) => settle(job, () => job.resolve(message)),
      (error) => {
        // After a broken connection the next one takes it up.
        if (!isNoConnection(error)) settle(job, () => job.reject(error));
      },
    );
  }

  /** From ready to answered, over as many connections as it takes. */
  function deliver(message: ImMessage, isSignal: boolean): Promise<ImMessage> {
    return new Promise<ImMessage>((resolve, reject) => {
      const job: Job = { message, isSignal, resolve, reject, stopTimer: () => {} };
      job.stopTimer = env.after(GIVE_UP_MS, () => settle(job, () => reject(noConnection())));
      waiting.add(job);
      if (connection.isOnline()) transmit(job);
      else connection.check();
    });
  }

  function settle(job: Job, how: () => void) {
    job.stopTimer();
    waiting.delete(job);
    how();
  }

  /** For a message that was not stored before: its place is behind all that is known of the chat. */
  async function writeDown(message: ImMessage): Promise<void> {
    const { clientMsgID, conversationID = '' } = message;
    const { maxSeq = 0 } = conversations.get(conversationID) ?? {};
    // In this order: what the end of the page leaves as "sending" is always taken up by the next one.
    await Promise.all([
      db.run('insertSendingMessage', { conversationID, clientMsgID, ex: '' }),
      tables.insert(message, maxSeq),
    ]);
  }

  /** Called in the lane, for a message that failed before. Gives the server's copy when nothing needs sending. */
  async function takeUp(message: ImMessage): Promise<ImMessage | null> {
    const { clientMsgID, conversationID = '' } = message;
    const stored = await tables.find(conversationID, clientMsgID);
    if (stored && stored.seq > 0) return stored;
    await Promise.all([
      db.run('deleteSendingMessage', conversationID, clientMsgID),
      db.run('insertSendingMessage', { conversationID, clientMsgID, ex: '' }),
      tables.update(conversationID, clientMsgID, toRow(message)),
      showUnsent(message),
    ]);
    return null;
  }

  /** Outlasts a short loss of the network. What waited behind an upload that was given up gets one try. */
  async function uploadPatiently(message: ImMessage, since: number): Promise<ImMessage> {
    const pauses = gaveUpUploadAt > since ? [] : UPLOAD_PAUSES_MS;
    for (let tries = 0; ; tries += 1) {
      if (closed) throw noConnection();
      try {
        return await uploadAttachments(message, unsentFiles.get(message.clientMsgID), upload);
      } catch (error) {
        if (!isNoConnection(error)) throw error;
        const pause = pauses[tries];
        if (pause === undefined) {
          gaveUpUploadAt = env.now();
          throw error;
        }
        await new Promise<void>((resolve) => env.after(pause, resolve));
      }
    }
  }

  async function withUploads(message: ImMessage, since: number, written: Promise<unknown>): Promise<ImMessage> {
    const uploaded = await uploadPatiently(message, since);
    await written;
    const { content } = toRow(uploaded);
    try {
      await lane(() => tables.update(message.conversationID ?? '', message.clientMsgID, { content }));
    } catch (error) {
      // It can be sent all the same.
      env.logError('im: the address of an uploaded file was not stored', error);
    }
    return uploaded;
  }

  async function deliverWithFiles(message: ImMessage, written: Promise<unknown>): Promise<ImMessage> {
    const since = env.now();
    const isLong = (unsentFiles.get(message.clientMsgID)?.main.file.size ?? 0) > LONG_UPLOAD_BYTES;
    const { delivered } = await uploadInOrder(`${isLong ? 'long ' : ''}${message.conversationID}`, async () => ({
      delivered: deliver(await withUploads(message, since, written), false),
    }));
    return delivered;
  }

  /** A message without files is handed over at once, so that the next one cannot overtake it. */
  async function finish(message: ImMessage, written: Promise<unknown> = Promise.resolve()): Promise<ImMessage> {
    try {
      return await (hasLocalMedia(message) ? deliverWithFiles(message, written) : deliver(message, false));
    } catch (error) {
      await written;
      // What the end of the session interrupts is taken up by the next one.
      const arrived = closed ? null : await lane(() => fail(message));
      if (arrived) return arrived;
      throw error;
    }
  }

  /** Writes the message down before anybody is asked anything, and begins to send it. */
  async function begin(message: ImMessage): Promise<Sending> {
    const { clientMsgID, conversationID = '', recvID, groupID } = message;
    await openConversation({ userID: recvID, groupID }, { named: false });
    const isStored = (await tables.find(conversationID, clientMsgID)) !== null;
    const kept = unsentFiles.store(message);
    if (isStored) {
      const sent = await lane(() => takeUp(message));
      return { written: Promise.resolve(), outcome: sent ? Promise.resolve(sent) : finish(message) };
    }
    // It leaves meanwhile; its answer is handled after that, in the lane.
    // Whoever finds it in the chat, as the next page does, finds its files too.
    const writing = kept ? kept.then(() => writeDown(message)) : writeDown(message);
    const written = writing.catch((error) => env.logError('im: a message was not written down', error));
    const shown = lane(() => showUnsent(message)).catch((error) => env.logError('im: a chat was not stored', error));
    return {
      written,
      outcome: Promise.all([finish(message, written), written, shown]).then(([delivered]) => delivered),
    };
  }

  function send({ recvID, groupID, message }: SendArgument): Sending {
    const addressed: ImMessage = {
      ...message,
      recvID: groupID ? '' : recvID,
      groupID,
      sessionType: groupID ? 3 : 1,
      conversationID: groupID ? groupConversationID(groupID) : pairConversationID(selfID, recvID),
      status: MESSAGE_STATUS.sending,
    };
    if (isCallSignal(message)) {
      return { written: Promise.resolve(), outcome: deliver(addressed, true) };
    }
    // In a record, so that the next message waits for neither.
    const begun = beginInOrder(addressed.conversationID ?? '', () => begin(addressed));
    const written = begun.then(
      (sending) => sending.written,
      () => {},
    );
    return { written, outcome: begun.then(({ outcome }) => outcome) };
  }

  function track(clientMsgID: string, { written, outcome }: Sending): Promise<ImMessage> {
    const tracked = outcome.finally(() => underWay.delete(clientMsgID));
    underWay.set(clientMsgID, { written, outcome: tracked });
    return tracked;
  }

  return {
    async send(argument) {
      const { recvID, groupID, message, isOnlineOnly } = argument;
      if (isOnlineOnly) throw new CoreError(CODE.BadArgument, 'every message leaves a trace');
      if (!message?.clientMsgID || (!recvID && !groupID)) {
        throw new CoreError(CODE.BadArgument, 'a message and a receiver are needed');
      }
      if (underWay.has(message.clientMsgID)) throw new CoreError(CODE.AlreadySending, 'this message is being sent');
      return track(message.clientMsgID, send(argument));
    },
    repeat() {
      for (const job of waiting) transmit(job);
    },
    async adopt(unsent) {
      for (const message of unsent) {
        const isStored = await tables.find(message.conversationID ?? '', message.clientMsgID);
        if (!isStored) await writeDown(message);
      }
    },
    async resume(stored) {
      for (const { conversationID, clientMsgID, files } of stored) {
        if (underWay.has(clientMsgID)) continue;
        const message = await tables.find(conversationID, clientMsgID);
        if (!message || message.seq > 0 || message.status > MESSAGE_STATUS.failed) unsentFiles.forget(clientMsgID);
        else if (files) {
          const { content } = toRow(withLocalAddresses(message, files));
          await tables.update(conversationID, clientMsgID, { content });
        }
      }
      const left = await db.list<{ conversationID: string; clientMsgID: string }>('getAllSendingMessages');
      for (const { conversationID, clientMsgID } of left) {
        if (underWay.has(clientMsgID)) continue;
        const message = await tables.find(conversationID, clientMsgID);
        if (!message || message.seq > 0) {
          await db.run('deleteSendingMessage', conversationID, clientMsgID);
        } else if (message.status === MESSAGE_STATUS.failed || env.now() - message.createTime > RESUME_WITHIN_MS) {
          // What had failed in another tab is sent by nobody but its writer.
          await fail(message);
        } else {
          // Nobody waits for it: its state tells how it went.
          track(clientMsgID, { written: Promise.resolve(), outcome: finish(message) }).catch(() => {});
        }
      }
    },
    isWaiting: () => waiting.size > 0,
    settled: () => Promise.allSettled([...underWay.values()].map(({ outcome }) => outcome)),
    written: (clientMsgIDs) => Promise.allSettled(clientMsgIDs.map((id) => underWay.get(id)?.written)),
    close() {
      closed = true;
      for (const job of waiting) settle(job, () => job.reject(noConnection()));
      unsentFiles.close();
    },
  };
}
