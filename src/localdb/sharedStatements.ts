import type { ResultSet, SqliteDatabase } from './sqliteConnection';
import { insertSql, type Row, sql } from './sqlText';

type Results = Promise<ResultSet[]>;

export const selectSuperGroups = (database: SqliteDatabase): Results =>
  database.exec('SELECT * FROM local_super_groups');

export const selectGroups = (database: SqliteDatabase): Results => database.exec('SELECT * FROM local_groups');

export const insertFriendRow = (database: SqliteDatabase, row: Row): Results =>
  database.exec(insertSql('local_friends', [row]));

export const insertGroupRow = (database: SqliteDatabase, row: Row): Results =>
  database.exec(insertSql('local_groups', [row]));

export const insertNotificationSeq = (database: SqliteDatabase, conversationID: string, seq: number): Results =>
  database.exec(
    sql`INSERT INTO local_notification_seqs (conversation_id, seq) VALUES (${conversationID}, ${Number(seq)})`,
  );

export const selectStrangers = (database: SqliteDatabase, userIDs: string[]): Results =>
  database.exec(sql`SELECT * FROM local_stranger WHERE user_id IN (${userIDs})`);

export const selectAppSdkVersion = (database: SqliteDatabase): Results =>
  database.exec('SELECT * FROM local_app_sdk_version LIMIT 1');

export const selectSyncVersion = (database: SqliteDatabase, tableName: string, entityID: string): Results =>
  database.exec(sql`SELECT * FROM local_sync_version WHERE table_name = ${tableName} AND entity_id = ${entityID}`);
