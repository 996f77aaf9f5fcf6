/*
 * Reads and changes the conversation table for the IM core. Each method is wrapped by
 * databaseMethod and gets the open database first; lists and records arrive as JSON texts and are
 * turned into columns by objectToRow, while selects give records back. Hiding is no flag of its
 * own: a conversation whose latest_msg_send_time is 0 is hidden, and the list, the unread total,
 * the resets and the drafts all rely on that. Values enter the SQL through the sql tag, as bound
 * parameters or as numbers forced by Number.
 */
import { databaseMethod } from './openDatabase';
import { type DbRecord, objectToRow } from './rows';
import type { SqliteDatabase, SqlValue } from './sqliteConnection';
import { __vqLike, __vqS, insertSql, type Row, sameRow, sql, updateSql } from './sqlText';
import { foundRecord, inOneCommit, run, selectRecords, selectValues, updateFound } from './statements';

const TABLE = 'local_conversations';

/**
 * SQLite has no boolean type and keeps these as 0 or 1, so they are named here for the way back
 * into records.
 */
const SHAPE = { booleans: ['isPinned', 'isPrivateChat', 'isNotInGroup', 'isMsgDestruct'] };

/**
 * `rest` becomes part of the statement as it is. Callers pass fixed text or text built with the
 * sql tag, and `parameters` fill its question marks.
 */
const select = (database: SqliteDatabase, rest = '', parameters?: SqlValue[]) =>
  selectRecords(database, `SELECT * FROM ${TABLE} ${rest}`, SHAPE, parameters);

/**
 * `failure` is the message for the case that no row matches; LIMIT 1 settles the case of several.
 */
const selectOne = async (database: SqliteDatabase, condition: string, failure: string) =>
  foundRecord(await select(database, `WHERE ${condition} LIMIT 1`), failure);

/**
 * `rest` can hold no more than a WHERE clause, because the ORDER BY comes after it. The rowid
 * keeps the order the same from call to call.
 */
const selectIDs = (database: SqliteDatabase, rest = '') =>
  selectValues(database, `SELECT conversation_id FROM ${TABLE} ${rest} ORDER BY rowid`);

/**
 * Pinned conversations come first, then the later of last message and draft decides; MAX with two
 * arguments compares within the row. A chat with a message at 100 and a draft at 300 stands above
 * one with a message at 200, and a pinned one at 50 stands above both.
 */
const SHOWN_IN_ORDER = `WHERE latest_msg_send_time > 0
  ORDER BY CASE WHEN is_pinned = 1 THEN 0 ELSE 1 END, MAX(latest_msg_send_time, draft_text_time) DESC`;

/**
 * Keeps latest_msg_send_time, so an emptied conversation stays in the list at the place of its
 * last message.
 */
const CLEARED = "unread_count = 0, latest_msg = '', draft_text = '', draft_text_time = 0";
/**
 * The send time of 0 also takes the conversation out of the list, until a draft or a new send time
 * brings it back.
 */
const RESET = `${CLEARED}, latest_msg_send_time = 0`;

async function insertAll(database: SqliteDatabase, conversations: DbRecord[]) {
  // An INSERT without any rows is not valid SQL, so an empty list never reaches the database.
  if (conversations.length === 0) return '';
  return database.exec(insertSql(TABLE, conversations.map(objectToRow)));
}

/** A record in column form keeps its names. */
const escapeTexts = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, typeof value === 'string' ? __vqS(value) : value]),
  );

