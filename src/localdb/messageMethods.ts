import { foldForSearch } from '@/format/searchFold';
import { type DbResult, NoRecord } from './dbResult';
import { ensureMessageTable, MESSAGE_SHAPE, messageTable, messageTables } from './messageTable';
import { findWords, forgetWords, noteMessages, watchMessages } from './messageWords';
import { databaseMethod } from './openDatabase';
import { type DbRecord, objectToRow } from './rows';
import type { SqliteDatabase, SqlValue } from './sqliteConnection';
import { insertSql, sql, updateSql } from './sqlText';
import { countChanged, foundRecord, inOneCommit, run, selectRecords, selectValues, updateFound } from './statements';

/** Every method that changes the messages of a chat is made by this: the search hears of it. */
const messageChange = <Arguments extends unknown[]>(
  work: (database: SqliteDatabase, conversationID: string, ...args: Arguments) => Promise<unknown>,
): ((conversationID: string, ...args: Arguments) => Promise<DbResult>) =>
  databaseMethod(async (database, conversationID: string, ...args: Arguments) => {
    await watchMessages(database, conversationID);
    return work(database, conversationID, ...args);
  });

const numbersOf = (json: string): number[] => JSON.parse(json).map(Number);

const select = (database: SqliteDatabase, conversationID: string, rest = '', parameters?: SqlValue[]) =>
  selectRecords(database, sql`SELECT * FROM ${messageTable(conversationID)} ` + rest, MESSAGE_SHAPE, parameters);

const selectOne = async (database: SqliteDatabase, conversationID: string, rest: string, failure: string) =>
  foundRecord(await select(database, conversationID, `${rest} LIMIT 1`), failure);

async function selectLatestSeq(database: SqliteDatabase, conversationID: string, rest = '') {
  const statement = sql`SELECT IFNULL(MAX(seq), 0) FROM ${messageTable(conversationID)} ` + rest;
  const [seq = 0] = await selectValues(database, statement);
  return seq;
}

/** Up to this many rows are read and sorted faster than they are looked up one by one in the order of an index. */
const SHORT_CHAT = 2000;

const NOTE_BEFORE_SEARCH_MS = 30;

interface MessageSearch {
  conversationID: string;
  /** content types, as JSON text */
  types: string;
  words: string[];
  /** 0: any of the words, else all of them */
  matchType: number;
  startTime: number;
  endTime: number;
  /** what follows the order */
  rest?: string;
}

async function searchMessages(database: SqliteDatabase, search: MessageSearch) {
  const { conversationID, types, words, matchType, startTime, endTime, rest = '' } = search;
  const matches = words.map(() => "instr(vq_words(content, ''), ?)").join(matchType === 0 ? ' OR ' : ' AND ');
  const [lastRow = 0] = await selectValues(database, sql`SELECT MAX(rowid) FROM ${messageTable(conversationID)}`);
  const sendTime = Number(lastRow) > SHORT_CHAT ? 'send_time' : '+send_time';
  const condition =
    sql` BETWEEN ${Number(startTime)} AND ${Number(endTime) || Number.MAX_SAFE_INTEGER} AND status <= 3` +
    sql` AND content_type IN (${numbersOf(types)})` +
    (matches && ` AND (${matches})`);
  return select(
    database,
    conversationID,
    `WHERE ${sendTime}${condition} ORDER BY ${sendTime} DESC${rest}`,
    words.map(foldForSearch),
  );
}

const page = (offset: number, count: number) => sql` LIMIT ${Number(count)} OFFSET ${Number(offset)}`;

const updateByID = (conversationID: string, clientMsgID: string, changes: DbRecord) =>
  updateSql(messageTable(conversationID), objectToRow(changes), sql`client_msg_id = ${clientMsgID}`);

const updateMessage = messageChange((database, conversationID: string, clientMsgID: string, changes: string) =>
  updateFound(database, updateByID(conversationID, clientMsgID, JSON.parse(changes)), 'updateMessage'),
);

