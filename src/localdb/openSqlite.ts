import * as SQLite from '@journeyapps/wa-sqlite';
import { canSuspendWasm, sqliteModulePath } from '@/base/sqliteModulePath';
import { HeldFileSystem, PageFileSystem } from './fileSystem';
import { openConnection, type SqliteDatabase } from './sqliteConnection';
import { deletePages } from './storedPages';

const SETTINGS = `
  PRAGMA page_size=8192;
  PRAGMA journal_mode=MEMORY;
  PRAGMA synchronous=NORMAL;
  PRAGMA temp_store=MEMORY;
`;

export const STORAGE_SETTINGS = `${SETTINGS}
  PRAGMA locking_mode=EXCLUSIVE;
  PRAGMA cache_size=-65536;
`;

/** Unlocked between its transactions, SQLite looks each time whether the file is still as it left it. */
const HELD_SETTINGS = `${SETTINGS}
  PRAGMA locking_mode=NORMAL;
  PRAGMA cache_size=-2048;
`;

const DIRECTORY = '/sql/';

async function loadRuntime(wasmPath: string) {
  const canSuspend = canSuspendWasm();
  const { default: createModule } = await (canSuspend
    ? import('@journeyapps/wa-sqlite/dist/wa-sqlite-jspi.mjs')
    : import('@journeyapps/wa-sqlite/dist/wa-sqlite.mjs'));
  const module: SqliteModule = await createModule({ locateFile: () => sqliteModulePath(wasmPath) });
  const api = SQLite.Factory(module);
  const files = canSuspend ? new PageFileSystem('pages', module) : new HeldFileSystem('pages', module);
  api.vfs_register(files, true);
  return { api, files, settings: canSuspend ? STORAGE_SETTINGS : HELD_SETTINGS };
}

let runtime: ReturnType<typeof loadRuntime> | undefined;

/** Once in the life of a worker; a first open that comes later finds it ready. */
export function loadSqlite(wasmPath: string): ReturnType<typeof loadRuntime> {
  runtime ??= loadRuntime(wasmPath);
  return runtime;
}

export const deleteSqlite = deletePages;

export async function openSqlite(fileName: string, wasmPath: string): Promise<SqliteDatabase> {
  const { api, files, settings } = await loadSqlite(wasmPath);
  const file = await files.open(fileName);
  let database: SqliteDatabase | undefined;
  try {
    database = await openConnection(api, DIRECTORY + fileName, file);
    await database.exec(settings);
    return database;
  } catch (failure) {
    await database?.close();
    file.close();
    throw failure;
  }
}
