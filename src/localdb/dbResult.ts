import type { SqliteDatabase } from './sqliteConnection';

/** The envelope of every database method. */
export interface DbResult {
  data: string | number | boolean;
  errCode: number;
  errMsg: string;
}

const ERROR_INIT = 10001;
const ERROR_NO_RECORD = 10002;

export function dbResult(value?: unknown, code = 0, message = ''): DbResult {
  const isPlain = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
  const data = isPlain ? value : value === undefined ? '{}' : JSON.stringify(value);
  return { data, errCode: code, errMsg: message };
}

/** A failure that the caller knows by its text. */
export class StatedFailure {
  constructor(readonly text: string) {}

  toJSON(): string {
    return this.text;
  }
}

/** A getter found no row for its key. */
export class NoRecord {
  constructor(readonly text: string) {}
}

/** What SQLite says of a damaged file and of a full storage. The caller can do something about these two. */
const TOLD = /malformed|not a database|disk is full/;

export function failureResult(failure: unknown): DbResult {
  if (failure instanceof NoRecord) return dbResult('', ERROR_NO_RECORD, failure.text);
  console.error('local database:', failure);
  const told = failure instanceof Error && TOLD.test(failure.message) ? failure.message : failure;
  return dbResult(undefined, ERROR_INIT, JSON.stringify(told) ?? '{}');
}

/** Message tables are made on the first write: reading one that was never written finds nothing. */
export function __vqWrapExec(database: SqliteDatabase): void {
  const exec = database.exec;
  database.exec = async (sql, parameters) => {
    try {
      return await exec(sql, parameters);
    } catch (failure) {
      const isMissing = failure instanceof Error && failure.message.includes('no such table: chat_logs_');
      if (isMissing && /^\s*select\b/i.test(sql)) return [];
      throw failure;
    }
  };
}
