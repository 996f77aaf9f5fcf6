import { NoRecord, StatedFailure } from './dbResult';
import { type DbRecord, type Renaming, rowsToObjects } from './rows';
import type { ResultSet, SqliteDatabase, SqlValue } from './sqliteConnection';
import { __vqLike, insertSql, type Row } from './sqlText';

/** How a table's rows become records. */
interface RecordShape {
  booleans?: readonly string[];
  /** Record keys of columns that the general rules name otherwise. */
  columnKeys?: Renaming;
}

export async function selectRecords(
  database: SqliteDatabase,
  statement: string,
  { booleans, columnKeys }: RecordShape = {},
  parameters?: SqlValue[],
): Promise<DbRecord[]> {
  const [result] = await database.exec(statement, parameters);
  return rowsToObjects(result, booleans, columnKeys);
}

/** The rows that hold the text in one of the columns, the newest first. */
export function searchRecords(
  database: SqliteDatabase,
  table: string,
  columns: readonly (string | false)[],
  text: string,
  shape: RecordShape,
): Promise<DbRecord[]> {
  const condition = columns.flatMap((column) => (column ? `${column} LIKE ?1 ESCAPE '!'` : [])).join(' OR ');
  return selectRecords(database, `SELECT * FROM ${table} WHERE ${condition} ORDER BY create_time DESC`, shape, [
    __vqLike(text),
  ]);
}

/** The first column of every row. */
export async function selectValues(database: SqliteDatabase, statement: string): Promise<SqlValue[]> {
  const [result] = await database.exec(statement);
  return result ? result.values.map(([value = null]) => value) : [];
}

export function foundRecord([record]: DbRecord[], failure: string): DbRecord {
  if (!record) throw new NoRecord(failure);
  return record;
}

/** Runs a statement whose success is all there is to tell. */
export async function run(database: SqliteDatabase, statement: string, parameters?: SqlValue[]): Promise<string> {
  await database.exec(statement, parameters);
  return '';
}

/** Runs an UPDATE that must find its row. */
export async function updateFound(database: SqliteDatabase, statement: string, method: string): Promise<ResultSet[]> {
  const results = await database.exec(statement);
  if (database.getRowsModified() === 0) throw new StatedFailure(`${method} no record updated`);
  return results;
}

export async function countChanged(database: SqliteDatabase, statement: string): Promise<number> {
  await database.exec(statement);
  return database.getRowsModified();
}

/**
 * Every commit waits for the storage, so many small writes share one. One that fails ends the run; those before it
 * stay stored.
 */
export async function inOneCommit(database: SqliteDatabase, write: () => Promise<void>): Promise<string> {
  await database.exec('BEGIN');
  try {
    await write();
  } catch (failure) {
    // Without a transaction there is nothing to keep: SQLite has rolled back on a full or failing storage.
    await database.exec('COMMIT').catch(() => {});
    throw failure;
  }
  await database.exec('COMMIT');
  return '';
}

/**
 * Inserts rows as if one after the other, so that those before one that fails stay stored. One statement for all is
 * many times faster, and nearly always enough.
 */
export async function insertInTurn(database: SqliteDatabase, table: string, rows: Row[]): Promise<string> {
  if (rows.length === 0) return '';
  try {
    return await run(database, insertSql(table, rows));
  } catch {
    return inOneCommit(database, async () => {
      for (const row of rows) await database.exec(insertSql(table, [row]));
    });
  }
}
