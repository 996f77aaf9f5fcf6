import type { SqliteDatabase } from './sqliteConnection';
import { __vqS, sql } from './sqlText';
import { selectValues } from './statements';

export const messageTable = (conversationID: string) => `chat_logs_${conversationID}`;

/** Those of all conversations. */
export async function messageTables(database: SqliteDatabase): Promise<string[]> {
  const names = await selectValues(database, "SELECT name FROM sqlite_master WHERE type = 'table'");
  return names.map(String).filter((name) => name.startsWith(messageTable('')));
}

const COLUMNS = `
  client_msg_id char(32), server_msg_id char(32), send_id char(32), recv_id char(32), sender_platform_id smallint,
  sender_nick_name varchar(255), sender_face_url varchar(255), session_type smallint, msg_from smallint,
  content_type smallint, content varchar(1000), is_read tinyint(1), status smallint, seq int DEFAULT 0, send_time int,
  create_time int, attached_info varchar(1024), ex varchar(1024), local_ex varchar(1024), is_react tinyint(1),
  is_external_extensions tinyint(1), msg_first_modify_time int, vq_anchor INTEGER`;

/** The conversations whose anchors are set up, by open database. */
const __vqAnchorReady = new WeakMap<SqliteDatabase, Set<string>>();

/**
 * Gives local messages (seq 0) their place in the history: each keeps the greatest seq that was there when it was
 * inserted, so it never moves among the acknowledged messages, whatever the clocks say.
 */
async function __vqEnsure(database: SqliteDatabase, conversationID: string): Promise<void> {
  const table = messageTable(conversationID);
  const [info] = await database.exec(sql`SELECT COUNT(*) FROM pragma_table_info(${table}) WHERE name = 'vq_anchor'`);
  const hasAnchor = Boolean(info?.values[0]?.[0]);
  const name = `'${__vqS(table)}'`;
  await database.exec(`
    ${hasAnchor ? '' : `ALTER TABLE ${name} ADD COLUMN vq_anchor INTEGER;`}
    CREATE TRIGGER IF NOT EXISTS 'vq_anchor_${__vqS(conversationID)}' AFTER INSERT ON ${name} WHEN NEW.seq = 0
    BEGIN
      UPDATE ${name} SET vq_anchor = (SELECT IFNULL(MAX(seq), 0) FROM ${name}) WHERE client_msg_id = NEW.client_msg_id;
    END;
    UPDATE ${name} SET vq_anchor = IFNULL((
      SELECT MAX(acked.seq) FROM ${name} AS acked WHERE acked.seq > 0 AND acked.send_time = (
        SELECT MAX(earlier.send_time) FROM ${name} AS earlier WHERE earlier.seq > 0 AND earlier.send_time <= ${name}.send_time
      )
    ), 0) WHERE seq = 0 AND vq_anchor IS NULL;
  `);
}

/**
 * Makes sure that the conversation has its message table, complete with indexes and anchors. The first time it runs
 * `andThen` in the same commit, and gives true.
 */
export async function ensureMessageTable(
  database: SqliteDatabase,
  conversationID: string,
  andThen = '',
): Promise<boolean> {
  const ready = __vqAnchorReady.get(database) ?? new Set();
  __vqAnchorReady.set(database, ready);
  if (ready.has(conversationID)) return false;
  const id = __vqS(conversationID);
  // One transaction: a first sync touches hundreds of conversations, and every commit waits for the storage.
  await database.exec('BEGIN');
  try {
    await database.exec(`
      CREATE TABLE IF NOT EXISTS 'chat_logs_${id}' (${COLUMNS}, PRIMARY KEY (client_msg_id));
      CREATE INDEX IF NOT EXISTS 'index_seq_${id}' ON 'chat_logs_${id}' (seq);
      CREATE INDEX IF NOT EXISTS 'index_send_time_${id}' ON 'chat_logs_${id}' (send_time);
    `);
    await __vqEnsure(database, conversationID);
    if (andThen) await database.exec(andThen);
    await database.exec('COMMIT');
  } catch (failure) {
    await database.exec('ROLLBACK').catch(() => {});
    throw failure;
  }
  ready.add(conversationID);
  return true;
}

export const MESSAGE_SHAPE = { booleans: ['isRead', 'isReact', 'isExternalExtensions'] };
