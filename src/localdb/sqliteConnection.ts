import * as SQLite from '@journeyapps/wa-sqlite';
import { readableWords } from './readableText';

export type SqlValue = string | number | null;

/** No column holds bytes, and no number is too large to be exact. */
const readValue = (value: SQLiteCompatibleType): SqlValue =>
  typeof value === 'string' || value === null ? value : Number(value);

export interface ResultSet {
  columns: string[];
  values: SqlValue[][];
}

export interface SqliteDatabase {
  /** Runs one or several statements; gives a result set for each that produced rows. */
  exec(sql: string, parameters?: SqlValue[]): Promise<ResultSet[]>;
  /** How many rows the last statement changed. */
  getRowsModified(): number;
  /** The whole database file. */
  export(): Promise<Blob>;
  close(): Promise<void>;
}

/** SQLite's own errors carry fields that callers would get to see. */
const plainError = (failure: unknown) => new Error(failure instanceof Error ? failure.message : String(failure));

/** A text with a NUL character would end there. */
const bindable = (value: SqlValue) => (typeof value === 'string' ? value.replaceAll('\0', '') : value);

export interface DatabaseFile {
  /** Follows each statement: resolves when what it has committed is stored. */
  settle(): Promise<void>;
  image(): Promise<Blob>;
}

/** Opens a file of the file system that is registered with SQLite. */
export async function openConnection(api: SQLiteAPI, path: string, file: DatabaseFile): Promise<SqliteDatabase> {
  const handle = await api.open_v2(path).catch((failure) => Promise.reject(plainError(failure)));
  const textType = SQLite.SQLITE_UTF8 | SQLite.SQLITE_DETERMINISTIC;
  // The only one: with a second function, one of them can be dead after a file was closed and opened again.
  api.create_function(handle, 'vq_words', 2, textType, 0, (context, [content = 0, pictureEx = 0]) => {
    api.result(context, readableWords(api.value_text(content), api.value_text(pictureEx)));
  });

  /** Until SQLite reads the file again, it believes in the tables of a commit that could not be stored. */
  async function dropCommit(failure: unknown): Promise<never> {
    await api.exec(handle, 'SELECT 1 FROM sqlite_schema LIMIT 1');
    throw failure;
  }

  async function runStatement(statement: number, parameters: SqlValue[]): Promise<ResultSet | undefined> {
    try {
      if (parameters.length > 0) api.bind_collection(statement, parameters.map(bindable));
      let result: ResultSet | undefined;
      while ((await api.step(statement)) === SQLite.SQLITE_ROW) {
        result ??= { columns: api.column_names(statement), values: [] };
        result.values.push(api.row(statement).map(readValue));
      }
      return result;
    } finally {
      await api.finalize(statement);
      await file.settle().catch(dropCommit);
    }
  }

  return {
    async exec(sql, parameters = []) {
      const results: ResultSet[] = [];
      try {
        for await (const statement of api.statements(handle, sql, { unscoped: true })) {
          const result = await runStatement(statement, parameters);
          if (result) results.push(result);
        }
      } catch (failure) {
        throw plainError(failure);
      }
      return results;
    },
    getRowsModified: () => api.changes(handle),
    export: () => file.image(),
    async close() {
      await api.close(handle);
    },
  };
}
