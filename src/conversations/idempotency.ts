const KEPT_MS = 300_000;
const CAPACITY = 500;

interface InflightSet {
  /** False when the key is empty or under way already. */
  begin(key: string): boolean;
  end(key: string): void;
  has(key: string): boolean;
}

/** Keeps one thing from being done twice at the same time. */
export function createInflightSet(): InflightSet {
  const keys = new Set<string>();
  return {
    begin: (key) => key !== '' && !keys.has(key) && keys.add(key) !== undefined,
    end: (key) => void keys.delete(key),
    has: (key) => keys.has(key),
  };
}

/** Refuses a key while it is under way, and for a while after it has succeeded. */
export function createIdempotencyRegistry(clock: () => number = Date.now, keptMs = KEPT_MS, capacity = CAPACITY) {
  const inflight = createInflightSet();
  /** when each key succeeded, oldest first */
  const done = new Map<string, number>();

  function prune(): void {
    for (const [key, at] of done) {
      if (done.size <= capacity && clock() - at < keptMs) return;
      done.delete(key);
    }
  }

  return {
    begin(key: string): boolean {
      prune();
      return !done.has(key) && inflight.begin(key);
    },
    succeed(key: string): void {
      if (!inflight.has(key)) return;
      inflight.end(key);
      done.delete(key);
      done.set(key, clock());
      prune();
    },
    /** The key may begin again at once. */
    fail: inflight.end,
  };
}
