/*
 * Collects single IDs into batched requests and retries failed ones after growing waits. An ID
 * goes into a set and starts one timer; when it fires, a batch leaves the set for the caller's
 * fetch, and the outcome either clears the failure state or puts the IDs back and sets the
 * earliest time of the next try. New code should start work through arm, which checks the timer,
 * the in-flight flag and the online flag, and not call flush. createAsker adds a set of its own,
 * so that an ID being fetched is not queued again.
 */
import { clamp } from '@/base/numbers';
import { describeError } from '@/diagnostics/diagLog';

/** More IDs at once are refused by the servers. */
export const BATCH_MAX = 200;

interface OnlineSource {
  isOnline(): boolean;
  subscribe(listener: (online: boolean) => void): () => void;
}

export interface BatchFetcherOptions {
  /** label of every log line */
  name: string;
  batchWindowMs: number;
  /** the most IDs that `fetch` is given, 200 when absent */
  batchMax?: number;
  initialBackoffMs?: number;
  maxBackoffMs?: number;
  /** stores what it fetched; fails by rejecting */
  fetch(ids: string[]): Promise<unknown>;
  /** failures in a row after which the IDs are handed back; without it there is no end */
  maxAttempts?: number;
  /**
   * Gets whatever was pending at that moment, also IDs queued while the last request ran. It runs
   * after the state is cleared, so it may schedule again.
   */
  onGiveUp?(ids: string[]): void;
  /** the least wait in ms when the failure means "too many requests", else null */
  throttleFloorMs?(error: unknown): number | null;
  log?(line: string): void;
  onlineSource?: OnlineSource;
}

const browserOnlineSource: OnlineSource = {
  // Where there is no navigator the device counts as online; otherwise arm would never start a
  // timer there.
  isOnline: () => typeof navigator === 'undefined' || navigator.onLine !== false,
  subscribe: (listener) => {
    if (typeof window === 'undefined') return () => {};
    const goOnline = () => listener(true);
    const goOffline = () => listener(false);
    window.addEventListener('online', goOnline);
    window.addEventListener('offline', goOffline);
    return () => {
      window.removeEventListener('online', goOnline);
      window.removeEventListener('offline', goOffline);
    };
  },
};

/** Gathers the IDs that screens ask for one by one into one request per window, and repeats what failed. */
export class BatchFetcher {
  /**
   * IDs waiting for a request. Those in a running request have left it, so schedule accepts them
   * again.
   */
  private pending = new Set<string>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private inFlight = false;
  private consecutiveFailures = 0;
  private retryNotBefore = 0;
  private throttled = false;
  private online: boolean;
  private readonly unsubscribe: () => void;
  private readonly options: BatchFetcherOptions;

  constructor(options: BatchFetcherOptions) {
    this.options = options;
    const source = options.onlineSource ?? browserOnlineSource;
    this.online = source.isOnline();
    this.unsubscribe = source.subscribe((online) => this.setOnline(online));
  }

  schedule(id: string): void {
    if (!id || this.pending.has(id)) return;
    this.pending.add(id);
    this.arm();
  }

  /** Skips the wait after a failure, unless the server asked for it. */
  expedite(): void {
    if (this.pending.size === 0 || this.inFlight || !this.online || this.throttled) return;
    this.disarm();
    this.forgetFailures();
    this.arm();
  }

  reset(): void {
    this.disarm();
    this.pending.clear();
    this.forgetFailures();
    this.inFlight = false;
  }

  dispose(): void {
    this.unsubscribe();
    this.reset();
  }

  private log(line: string): void {
    if (this.options.log) this.options.log(line);
    else console.warn(line);
  }

  private forgetFailures(): void {
    this.consecutiveFailures = 0;
    this.retryNotBefore = 0;
    this.throttled = false;
  }

