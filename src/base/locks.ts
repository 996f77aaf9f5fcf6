/** A page that reloads takes this long, at most, to let go of its locks. */
const RELOAD_MS = 2000;

/** Holds a lock until the function that it gives is called; null: another tab has it. Fails where nothing may be stored. */
export function takeLock(name: string, options: LockOptions): Promise<(() => void) | null> {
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

/** The same, after waiting for a page that may just be going away. */
export const takeLockOfEndingPage = async (name: string) =>
  (await takeLock(name, { signal: AbortSignal.timeout(RELOAD_MS) })) ??
  // On a busy phone the time may be over before the lock that was granted is heard of.
  takeLock(name, { ifAvailable: true });
