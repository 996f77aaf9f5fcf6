/**
 * SQLite without a browser, for tests: its files live in memory until the process ends.
 * `vi.mock('@/localdb/openSqlite', () => import('@/localdb/memorySqlite'))`
 */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import * as SQLite from '@journeyapps/wa-sqlite';
import createModule from '@journeyapps/wa-sqlite/dist/wa-sqlite.mjs';
import { MemoryVFS } from '@journeyapps/wa-sqlite/src/examples/MemoryVFS.js';
import { openConnection, type SqliteDatabase } from './sqliteConnection';

const wasmPath = createRequire(import.meta.url).resolve('@journeyapps/wa-sqlite/dist/wa-sqlite.wasm');
const module = await createModule({ wasmBinary: await readFile(wasmPath) });
const api = SQLite.Factory(module);
const files = new MemoryVFS('memory', module);
api.vfs_register(files, true);

export const loadSqlite = async () => {};

export const openSqlite = (fileName: string): Promise<SqliteDatabase> =>
  openConnection(api, fileName, { settle: async () => {}, image: () => Promise.reject(new Error('no storage')) });

export async function deleteSqlite(fileName: string): Promise<void> {
  files.mapNameToFile.delete(new URL(fileName, 'file://').pathname);
}