  private disarm(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private arm(): void {
    if (this.timer !== undefined || this.inFlight || this.pending.size === 0 || !this.online) return;
    // With a window of 50 ms and a retry due in 1000 ms the timer runs 1000 ms; with
    // retryNotBefore at 0 the difference is negative and the window counts.
    const delay = Math.max(this.options.batchWindowMs, this.retryNotBefore - Date.now());
    this.timer = setTimeout(() => void this.flush(), delay);
  }

  private async flush(): Promise<void> {
    this.timer = undefined;
    if (this.inFlight || this.pending.size === 0) return;
    // With the default limit, 450 pending IDs go out as 200, 200 and 50, oldest first, as a Set
    // keeps the order of insertion.
    const ids = [...this.pending].slice(0, this.options.batchMax ?? BATCH_MAX);
    for (const id of ids) this.pending.delete(id);
    this.inFlight = true;
    let failed = false;
    try {
      await this.options.fetch(ids);
    } catch (error) {
      failed = true;
      this.noteFailure(ids, error);
    }
    // Must be cleared before the arm below, which returns at once while a request is marked as
    // running.
    this.inFlight = false;
    if (!failed) {
      if (this.consecutiveFailures > 0) {
        this.log(`${this.options.name} batch fetch recovered after ${this.consecutiveFailures} failure(s)`);
      }
      this.forgetFailures();
    } else if (this.options.maxAttempts !== undefined && this.consecutiveFailures >= this.options.maxAttempts) {
      this.giveUp(this.options.maxAttempts);
      return;
    }
    this.arm();
  }

  private noteFailure(ids: string[], error: unknown): void {
    this.consecutiveFailures += 1;
    const floor = this.options.throttleFloorMs?.(error) ?? null;
    this.throttled = floor !== null;
    const delay = Math.max(this.backoffMs(), floor ?? 0);
    this.retryNotBefore = Date.now() + delay;
    // IDs queued during the request now stand before the failed ones; an ID that is in both is
    // kept once.
    for (const id of ids) this.pending.add(id);
    this.log(
      `${this.options.name} batch fetch failed (attempt ${this.consecutiveFailures}, ${ids.length} ids), next retry in ${delay}ms: ${describeError(error)}`,
    );
  }

  private backoffMs(): number {
    const { initialBackoffMs = 1000, maxBackoffMs = 30_000 } = this.options;
    const doublings = clamp(this.consecutiveFailures - 1, 0, 20);
    // The random factor comes after the cap. By default the first failure waits 800 to 1200 ms and
    // the fifth 12800 to 19200; from the sixth on, 32000 or more is cut to 30000 and becomes 24000
    // to 36000.
    return Math.round(Math.min(initialBackoffMs * 2 ** doublings, maxBackoffMs) * (0.8 + Math.random() * 0.4));
  }

  private giveUp(attempts: number): void {
    const ids = [...this.pending];
    this.pending.clear();
    this.forgetFailures();
    this.log(`${this.options.name} gave up after ${attempts} attempts, ${ids.length} id(s) handed back`);
    this.options.onGiveUp?.(ids);
  }

  private setOnline(online: boolean): void {
    if (online === this.online) return;
    this.online = online;
    if (!online) {
      this.disarm();
      this.log(`${this.options.name} paused: device reported offline`);
      return;
    }
    this.forgetFailures();
    this.log(`${this.options.name} resumed: device reported online, retrying ${this.pending.size} id(s)`);
    this.arm();
  }
}

/** A way to ask for IDs that leaves out those whose answer is on its way. */
export function createAsker(options: BatchFetcherOptions): (ids: readonly string[]) => void {
  const inFlight = new Set<string>();
  const fetcher = new BatchFetcher({
    ...options,
    async fetch(ids) {
      for (const id of ids) inFlight.add(id);
      try {
        await options.fetch(ids);
      } finally {
        // This runs before the fetcher puts failed IDs back into its queue, so from then on its
        // own set keeps out duplicates.
        for (const id of ids) inFlight.delete(id);
      }
    },
  });
  return (ids) => {
    for (const id of ids) if (!inFlight.has(id)) fetcher.schedule(id);
  };
}
