import * as SQLite from '@journeyapps/wa-sqlite';
import { canSuspendWasm, sqliteModulePath } from '@/base/sqliteModulePath';
import { deletePageFile } from './pageFile';
import { PageFileSystem } from './pageFileSystem';
import { openConnection, type SqliteDatabase } from './sqliteConnection';

export const STORAGE_SETTINGS = `
  PRAGMA page_size=8192;
  PRAGMA journal_mode=MEMORY;
  PRAGMA locking_mode=EXCLUSIVE;
  PRAGMA synchronous=NORMAL;
  PRAGMA temp_store=MEMORY;
  PRAGMA cache_size=-65536;
`;

const DIRECTORY = '/sql/';

async function loadModule(wasmPath: string): Promise<SqliteModule> {
  const { default: createModule } = await (canSuspendWasm()
    ? import('@journeyapps/wa-sqlite/dist/wa-sqlite-jspi.mjs')
    : import('@journeyapps/wa-sqlite/dist/wa-sqlite-async.mjs'));
  return createModule({ locateFile: () => sqliteModulePath(wasmPath) });
}

interface Runtime {
  api: SQLiteAPI;
  files: PageFileSystem;
}

let runtime: Promise<Runtime> | undefined;

async function loadRuntime(wasmPath: string): Promise<Runtime> {
  const module = await loadModule(wasmPath);
  const api = SQLite.Factory(module);
  const files = new PageFileSystem(DIRECTORY, module);
  api.vfs_register(files, true);
  return { api, files };
}

/** Once in the life of a worker; a first open that comes later finds it ready. */
export function loadSqlite(wasmPath: string): Promise<Runtime> {
  runtime ??= loadRuntime(wasmPath);
  return runtime;
}

export const deleteSqlite = (fileName: string): Promise<void> => deletePageFile(fileName);

export async function openSqlite(fileName: string, wasmPath: string): Promise<SqliteDatabase> {
  const { api, files } = await loadSqlite(wasmPath);
  const database = await openConnection(api, DIRECTORY + fileName, () => files.image());
  try {
    await database.exec(STORAGE_SETTINGS);
  } catch (failure) {
    await database.close();
    throw failure;
  }
  return database;
}
