import { sqliteModulePath } from '@/base/sqliteModulePath';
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

/** The compiled modules carry their version in the address, so a stored one never goes stale. */
export async function serveWasm(request: Request): Promise<Response> {
  try {
    const cache = await caches.open(WASM_CACHE);
    const stored = await cache.match(request);
    if (stored && isFresh(stored)) return stored;
    const response = await fetch(request);
    if (response.ok) {
      await cache.put(request, response.clone());
      const stale = (await cache.keys()).slice(0, -MAX_ENTRIES);
      await Promise.all(stale.map((old) => cache.delete(old)));
    }
    return response;
  } catch (error) {
    warn('wasm cache failed:', error);
    return fetch(request);
  }
}

/**
 * The page that brings the worker has loaded the database before it: without this, the next start would need the
 * network to show the chats.
 */
export async function keepDatabaseModule(): Promise<void> {
  try {
    await serveWasm(new Request(sqliteModulePath(SW_SQL_WASM_PATH)));
  } catch (error) {
    warn('keeping the database module failed:', error);
  }
}
