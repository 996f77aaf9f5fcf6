import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import type { LocalDatabase } from './localDatabase';
import { type MessageRow, type StoredRow, toMessage, toRow } from './messageRows';

const ROWS_PER_INSERT = 500;

export interface MessageTables {
  /** Stores messages as the server has them. */
  store(conversationID: string, messages: ImMessage[]): Promise<void>;
  /** The same, for those who want to go on as soon as it is known which messages are new. */
  startStoring(
    conversationID: string,
    messages: ImMessage[],
  ): Promise<{ added: Set<string>; written: Promise<unknown> }>;
  /** A message that only this device has. Its place is behind `newestSeq`, whether that one is stored yet or not. */
  insert(message: ImMessage, newestSeq: number): Promise<void>;
  update(conversationID: string, clientMsgID: string, changes: Partial<StoredRow>): Promise<void>;
  find(conversationID: string, clientMsgID: string): Promise<ImMessage | null>;
  findMany(conversationID: string, clientMsgIDs: string[]): Promise<ImMessage[]>;
  /** Deletes what the server has numbered up to `seq`, and with `isAll` what only this device has too. */
  clear(conversationID: string, seq: number, isAll?: boolean): Promise<void>;
  /** Leaves in all conversations what only this device has. */
  clearSent(): Promise<void>;
  /** The newest message that is stored and not deleted. */
  newest(conversationID: string): Promise<ImMessage | null>;
}

/** What the server decides of a stored message; the rest stays as this device has it. */
function serverChanges(stored: StoredRow, incoming: MessageRow): Partial<MessageRow> {
  const changes: Partial<MessageRow> = {
    serverMsgID: incoming.serverMsgID,
    seq: incoming.seq,
    status: incoming.status,
    sendTime: incoming.sendTime,
    contentType: incoming.contentType,
    content: incoming.content,
    ex: incoming.ex,
    isRead: stored.isRead || incoming.isRead,
    senderNickname: incoming.senderNickname,
    senderFaceURL: incoming.senderFaceURL,
    attachedInfo: incoming.attachedInfo || stored.attachedInfo,
  };
  return Object.fromEntries(
    Object.entries(changes).filter(([key, value]) => stored[key as keyof MessageRow] !== value),
  );
}

/** `arrived` hears of stored messages that the server has, also of those that were taken for unsent. */
export function createMessageTables(db: LocalDatabase, arrived = (_clientMsgID: string) => {}): MessageTables {
  const update = (conversationID: string, clientMsgID: string, changes: Partial<StoredRow>) =>
    db.run('updateMessage', conversationID, clientMsgID, changes);

  async function startStoring(conversationID: string, messages: ImMessage[]) {
    if (messages.length === 0) return { added: new Set<string>(), written: Promise.resolve() };
    const incoming = new Map(messages.map((message) => [message.clientMsgID, toRow(message)]));
    const stored = await db.list<StoredRow>('getMultipleMessage', conversationID, [...incoming.keys()]);
    const changed: [clientMsgID: string, changes: Partial<MessageRow>][] = [];
    for (const row of stored) {
      const next = incoming.get(row.clientMsgID);
      incoming.delete(row.clientMsgID);
      // IDs are made by the senders: nobody replaces somebody else's message by reusing one.
      const changes = next && next.sendID === row.sendID ? serverChanges(row, next) : {};
      if (Object.keys(changes).length === 0) continue;
      changed.push([row.clientMsgID, changes]);
      arrived(row.clientMsgID);
    }
    // one by one, hundreds of them would take an iPhone many seconds
    const writes = changed.length > 0 ? [db.run('updateMessages', conversationID, changed)] : [];
    const rows = [...incoming.values()];
    for (let start = 0; start < rows.length; start += ROWS_PER_INSERT) {
      writes.push(db.run('batchInsertMessageList', conversationID, rows.slice(start, start + ROWS_PER_INSERT)));
    }
    return { added: new Set(incoming.keys()), written: Promise.all(writes) };
  }

  return {
    startStoring,
    async store(conversationID, messages) {
      await (await startStoring(conversationID, messages)).written;
    },
    async insert(message, newestSeq) {
      const { conversationID = '', clientMsgID } = message;
      const [storedSeq] = await Promise.all([
        db.number('getConversationNormalMsgSeq', conversationID),
        db.run('insertMessage', conversationID, toRow(message)),
      ]);
      if (storedSeq < newestSeq) await update(conversationID, clientMsgID, { vqAnchor: newestSeq });
    },
    update,
    async find(conversationID, clientMsgID) {
      const row = await db.record<StoredRow>('getMessage', conversationID, clientMsgID);
      return row && toMessage(conversationID, row);
    },
    async findMany(conversationID, clientMsgIDs) {
      const rows = await db.list<StoredRow>('getMultipleMessage', conversationID, clientMsgIDs);
      return rows.map((row) => toMessage(conversationID, row)).reverse();
    },
    clear: (conversationID, seq, isAll = false) =>
      db.runOnMessages('deleteMessagesUpTo', conversationID, seq, isAll ? 0 : 1),
    clearSent: () => db.run('deleteServerMessages'),
    async newest(conversationID) {
      const rows = await db.list<StoredRow>('getMessageListNoTime', conversationID, 20, false);
      const row = rows.find(({ status }) => status < MESSAGE_STATUS.deleted);
      return row ? toMessage(conversationID, row) : null;
    },
  };
}
