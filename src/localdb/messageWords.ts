import { messageTable } from './messageTable';
import type { SqliteDatabase, SqlValue } from './sqliteConnection';
import { sql } from './sqlText';
import { inOneCommit, selectValues } from './statements';

/**
 * What people read in the messages of all chats, in one table: a search that went through the messages themselves
 * would have to fetch the whole file. A chat is noted from its newest row to its oldest, a part at a time; from then
 * on triggers keep its words right, in the same commit as the message.
 */
export const WORD_TABLES = [
  `CREATE TABLE IF NOT EXISTS local_folded_chats
   (number integer, conversation_id text UNIQUE, noted_from integer, PRIMARY KEY (number))`,
  // The chat's number and the message's rowid make the ID: a chat's words lie together, and lead to their message.
  `CREATE TABLE IF NOT EXISTS local_folded_words
   (id integer, send_time integer, content_type integer, words text NOT NULL, PRIMARY KEY (id))`,
];

const ROWID_BITS = 32;
const ROWID_MASK = 2 ** ROWID_BITS - 1;
const ROWS_AT_ONCE = 500;

/** `row`: what stands before the columns. A message without words gives no row, as `words` must not be null. */
const insertWords = (row: string, number: string, rest: string) =>
  `INSERT OR IGNORE INTO local_folded_words
   SELECT (${number} << ${ROWID_BITS}) | ${row}rowid, ${row}send_time, ${row}content_type,
     vq_words(${row}content, iif(${row}content_type = 102, ${row}ex, ''))
   FROM ${rest} AND ${row}status <= 3`;

const watched = new WeakMap<SqliteDatabase, Set<string>>();

/**
 * Called before the first change of a chat's messages. The triggers last as long as the connection: stored ones would
 * make every start longer.
 */
export async function watchMessages(database: SqliteDatabase, conversationID: string): Promise<void> {
  const chats = watched.get(database) ?? new Set();
  watched.set(database, chats);
  if (chats.has(conversationID)) return;
  const table = messageTable(conversationID);
  const name = (event: string) => sql`${`vq_words_${event}_${conversationID}`}`;
  const notedChat = sql`local_folded_chats WHERE conversation_id = ${conversationID}`;
  const remove = `DELETE FROM local_folded_words
    WHERE id = (SELECT number << ${ROWID_BITS} FROM ${notedChat}) | OLD.rowid;`;
  const insert = `${insertWords('NEW.', 'number', notedChat)};`;
  try {
    await database.exec(`
      CREATE TEMP TRIGGER ${name('insert')} AFTER INSERT ON ${sql`${table}`} BEGIN ${insert} END;
      CREATE TEMP TRIGGER ${name('delete')} AFTER DELETE ON ${sql`${table}`} BEGIN ${remove} END;
      CREATE TEMP TRIGGER ${name('update')} AFTER UPDATE OF send_time, content_type, content, ex, status
        ON ${sql`${table}`} BEGIN ${remove} ${insert} END;
    `);
    chats.add(conversationID);
  } catch (failure) {
    // Nothing of a chat without a table is noted.
    if (!(failure instanceof Error && failure.message.includes('no such table'))) throw failure;
  }
}

export async function forgetWords(database: SqliteDatabase): Promise<void> {
  await database.exec('DELETE FROM local_folded_words; DELETE FROM local_folded_chats');
}

const LAST_SYNC = 'SELECT MAX(create_time) FROM local_sync_version';

/** Called in the commit that notes a sync: its time stands among the chats, with the number 0. */
export async function markSync(database: SqliteDatabase): Promise<void> {
  await database.exec(`INSERT OR REPLACE INTO local_folded_chats VALUES (0, '', (${LAST_SYNC}))`);
}

/** An older release of the app stores messages without their words. It also notes its syncs, but without the mark. */
export async function dropStaleWords(database: SqliteDatabase): Promise<void> {
  const mark = 'SELECT noted_from FROM local_folded_chats WHERE number = 0';
  const [isStale] = await selectValues(database, `SELECT (${LAST_SYNC}) IS NOT (${mark})`);
  if (isStale) await forgetWords(database);
}

/** Notes messages for about so long; gives how many chats are left. */
export async function noteMessages(database: SqliteDatabase, withinMs: number): Promise<number> {
  const endAt = performance.now() + withinMs;
  const prefix = messageTable('');
  const waiting = await selectValues(
    database,
    sql`SELECT conversation_id FROM local_folded_chats WHERE number > 0 AND noted_from > 0
        UNION ALL
        SELECT substr(name, ${prefix.length + 1}) AS id FROM sqlite_master
        WHERE type = 'table' AND name GLOB ${`${prefix}*`} AND id NOT IN (SELECT conversation_id FROM local_folded_chats)`,
  );
  if (waiting.length === 0) return 0;
  await inOneCommit(database, async () => {
    while (waiting.length > 0 && performance.now() < endAt) {
      if (await notePart(database, String(waiting[0]))) waiting.shift();
    }
  });
  return waiting.length;
}

/** Gives whether the chat is noted as a whole. */
async function notePart(database: SqliteDatabase, conversationID: string): Promise<boolean> {
  const table = sql`${messageTable(conversationID)}`;
  await database.exec(
    sql`INSERT OR IGNORE INTO local_folded_chats (conversation_id, noted_from)
        SELECT ${conversationID}, IFNULL(MAX(rowid), 0) + 1 FROM ` + table,
  );
  const [noted] = await database.exec(
    sql`SELECT number, noted_from FROM local_folded_chats WHERE conversation_id = ${conversationID}`,
  );
  const [number = 0, notedFrom = 0] = noted?.values[0]?.map(Number) ?? [];
  const from = Math.max(notedFrom - ROWS_AT_ONCE, 0);
  const part = `${table} WHERE rowid >= ${from} AND rowid < ${notedFrom}`;
  await database.exec(`${insertWords('', String(number), part)};
    UPDATE local_folded_chats SET noted_from = ${from} WHERE number = ${number}`);
  return from === 0;
}

interface WordSearch {
  /** '' = in all chats */
  conversationID: string;
  types: number[];
  /** folded; any of them */
  words: string[];
  endTime: number;
  offset: number;
  count: number;
}

/** The chats and rowids of the messages that show one of the words, the newest first. */
export async function findWords(database: SqliteDatabase, search: WordSearch): Promise<Map<string, SqlValue[]>> {
  const { conversationID, types, words, endTime, offset, count } = search;
  const chat = sql`(SELECT number FROM local_folded_chats WHERE conversation_id = ${conversationID})`;
  const inChat = `id BETWEEN ${chat} << ${ROWID_BITS} AND (${chat} << ${ROWID_BITS}) | ${ROWID_MASK} AND`;
  const [found] = await database.exec(
    `SELECT conversation_id, id & ${ROWID_MASK} FROM
       (SELECT id, send_time FROM local_folded_words
        WHERE ${conversationID ? inChat : ''} ${sql`content_type IN (${types}) AND send_time <= ${endTime}`}
          AND (${words.map(() => 'instr(words, ?)').join(' OR ')})
        ORDER BY send_time DESC, id DESC ${sql`LIMIT ${count} OFFSET ${offset}`})
     JOIN local_folded_chats ON number = id >> ${ROWID_BITS}`,
    words,
  );
  const hits = new Map<string, SqlValue[]>();
  for (const [id, rowid = 0] of found?.values ?? []) {
    const chatID = String(id);
    hits.set(chatID, [...(hits.get(chatID) ?? []), rowid]);
  }
  return hits;
}
