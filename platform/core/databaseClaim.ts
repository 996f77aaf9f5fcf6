import type { DatabaseClaim } from './environment';

/** A page that reloads takes this long, at most, to let go of its file. */
const RELOAD_MS = 2000;

const prefixOf = (slot: number) => (slot === 0 ? '' : `t${slot}-`);

/** Holds a lock for as long as the claim lasts; null: another tab has it. */
function lock(name: string, options: LockOptions): Promise<(() => void) | null> {
  return new Promise((resolve) => {
    navigator.locks
      .request(name, options, (granted) => {
        if (!granted) {
          resolve(null);
          return;
        }
        return new Promise<void>((release) => resolve(release));
      })
      .catch(() => resolve(null));
  });
}

/** Two tabs must not write one file: the first gets the user's own, every further one a file for its place. */
export async function claimDatabase(userID: string): Promise<DatabaseClaim> {
  if (!('locks' in navigator)) return { prefix: '', release() {} };
  const nameOf = (slot: number) => `vrelmoot.localdb.${userID}.${slot}`;
  const first = await lock(nameOf(0), { signal: AbortSignal.timeout(RELOAD_MS) });
  if (first) return { prefix: prefixOf(0), release: first };
  for (let slot = 1; ; slot += 1) {
    const release = await lock(nameOf(slot), { ifAvailable: true });
    if (release) return { prefix: prefixOf(slot), release };
  }
}
