import type { DatabaseClaim } from './environment';

/** A page that reloads takes this long, at most, to let go of its file. */
const RELOAD_MS = 2000;

const prefixOf = (slot: number) => (slot === 0 ? '' : `t${slot}-`);

/** Holds a lock for as long as the claim lasts; null: another tab has it. Fails where the browser keeps nothing at all. */
function lock(name: string, options: LockOptions): Promise<(() => void) | null> {
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(name, options, (granted) => {
        if (!granted) {
          resolve(null);
          return;
        }
        return new Promise<void>((release) => resolve(release));
      })
      .catch((error: unknown) => (options.signal?.aborted ? resolve(null) : reject(error)));
  });
}

const lockOf = (userID: string, slot: number) => `vrelmoot.localdb.${userID}.${slot}`;

/** Two tabs must not write one file: the first gets the user's own, every further one a file for its place. */
export async function claimDatabase(userID: string): Promise<DatabaseClaim> {
  const unlocked: DatabaseClaim = { prefix: '', release() {} };
  if (!('locks' in navigator)) return unlocked;
  const wait = { signal: AbortSignal.timeout(RELOAD_MS) };
  const first = await lock(lockOf(userID, 0), wait).catch(() => 'refused' as const);
  if (first === 'refused') return { ...unlocked, isBlocked: true };
  if (first) return { prefix: prefixOf(0), release: first };
  for (let slot = 1; ; slot += 1) {
    const release = await lock(lockOf(userID, slot), { ifAvailable: true });
    if (release) return { prefix: prefixOf(slot), release };
  }
}

/** What further tabs have left behind. */
export async function claimLeftDatabases(userID: string): Promise<DatabaseClaim[]> {
  if (!('locks' in navigator) || !indexedDB.databases) return [];
  const names = await indexedDB.databases().catch(() => []);
  const claims: DatabaseClaim[] = [];
  for (const { name = '' } of names) {
    const slot = name.endsWith(`-${userID}.sqlite`) ? Number(/^t(\d+)-/.exec(name)?.[1]) : 0;
    const release = slot > 0 && (await lock(lockOf(userID, slot), { ifAvailable: true }));
    if (release) claims.push({ prefix: prefixOf(slot), release });
  }
  return claims;
}