export const messageMethods = {
  getMessage: databaseMethod(async (database, conversationID: string, clientMsgID: string) => {
    await ensureMessageTable(database, conversationID);
    const condition = sql`WHERE client_msg_id = ${clientMsgID}`;
    return selectOne(database, conversationID, condition, `no message with id ${clientMsgID}`);
  }),

  getMultipleMessage: databaseMethod((database, conversationID: string, ids: string) =>
    select(database, conversationID, sql`WHERE client_msg_id IN (${JSON.parse(ids)}) ORDER BY send_time DESC`),
  ),

  getSendingMessageList: databaseMethod((database, conversationID: string) =>
    select(database, conversationID, 'WHERE status = 1'),
  ),

  updateMessageTimeAndStatus: messageChange(
    (database, conversationID: string, clientMsgID: string, serverMsgID: string, sendTime: number, status: number) =>
      updateFound(
        database,
        sql`UPDATE ${messageTable(conversationID)}
            SET server_msg_id = ${String(serverMsgID)}, send_time = ${Number(sendTime)}, status = ${Number(status)}
            WHERE client_msg_id = ${clientMsgID} AND seq = 0`,
        'updateMessageTimeAndStatus',
      ),
  ),

  updateMessage,

  /** Takes pairs of an ID and its changes. */
  updateMessages: messageChange((database, conversationID: string, changed: string) =>
    inOneCommit(database, async () => {
      for (const [clientMsgID, changes] of JSON.parse(changed)) {
        await database.exec(updateByID(conversationID, clientMsgID, changes));
      }
    }),
  ),

  updateMessageBySeq: messageChange((database, conversationID: string, seq: number, changes: string) => {
    const row = objectToRow(JSON.parse(changes));
    const statement = updateSql(messageTable(conversationID), row, sql`seq = ${Number(seq)}`);
    return updateFound(database, statement, 'updateMessageBySeq');
  }),

  updateColumnsMessage: updateMessage,

  insertMessage: messageChange(async (database, conversationID: string, message: string) => {
    await ensureMessageTable(database, conversationID);
    return database.exec(insertSql(messageTable(conversationID), [objectToRow(JSON.parse(message))]));
  }),

  batchInsertMessageList: messageChange(async (database, conversationID: string, messages: string) => {
    const insertion = insertSql(messageTable(conversationID), JSON.parse(messages).map(objectToRow));
    const isNew = await ensureMessageTable(database, conversationID, insertion);
    return isNew ? [] : database.exec(insertion);
  }),

  messageIfExists: databaseMethod(async (database, conversationID: string, clientMsgID: string) => {
    const found = await select(database, conversationID, sql`WHERE client_msg_id = ${clientMsgID}`);
    return found.length > 0;
  }),

  searchMessageByKeyword: databaseMethod(
    (
      database,
      conversationID: string,
      types: string,
      keywords: string,
      matchType: number,
      startTime: number,
      endTime: number,
      offset: number,
      count: number,
    ) => {
      const words: string[] = JSON.parse(keywords);
      const rest = page(offset, count);
      return searchMessages(database, { conversationID, types, words, matchType, startTime, endTime, rest });
    },
  ),

  searchMessageByContentType: databaseMethod(
    (
      database,
      conversationID: string,
      types: string,
      startTime: number,
      endTime: number,
      offset: number,
      count: number,
    ) => {
      const rest = page(offset, count);
      return searchMessages(database, { conversationID, types, words: [], matchType: 0, startTime, endTime, rest });
    },
  ),

  searchMessageByContentTypeAndKeyword: databaseMethod(
    (
      database,
      conversationID: string,
      types: string,
      keywords: string,
      matchType: number,
      startTime: number,
      endTime: number,
    ) => {
      const words: string[] = JSON.parse(keywords);
      return searchMessages(database, { conversationID, types, words, matchType, startTime, endTime });
    },
  ),

  /** Notes what a search has to know of the messages, for about so long; gives how many chats are left. */
  noteMessages: databaseMethod((database, withinMs: number) => noteMessages(database, Number(withinMs))),

  /** The newest messages that show one of the words, in one chat or in all; no record while they are being noted. */
  searchNotedMessages: databaseMethod(
    async (
      database,
      conversationID: string,
      types: string,
      keywords: string,
      endTime: number,
      offset: number,
      count: number,
    ) => {
      const words = JSON.parse(keywords).map(foldForSearch);
      const left = await noteMessages(database, NOTE_BEFORE_SEARCH_MS);
      if (left > 0) throw new NoRecord('not all messages are noted');
      const hits = await findWords(database, {
        ...{ conversationID, types: numbersOf(types), words },
        ...{ endTime: Number(endTime), offset: Number(offset), count: Number(count) },
      });
      const messages = [];
      for (const [chat, rowids] of hits) {
        const rows = await select(database, chat, sql`WHERE rowid IN (${rowids})`);
        messages.push(...rows.map((row) => ({ ...row, conversationID: chat })));
      }
      return { messages };
    },
  ),

  updateMsgSenderFaceURLAndSenderNickname: databaseMethod(
    async (database, conversationID: string, sendID: string, faceURL: string, nickname: string) => {
      await ensureMessageTable(database, conversationID);
      return run(
        database,
        sql`UPDATE ${messageTable(conversationID)} SET sender_face_url = ?, sender_nick_name = ? WHERE send_id = ?`,
        [faceURL, nickname, sendID],
      );
    },
  ),

  getAlreadyExistSeqList: databaseMethod(async (database, conversationID: string, seqs: string) => {
    const statement = sql`SELECT seq FROM ${messageTable(conversationID)} WHERE seq IN (${numbersOf(seqs)}) ORDER BY rowid`;
    return selectValues(database, statement);
  }),

  getLatestValidServerMessage: databaseMethod(
    async (database, conversationID: string, time: number, isBefore: boolean) => {
      await ensureMessageTable(database, conversationID);
      const condition = isBefore
        ? sql`WHERE seq != 0 AND send_time < ${Number(time)} ORDER BY send_time DESC`
        : sql`WHERE seq != 0 AND send_time > ${Number(time)} ORDER BY send_time ASC`;
      return selectOne(database, conversationID, condition, `no message with conversationID ${conversationID}`);
    },
  ),

  getMessageBySeq: databaseMethod(async (database, conversationID: string, seq: number) => {
    await ensureMessageTable(database, conversationID);
    return selectOne(database, conversationID, sql`WHERE seq = ${Number(seq)}`, `no message with seq ${seq}`);
  }),

  getMessagesByClientMsgIDs: databaseMethod(async (database, conversationID: string, ids: string) => {
    const condition = sql`WHERE client_msg_id IN (${JSON.parse(ids)}) ORDER BY send_time DESC`;
    const messages = await select(database, conversationID, condition);
    foundRecord(messages, `no message with clientMsgIDListStr ${ids}`);
    return messages;
  }),

  getMessagesBySeqs: databaseMethod(async (database, conversationID: string, seqs: string) => {
    await ensureMessageTable(database, conversationID);
    return select(database, conversationID, sql`WHERE seq IN (${numbersOf(seqs)}) ORDER BY send_time DESC`);
  }),

  getConversationNormalMsgSeq: databaseMethod(async (database, conversationID: string) => {
    await ensureMessageTable(database, conversationID);
    return selectLatestSeq(database, conversationID);
  }),

  getConversationPeerNormalMsgSeq: databaseMethod((database, conversationID: string, userID: string) =>
    selectLatestSeq(database, conversationID, sql`WHERE send_id != ${String(userID)}`),
  ),

  deleteConversationAllMessages: messageChange((database, conversationID: string) =>
    run(database, sql`DELETE FROM ${messageTable(conversationID)}`),
  ),

  /** Those that only this device has are numbered 0. */
  deleteMessagesUpTo: messageChange((database, conversationID: string, seq: number, firstSeq: number) =>
    run(
      database,
      sql`DELETE FROM ${messageTable(conversationID)} WHERE seq BETWEEN ${Number(firstSeq)} AND ${Number(seq)}`,
    ),
  ),

  /** What was written here and has not reached the server, of all conversations. */
  getUnsentMessages: databaseMethod(async (database) => {
    const unsent = [];
    for (const table of await messageTables(database)) {
      const statement = sql`SELECT * FROM ${table} WHERE seq = 0 AND status IN (1, 3)`;
      const conversationID = table.slice(messageTable('').length);
      const rows = await selectRecords(database, statement, MESSAGE_SHAPE);
      unsent.push(...rows.map((row) => ({ ...row, conversationID })));
    }
    return unsent;
  }),

  /** Leaves what only this device has, and forgets how far the histories were complete. */
  deleteServerMessages: databaseMethod(async (database) => {
    const tables = await messageTables(database);
    return inOneCommit(database, async () => {
      // Few messages are left: they are noted anew.
      await forgetWords(database);
      for (const table of tables) await database.exec(sql`DELETE FROM ${table} WHERE seq > 0`);
      await database.exec('DELETE FROM local_complete_histories');
    });
  }),

  markDeleteConversationAllMessages: messageChange((database, conversationID: string) =>
    run(database, sql`UPDATE ${messageTable(conversationID)} SET status = 2`),
  ),

  getUnreadMessage: databaseMethod((database, conversationID: string, userID: string) =>
    select(database, conversationID, sql`WHERE send_id != ${String(userID)} AND is_read = 0`),
  ),

  markConversationMessageAsReadBySeqs: databaseMethod(
    async (database, conversationID: string, seqs: string, userID: string) => {
      await ensureMessageTable(database, conversationID);
      return countChanged(
        database,
        sql`UPDATE ${messageTable(conversationID)} SET is_read = 1
            WHERE seq IN (${numbersOf(seqs)}) AND send_id != ${String(userID)}`,
      );
    },
  ),

  markConversationMessageAsRead: databaseMethod((database, conversationID: string, ids: string, userID: string) =>
    countChanged(
      database,
      sql`UPDATE ${messageTable(conversationID)} SET is_read = 1
          WHERE client_msg_id IN (${JSON.parse(ids)}) AND send_id != ${String(userID)}`,
    ),
  ),

  deleteConversationMsgs: messageChange((database, conversationID: string, ids: string) =>
    database.exec(sql`DELETE FROM ${messageTable(conversationID)} WHERE client_msg_id IN (${JSON.parse(ids)})`),
  ),

  markConversationAllMessageAsRead: databaseMethod((database, conversationID: string, userID: string) =>
    countChanged(
      database,
      sql`UPDATE ${messageTable(conversationID)} SET is_read = 1
          WHERE is_read = 0 AND send_id != ${String(JSON.parse(userID))}`,
    ),
  ),

  searchAllMessageByContentType: databaseMethod((database, conversationID: string, contentType: string) =>
    select(database, conversationID, sql`WHERE content_type = ${JSON.parse(contentType)} ORDER BY rowid`),
  ),

  insertSendingMessage: databaseMethod((database, record: string) =>
    database.exec(insertSql('local_sending_messages', [objectToRow(JSON.parse(record))])),
  ),

  deleteSendingMessage: databaseMethod((database, conversationID: string, clientMsgID: string) =>
    database.exec(
      sql`DELETE FROM local_sending_messages
          WHERE conversation_id = ${conversationID} AND client_msg_id = ${clientMsgID}`,
    ),
  ),

  getAllSendingMessages: databaseMethod((database) => selectRecords(database, 'SELECT * FROM local_sending_messages')),

  getLatestActiveMessage: databaseMethod(async (database, conversationID: string, isOldestFirst: boolean) => {
    await ensureMessageTable(database, conversationID);
    const direction = isOldestFirst ? 'ASC' : 'DESC';
    return select(database, conversationID, `WHERE status < 4 ORDER BY send_time ${direction}`);
  }),
};
