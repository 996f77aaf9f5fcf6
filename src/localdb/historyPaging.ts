import { ensureMessageTable, MESSAGE_SHAPE, messageTable } from './messageTable';
import { databaseMethod } from './openDatabase';
import { rowsToObjects } from './rows';
import type { ResultSet, SqliteDatabase, SqlValue } from './sqliteConnection';
import { sql } from './sqlText';

/** The place of a row in the history: acknowledged rows by seq, local rows behind the seq that they are anchored to. */
type PagingKey = [position: number, isLocal: 0 | 1, sendTime: number, clientMsgID: string];

function comparePagingKeys(a: PagingKey, b: PagingKey): number {
  for (const [index, part] of a.entries()) {
    const other = b[index] ?? 0;
    if (part !== other) return part < other ? -1 : 1;
  }
  return 0;
}

const wholeNumber = (value: unknown) => Math.trunc(Number(value)) || 0;

async function cursorOf(
  database: SqliteDatabase,
  table: string,
  startTime: unknown,
  startSeq: unknown,
  startID: string | undefined,
): Promise<PagingKey | undefined> {
  if (!startID) return undefined;
  const seq = wholeNumber(startSeq);
  if (seq > 0) return [seq, 0, 0, startID];
  const [row] = await database.exec(sql`SELECT vq_anchor FROM ${table} WHERE client_msg_id = ${startID}`);
  return [Number(row?.values[0]?.[0] ?? 0), 1, wholeNumber(startTime), startID];
}

const ANCHOR = 'IFNULL(vq_anchor, 0)';

/** The conditions that pick the rows behind the cursor, for acknowledged and for local rows. */
function filtersOf(cursor: PagingKey | undefined, isReverse: boolean): { acked: string; local: string } {
  if (!cursor) return { acked: '', local: '' };
  const [position, isLocal, sendTime, clientMsgID] = cursor;
  if (isLocal) {
    const key = sql`(${position}, ${sendTime}, ${clientMsgID})`;
    return {
      acked: ` AND seq ${isReverse ? '>' : '<='} ${position}`,
      local: ` AND (${ANCHOR}, send_time, client_msg_id) ${isReverse ? '>' : '<'} ${key}`,
    };
  }
  const [within, outside] = isReverse ? ['>=', '<='] : ['<=', '>='];
  return {
    acked: ` AND seq ${within} ${position} AND NOT (seq = ${position} AND client_msg_id ${outside} ${sql`${clientMsgID}`})`,
    local: ` AND ${ANCHOR} ${isReverse ? '>=' : '<'} ${position}`,
  };
}

/** One page of the history in page order: newest first, or with isReverse oldest first. */
async function __vqHistPage(
  database: SqliteDatabase,
  conversationID: string,
  count: unknown,
  startTime: unknown,
  startSeq: unknown,
  startID: string | undefined,
  isReverse = false,
): Promise<ResultSet | undefined> {
  const limit = wholeNumber(count);
  if (limit <= 0) return undefined;
  const table = messageTable(conversationID);
  const filters = filtersOf(await cursorOf(database, table, startTime, startSeq, startID), isReverse);
  const direction = isReverse ? 'ASC' : 'DESC';
  const [acked] = await database.exec(
    `SELECT * FROM ${sql`${table}`} WHERE seq > 0${filters.acked}
     ORDER BY seq ${direction}, client_msg_id ${direction} LIMIT ${limit}`,
  );
  const [local] = await database.exec(
    `SELECT *, ${ANCHOR} AS vq_anchor_k FROM ${sql`${table}`} WHERE seq = 0${filters.local}
     ORDER BY vq_anchor_k ${direction}, send_time ${direction}, client_msg_id ${direction} LIMIT ${limit}`,
  );
  return local ? merge(acked, local, limit, isReverse) : acked;
}

function merge(acked: ResultSet | undefined, local: ResultSet, limit: number, isReverse: boolean): ResultSet {
  const columns = local.columns.slice(0, -1);
  const [id, seq, sendTime] = ['client_msg_id', 'seq', 'send_time'].map((name) => columns.indexOf(name));
  const cell = (row: SqlValue[], index = -1) => row[index] ?? 0;
  const ackedKey = (row: SqlValue[]): PagingKey => [Number(cell(row, seq)), 0, 0, String(cell(row, id))];
  const localKey = (row: SqlValue[]): PagingKey => [
    Number(row.at(-1)),
    1,
    Number(cell(row, sendTime)),
    String(cell(row, id)),
  ];

  const ackedRows = acked?.values ?? [];
  const values: SqlValue[][] = [];
  let nextAcked = 0;
  let nextLocal = 0;
  while (values.length < limit) {
    const ackedRow = ackedRows[nextAcked];
    const localRow = local.values[nextLocal];
    if (!ackedRow && !localRow) break;
    const order = ackedRow && localRow ? comparePagingKeys(ackedKey(ackedRow), localKey(localRow)) : 0;
    const isAckedNext = ackedRow && (!localRow || (isReverse ? order < 0 : order > 0));
    if (isAckedNext) {
      values.push(ackedRow);
      nextAcked++;
    } else if (localRow) {
      values.push(localRow.slice(0, -1));
      nextLocal++;
    }
  }
  return { columns, values };
}

export const getMessageList = databaseMethod(
  async (
    database,
    conversationID: string,
    count: number,
    startTime: number,
    startSeq: number,
    startID: string,
    isReverse?: boolean,
  ) => {
    await ensureMessageTable(database, conversationID);
    const page = await __vqHistPage(database, conversationID, count, startTime, startSeq, startID, isReverse);
    return rowsToObjects(page, MESSAGE_SHAPE.booleans);
  },
);

export const getMessageListNoTime = databaseMethod(
  async (database, conversationID: string, count: number, isReverse?: boolean) => {
    await ensureMessageTable(database, conversationID);
    const page = await __vqHistPage(database, conversationID, count, 0, 0, undefined, isReverse);
    return rowsToObjects(page, MESSAGE_SHAPE.booleans);
  },
);
