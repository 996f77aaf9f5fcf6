import { sqliteModulePath } from '@/base/sqliteModulePath';
import { storeNewest } from './keptFiles';
import { warn } from './swScope';

/** Where this build's database module lies, written by the build. */
declare const SW_SQL_WASM_PATH: string;

const WASM_CACHE = 'vrelmoot-wasm-v1';
const MAX_ENTRIES = 3;
const MAX_AGE_MS = 2_592_000_000;

const isFresh = (response: Response) => {
  const date = Date.parse(response.headers.get('date') ?? '');
  return Number.isNaN(date) || Date.now() - date < MAX_AGE_MS;
};

/** A network that answers with a page of its own would leave the app without a database. */
const isModule = (response: Response | undefined) =>
  response?.ok && response.headers.get('content-type')?.startsWith('application/wasm');

/** The addresses of the compiled modules change with their content: without a network an old copy does as well. */
export async function serveWasm(request: Request): Promise<Response> {
  let stored: Response | undefined;
  try {
    const cache = await caches.open(WASM_CACHE);
    const kept = await cache.match(request);
    stored = isModule(kept) ? kept : undefined;
    if (stored && isFresh(stored)) return stored;
    const response = await fetch(request);
    // the browser may have kept that page as well
    if (!isModule(response)) return stored ?? fetch(request, { cache: 'reload' });
    await storeNewest(cache, request, response.clone(), MAX_ENTRIES);
    return response;
  } catch (error) {
    warn('wasm cache failed:', error);
    return stored ?? fetch(request);
  }
}

const databaseModule = () => new Request(sqliteModulePath(SW_SQL_WASM_PATH));

/**
 * The page that brings the worker has loaded the database before it: without this, the next start would need the
 * network to show the chats.
 */
export async function keepDatabaseModule(): Promise<void> {
  try {
    await serveWasm(databaseModule());
  } catch (error) {
    warn('keeping the database module failed:', error);
  }
}

/** For pages of an earlier build that are still open: its scripts go in the same moment. */
export async function dropOldDatabaseModules(): Promise<void> {
  try {
    const cache = await caches.open(WASM_CACHE);
    const { url } = databaseModule();
    const old = (await cache.keys()).filter((kept) => kept.url !== url && kept.url.includes('/sql-wasm'));
    await Promise.all(old.map((kept) => cache.delete(kept)));
  } catch (error) {
    warn('dropping old database modules failed:', error);
  }
}
