import type { ResultSet } from './sqliteConnection';
import { __vqS, type Row } from './sqlText';

/** Columns whose record keys the general rules do not give. */
const COLUMN_KEY_PAIRS = [
  ['user_id', 'userID'],
  ['group_id', 'groupID'],
  ['client_msg_id', 'clientMsgID'],
  ['server_msg_id', 'serverMsgID'],
  ['send_id', 'sendID'],
  ['recv_id', 'recvID'],
  ['sender_platform_id', 'senderPlatformID'],
  ['sender_nick_name', 'senderNickname'],
  ['sender_face_url', 'senderFaceURL'],
  ['face_url', 'faceURL'],
  ['creator_user_id', 'creatorUserID'],
  ['conversation_id', 'conversationID'],
  ['owner_user_id', 'ownerUserID'],
  ['notification_user_id', 'notificationUserID'],
  ['operator_user_id', 'operatorUserID'],
  ['from_face_url', 'fromFaceURL'],
  ['from_user_id', 'fromUserID'],
  ['to_user_id', 'toUserID'],
  ['to_face_url', 'toFaceURL'],
  ['handler_user_id', 'handlerUserID'],
  ['handle_user_id', 'handleUserID'],
  ['inviter_user_id', 'inviterUserID'],
  ['friend_user_id', 'friendUserID'],
  ['upload_id', 'uploadID'],
  ['entity_id', 'entityID'],
  ['version_id', 'versionID'],
] as const;

const KEYS = new Map<string, string>(COLUMN_KEY_PAIRS);
const COLUMNS = new Map<string, string>(COLUMN_KEY_PAIRS.map(([column, key]) => [key, column]));

const columnToKey = (column: string) =>
  KEYS.get(column) ?? column.replace(/_(.)/g, (_, next: string) => next.toUpperCase());

function keyToColumn(key: string): string {
  const known = COLUMNS.get(key);
  if (known) return known;
  const column = key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
  // A batch asks for the same few keys again and again.
  COLUMNS.set(key, column);
  return column;
}

export type DbRecord = Record<string, unknown>;

/** Old name to new name. */
export type Renaming = Record<string, string>;

export function rowsToObjects(
  result: ResultSet | undefined,
  booleanKeys: readonly string[] = [],
  columnKeys: Renaming = {},
): DbRecord[] {
  if (!result) return [];
  const fields = result.columns.map((column) => {
    const key = columnToKey(column);
    return { key: columnKeys[column] ?? key, isBoolean: booleanKeys.includes(key) };
  });
  return result.values.map((values) => {
    const record: DbRecord = {};
    fields.forEach(({ key, isBoolean }, index) => {
      record[key] = isBoolean ? Boolean(values[index]) : values[index];
    });
    return record;
  });
}

export function objectToRow(record: DbRecord): Row {
  const row: Row = {};
  for (const [key, value] of Object.entries(record)) {
    row[keyToColumn(key)] = typeof value === 'string' ? __vqS(value) : value;
  }
  return row;
}

/** Gives a record of the IM core the names that its table uses. */
export const renameKeys = (record: DbRecord, renaming: Renaming): DbRecord =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [renaming[key] ?? key, value]));
