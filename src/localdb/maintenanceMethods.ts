import { dbResult, failureResult } from './dbResult';
import { markSync } from './messageWords';
import { databaseMethod, inTurn, openDatabase } from './openDatabase';
import { type DbRecord, objectToRow, renameKeys, rowsToObjects } from './rows';
import { insertNotificationSeq, selectAppSdkVersion, selectStrangers, selectSyncVersion } from './sharedStatements';
import type { SqliteDatabase } from './sqliteConnection';
import { __vqS, insertSql, type Row, sameRow, sql, updateSql } from './sqlText';
import { countChanged, foundRecord, inOneCommit, insertInTurn, run, selectRecords, updateFound } from './statements';

const USER = { columnKeys: { name: 'nickname' } };

const userRow = (user: DbRecord): Row => objectToRow(renameKeys(user, { nickname: 'name' }));

async function storeStranger(database: SqliteDatabase, stranger: DbRecord): Promise<void> {
  const row = userRow(stranger);
  const [known] = await selectStrangers(database, [String(stranger.userID)]);
  await database.exec(
    known ? updateSql('local_stranger', row, sameRow(row, 'user_id')) : insertSql('local_stranger', [row]),
  );
}

/** One INSERT of all records; nothing to do for none. */
async function insertAll(database: SqliteDatabase, table: string, records: DbRecord[]): Promise<void> {
  if (records.length > 0) await database.exec(insertSql(table, records.map(objectToRow)));
}

const TEMP_CACHE = 'temp_cache_local_chat_logs';

export const maintenanceMethods = {
  getLoginUser: databaseMethod(async (database, userID: string) => {
    const users = await selectRecords(database, sql`SELECT * FROM local_users WHERE user_id = ${userID} LIMIT 1`, USER);
    return foundRecord(users, `no login user with id ${userID}`);
  }),

  insertLoginUser: databaseMethod((database, user: string) =>
    database.exec(insertSql('local_users', [userRow(JSON.parse(user))])),
  ),

  updateLoginUser: databaseMethod((database, user: string) => {
    const row = userRow(JSON.parse(user));
    return updateFound(database, updateSql('local_users', row, sameRow(row, 'user_id')), 'updateLoginUser');
  }),

  getStrangerInfo: databaseMethod(async (database, userIDs: string) => {
    const [strangers] = await selectStrangers(database, JSON.parse(userIDs));
    return rowsToObjects(strangers, [], USER.columnKeys);
  }),

  /** Answers at once: what others look like is only a cache, and a record that cannot be stored is left out. */
  setStrangerInfo(strangers: string) {
    try {
      const records: DbRecord[] = JSON.parse(strangers);
      for (const record of records) {
        inTurn(async () => storeStranger(await openDatabase(), record)).catch((failure) =>
          console.error('local database:', failure),
        );
      }
      return dbResult('');
    } catch (failure) {
      return failureResult(failure);
    }
  },

  getAppSDKVersion: databaseMethod(async (database) => {
    const [version] = await selectAppSdkVersion(database);
    return foundRecord(rowsToObjects(version, ['installed']), 'no app version with database');
  }),

  setAppSDKVersion: databaseMethod(async (database, record: string) => {
    const row = objectToRow(JSON.parse(record));
    const [stored] = rowsToObjects((await selectAppSdkVersion(database))[0]);
    return run(
      database,
      stored?.version
        ? updateSql('local_app_sdk_version', row, sql`version = ${stored.version}`)
        : insertSql('local_app_sdk_version', [row]),
    );
  }),

  getVersionSync: databaseMethod(async (database, tableName: string, entityID: string) => {
    const [result] = await selectSyncVersion(database, tableName, entityID);
    const version = foundRecord(
      rowsToObjects(result, [], { id_list: 'uidList' }),
      `no sync version with tableName ${tableName}, entityID ${entityID}`,
    );
    return { ...version, uidList: JSON.parse(String(version.uidList)) };
  }),

  setVersionSync: databaseMethod(async (database, record: string) => {
    const { uidList = null, table: _, ...version } = JSON.parse(record);
    const row = { ...objectToRow(version), id_list: __vqS(JSON.stringify(uidList)) };
    const [stored] = await selectSyncVersion(database, version.tableName, version.entityID);
    return inOneCommit(database, async () => {
      await database.exec(
        stored
          ? updateSql('local_sync_version', row, sameRow(row, 'table_name', 'entity_id'))
          : insertSql('local_sync_version', [row]),
      );
      await markSync(database);
    });
  }),

  deleteVersionSync: databaseMethod((database, tableName: string, entityID: string) =>
    run(database, sql`DELETE FROM local_sync_version WHERE table_name = ${tableName} AND entity_id = ${entityID}`),
  ),

  deleteConversationUnreadMessageList: databaseMethod((database, conversationID: string, sendTime: number) =>
    countChanged(
      database,
      sql`DELETE FROM local_conversation_unread_messages
          WHERE conversation_id = ${conversationID} AND send_time <= ${Number(sendTime)}`,
    ),
  ),

  batchInsertConversationUnreadMessageList: databaseMethod((database, entries: string) =>
    insertAll(database, 'local_conversation_unread_messages', JSON.parse(entries)),
  ),

  batchInsertTempCacheMessageList: databaseMethod((database, messages: string) =>
    insertAll(database, TEMP_CACHE, JSON.parse(messages)),
  ),

  InsertTempCacheMessage: databaseMethod((database, message: string) =>
    insertAll(database, TEMP_CACHE, [JSON.parse(message)]),
  ),

  getNotificationAllSeqs: databaseMethod((database) =>
    selectRecords(database, 'SELECT * FROM local_notification_seqs'),
  ),

  batchInsertNotificationSeq: databaseMethod((database, entries: string) =>
    insertInTurn(database, 'local_notification_seqs', JSON.parse(entries).map(objectToRow)),
  ),

  setNotificationSeq: databaseMethod(async (database, conversationID: string, seq: number) => {
    const changed = await countChanged(
      database,
      sql`UPDATE local_notification_seqs SET seq = ${Number(seq)} WHERE conversation_id = ${conversationID}`,
    );
    if (changed === 0) await insertNotificationSeq(database, conversationID, seq);
  }),

  getExistedTables: databaseMethod((database) =>
    selectRecords(database, "SELECT name FROM sqlite_master WHERE type = 'table'"),
  ),

  /** For debugging: what comes of it is told to the console only. */
  exec: (statement: string) =>
    inTurn(async () => {
      try {
        const results = await (await openDatabase()).exec(statement);
        console.info('sql debug with exec sql = ', statement.trim(), ' , return ', results);
      } catch (failure) {
        console.info('sql debug with exec sql = ', statement, ' , return ', failure);
      }
    }),

  /** For debugging: told to the console only. */
  getRowsModified: () =>
    inTurn(async () => {
      try {
        console.info('sql debug with getRowsModified return ', (await openDatabase()).getRowsModified());
      } catch (failure) {
        console.info('sql debug with getRowsModified return ', failure);
      }
    }),

  /** A temporary URL of the whole database file. */
  exportDB: () =>
    inTurn(async () => {
      try {
        return URL.createObjectURL(await (await openDatabase()).export());
      } catch (failure) {
        console.info('sql export error, return ', failure);
        return undefined;
      }
    }),
};