export const conversationMethods = {
  getAllConversationList: databaseMethod((database) => select(database, SHOWN_IN_ORDER)),

  getAllConversationListToSync: databaseMethod((database) => select(database)),

  getHiddenConversationList: databaseMethod((database) => select(database, 'WHERE latest_msg_send_time = 0')),

  getConversation: databaseMethod((database, conversationID: string) =>
    selectOne(database, sql`conversation_id = ${conversationID}`, `no conversation with id ${conversationID}`),
  ),

  getMultipleConversation: databaseMethod((database, ids: string) =>
    select(database, sql`WHERE conversation_id IN (${JSON.parse(ids)})`),
  ),

  updateColumnsConversation: databaseMethod((database, conversationID: string, changes: string | Row) => {
    // The two forms differ in their names: a JSON text holds record names that objectToRow
    // translates, an object already holds column names and only needs its texts escaped.
    const row = typeof changes === 'string' ? objectToRow(JSON.parse(changes)) : escapeTexts(changes);
    return updateFound(
      database,
      updateSql(TABLE, row, sql`conversation_id = ${conversationID}`),
      'updateColumnsConversation',
    );
  }),

  decrConversationUnreadCount: databaseMethod(async (database, conversationID: string, count: number) => {
    // Shared by all three statements below, so they are sure to concern the same row.
    const condition = sql`WHERE conversation_id = ${conversationID}`;
    // Subtracting, reading back and correcting belong together: without the transaction a failure
    // in between could leave a negative count behind.
    await database.exec('BEGIN');
    try {
      await database.exec(`UPDATE ${TABLE} SET unread_count = unread_count - ${Number(count)} ${condition}`);
      // An UPDATE that matches no row is no error in SQL; only this read shows that the
      // conversation is missing.
      const [unreadCount] = await selectValues(database, `SELECT unread_count FROM ${TABLE} ${condition}`);
      if (unreadCount === undefined) throw new Error('no such conversation');
      // Unread 7 less 5 stays at 2, but unread 2 less 5 gives -3 and is set to 0. This can happen
      // when messages are reported as read that were never counted here.
      if (Number(unreadCount) < 0) {
        await database.exec(`UPDATE ${TABLE} SET unread_count = 0 ${condition}`);
      }
      await database.exec('COMMIT');
    } catch (failure) {
      // An error of the rollback itself is swallowed, so that the caller gets the failure that
      // came first.
      await database.exec('ROLLBACK').catch(() => {});
      throw failure;
    }
    return [];
  }),

  batchInsertConversationList: databaseMethod((database, conversations: string) =>
    insertAll(database, JSON.parse(conversations) ?? []),
  ),

  getTotalUnreadMsgCount: databaseMethod(async (database) => {
    // Leaves out hidden conversations and those with receive option 2: unread 3 with option 0 and
    // 5 with option 2 give 3. SUM over no rows is NULL, which IFNULL turns into 0.
    const [total] = await selectValues(
      database,
      `SELECT IFNULL(SUM(unread_count), 0) FROM ${TABLE} WHERE recv_msg_opt < 2 AND latest_msg_send_time > 0`,
    );
    return total;
  }),

  insertConversation: databaseMethod((database, conversation: string) =>
    insertAll(database, [JSON.parse(conversation)]),
  ),

  getConversationByUserID: databaseMethod((database, userID: string) =>
    selectOne(database, sql`user_id = ${userID}`, `no conversation with userID ${userID}`),
  ),

  getConversationListSplit: databaseMethod((database, offset: number, count: number) =>
    select(database, `${SHOWN_IN_ORDER} LIMIT ${Number(count)} OFFSET ${Number(offset)}`),
  ),

  deleteConversation: databaseMethod((database, conversationID: string) =>
    run(database, sql`DELETE FROM local_conversations WHERE conversation_id = ${conversationID}`),
  ),

  deleteAllConversation: databaseMethod((database) => run(database, `DELETE FROM ${TABLE}`)),

  batchUpdateConversationList: databaseMethod((database, conversations: string) =>
    inOneCommit(database, async () => {
      // The text 'null' counts as an empty list, as in batchInsertConversationList.
      for (const record of JSON.parse(conversations) ?? []) {
        const row = objectToRow(record);
        // The condition is taken from the row itself, so each record has to carry its
        // conversationID. Columns that a record does not name are not part of its update.
        await database.exec(updateSql(TABLE, row, sameRow(row, 'conversation_id')));
      }
    }),
  ),

  conversationIfExists: databaseMethod(async (database, conversationID: string) => {
    const found = await selectIDs(database, sql`WHERE conversation_id = ${conversationID}`);
    // A missing conversation is an ordinary answer here, false, whereas getConversation treats it
    // as a failure.
    return found.length > 0;
  }),

  resetConversation: databaseMethod((database, conversationID: string) =>
    run(database, `UPDATE ${TABLE} SET ${RESET} ${sql`WHERE conversation_id = ${conversationID}`}`),
  ),

  resetAllConversation: databaseMethod((database) => run(database, `UPDATE ${TABLE} SET ${RESET}`)),

  clearConversation: databaseMethod((database, conversationID: string) =>
    run(database, `UPDATE ${TABLE} SET ${CLEARED} ${sql`WHERE conversation_id = ${conversationID}`}`),
  ),

  clearAllConversation: databaseMethod((database) => run(database, `UPDATE ${TABLE} SET ${CLEARED}`)),

  /** A draft brings a hidden conversation into the list. */
  setConversationDraft: databaseMethod((database, conversationID: string, draftText: string, writtenAt?: number) => {
    // A missing, unreadable or zero time becomes the present one. A draft time of 0 stands for no
    // draft, and a send time of 0 would leave the conversation hidden.
    const time = Number(writtenAt) || Date.now();
    // The draft is bound to the question mark, while `time` is surely a number and can stand in
    // the text. With time 500, a hidden conversation gets the send time 500; one that already has
    // 300 keeps it and moves up through its draft time alone.
    return run(
      database,
      `UPDATE ${TABLE} SET draft_text = ?, draft_text_time = ${time},
         latest_msg_send_time = CASE WHEN latest_msg_send_time = 0 THEN ${time} ELSE latest_msg_send_time END
       ${sql`WHERE conversation_id = ${conversationID}`}`,
      [draftText],
    );
  }),

  removeConversationDraft: databaseMethod((database, conversationID: string, draftText: string) =>
    run(
      database,
      sql`UPDATE local_conversations SET draft_text = ${String(draftText)}, draft_text_time = 0
          WHERE conversation_id = ${conversationID}`,
    ),
  ),

  unPinConversation: databaseMethod((database, conversationID: string, isPinned: number) =>
    run(
      database,
      sql`UPDATE local_conversations SET is_pinned = ${Number(isPinned)},
            draft_text_time = CASE WHEN draft_text = '' THEN 0 ELSE draft_text_time END
          WHERE conversation_id = ${conversationID}`,
    ),
  ),

  incrConversationUnreadCount: databaseMethod((database, conversationID: string) =>
    database.exec(
      sql`UPDATE local_conversations SET unread_count = unread_count + 1 WHERE conversation_id = ${conversationID}`,
    ),
  ),

  setMultipleConversationRecvMsgOpt: databaseMethod((database, ids: string, option: number) =>
    run(
      database,
      sql`UPDATE local_conversations SET recv_msg_opt = ${Number(option)} WHERE conversation_id IN (${JSON.parse(ids)})`,
    ),
  ),

  findAllUnreadConversationConversationID: databaseMethod((database) => selectIDs(database, 'WHERE unread_count > 0')),

  getAllSingleConversationIDList: databaseMethod((database) => selectIDs(database, 'WHERE conversation_type = 1')),

  getAllConversationIDList: databaseMethod((database) => selectIDs(database)),

  getAllConversations: databaseMethod((database) => select(database)),

  searchConversations: databaseMethod((database, text: string) =>
    select(database, "WHERE show_name LIKE ? ESCAPE '!' ORDER BY latest_msg_send_time DESC", [__vqLike(text)]),
  ),
};
