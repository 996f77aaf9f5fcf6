import { createLane } from '@/base/lane';
import { __vqWrapExec, type DbResult, dbResult, failureResult } from './dbResult';
import { dropStaleWords } from './messageWords';
import { deleteSqlite, loadSqlite, openSqlite } from './openSqlite';
import { CREATE_TABLES, MIGRATIONS } from './schema';
import type { ResultSet, SqliteDatabase } from './sqliteConnection';

const DEFAULT_WASM_PATH = '/sql-wasm.wasm';

let wasmPath = DEFAULT_WASM_PATH;
let opened: Promise<SqliteDatabase> | undefined;

/** The database while `initDB`'s transaction is open. */
export let __vqDb: SqliteDatabase | undefined;

/**
 * Statements wait for the storage, so one method could run between two statements of another. Each takes its turn
 * instead, in the order of the calls.
 */
export const inTurn = createLane();

async function open(fileName: string): Promise<SqliteDatabase> {
  const database = await openSqlite(fileName, wasmPath);
  __vqWrapExec(database);
  return database;
}

/** The one open database. Only the first call names the file; a failed open stays failed. */
export function openDatabase(fileName?: string): Promise<SqliteDatabase> {
  if (!opened && !fileName) return Promise.reject(new Error('must speciefic database file'));
  opened ??= open(fileName ?? '');
  return opened;
}

/** A database method: takes its turn, works on the open database and answers in the envelope. */
export function databaseMethod<Arguments extends unknown[]>(
  work: (database: SqliteDatabase, ...args: Arguments) => Promise<unknown>,
): (...args: Arguments) => Promise<DbResult> {
  return (...args) =>
    inTurn(async () => {
      try {
        return dbResult(await work(await openDatabase(), ...args));
      } catch (failure) {
        return failureResult(failure);
      }
    });
}

/** The core names the path as soon as it starts: loading goes on while the person still signs in. */
export function setSqlWasmPath(path: string): void {
  wasmPath = path;
  // Whoever opens a database meets the same failure.
  loadSqlite(path).catch(() => {});
}

async function createTables(database: SqliteDatabase): Promise<ResultSet[][]> {
  __vqDb = database;
  await database.exec('BEGIN');
  const results: ResultSet[][] = [];
  for (const statement of CREATE_TABLES) results.push(await database.exec(statement));
  for (const statement of MIGRATIONS) {
    try {
      await database.exec(statement);
    } catch {
      // The column is there already.
    }
  }
  await dropStaleWords(database);
  await database.exec('COMMIT');
  __vqDb = undefined;
  return results;
}

const fileOf = (userID: string, directoryPrefix: string) => `${directoryPrefix}${userID}.sqlite`;

export const initDB = (userID: string, directoryPrefix: string): Promise<DbResult> =>
  inTurn(async () => {
    try {
      return dbResult(await createTables(await openDatabase(fileOf(userID, directoryPrefix))));
    } catch (failure) {
      // Nothing to roll back when SQLite has done so itself.
      await __vqDb?.exec('ROLLBACK').catch(() => {});
      __vqDb = undefined;
      return failureResult(failure);
    }
  });

export const close = (): Promise<DbResult> =>
  inTurn(async () => {
    try {
      await (await opened)?.close();
      opened = undefined;
      return dbResult('');
    } catch (failure) {
      return failureResult(failure);
    }
  });

/** Deletes a file that is not open, or could not be opened. */
export const deleteDB = (userID: string, directoryPrefix: string): Promise<DbResult> =>
  inTurn(async () => {
    try {
      // A failed open stays failed; the next one is to make a new file.
      await opened?.catch(() => {
        opened = undefined;
      });
      await deleteSqlite(fileOf(userID, directoryPrefix));
      return dbResult('');
    } catch (failure) {
      return failureResult(failure);
    }
  });
