import Database from 'libsql';
import { attempt } from './attempt';

type Value = string | number | bigint | Uint8Array | null;

/**
 * The one SQLite file of the platform. Both halves of the server use it, so that what belongs together
 * (money and its message, a registration and its welcome notice) is stored together or not at all.
 */
export interface Db {
  run(sql: string, ...values: Value[]): { changes: number };
  get<T>(sql: string, ...values: Value[]): T | undefined;
  all<T>(sql: string, ...values: Value[]): T[];
  /** Several statements without values: the tables of a module. */
  exec(sql: string): void;
  /** Everything in `work` or nothing. Calls may nest; an inner failure that is caught undoes only the inner part. */
  transact<T>(work: () => T): T;
  /**
   * Runs `task` once the outermost transaction is stored (at once outside of one), never after a failed one. Its own
   * failure is logged only: what is stored must not look as if it had failed.
   */
  afterCommit(task: () => void): void;
  close(): void;
}

/** The driver ends the whole process over a truth value: what slipped past a check must fail alone. */
function bindable(values: Value[]): Value[] {
  if (values.some((value: unknown) => typeof value === 'boolean'))
    throw new TypeError('true and false are stored as 1 and 0');
  return values;
}

export function openDatabase(file: string): Db {
  const db = new Database(file);
  // FULL: what was answered outlives a power cut. The devices would know more than the server otherwise.
  db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA busy_timeout = 5000; PRAGMA foreign_keys = ON');
  const statements = new Map<string, Database.Statement>();
  let depth = 0;
  let tasks: (() => void)[] = [];

  const prepare = (sql: string) => {
    let statement = statements.get(sql);
    if (!statement) {
      statement = db.prepare(sql);
      statements.set(sql, statement);
    }
    return statement;
  };

  const runTask = (task: () => void) => attempt('What follows a stored change', task);
  const runTasks = () => {
    const due = tasks;
    tasks = [];
    due.forEach(runTask);
  };

  return {
    run: (sql, ...values) => ({ changes: prepare(sql).run(bindable(values)).changes }),
    get<T>(sql: string, ...values: Value[]) {
      const row = prepare(sql).get(bindable(values)) as (T & { _metadata?: unknown }) | undefined;
      // the driver puts its own timing among the columns
      if (row) delete row._metadata;
      return row;
    },
    all: <T>(sql: string, ...values: Value[]) => prepare(sql).all(bindable(values)) as T[],
    exec: (sql) => db.exec(sql),
    transact(work) {
      const point = `level${depth}`;
      const tasksBefore = tasks.length;
      db.exec(depth === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT ${point}`);
      depth += 1;
      let result: ReturnType<typeof work>;
      try {
        result = work();
        db.exec(depth === 1 ? 'COMMIT' : `RELEASE ${point}`);
      } catch (error) {
        depth -= 1;
        tasks.length = tasksBefore;
        // when the disk is full SQLite has rolled back by itself
        if (db.inTransaction) db.exec(depth === 0 ? 'ROLLBACK' : `ROLLBACK TO ${point}; RELEASE ${point}`);
        throw error;
      }
      depth -= 1;
      if (depth === 0) runTasks();
      return result;
    },
    afterCommit(task) {
      if (depth === 0) runTask(task);
      else tasks.push(task);
    },
    close() {
      statements.clear();
      db.close();
    },
  };
}
