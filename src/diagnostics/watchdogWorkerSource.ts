/**
 * Defines the messages between page and worker, their limits, and the source text of the worker
 * that records when the page stops answering. The worker pings on a timer and each pong moves
 * lastPongAt; once the silence reaches the threshold a freeze record is opened, refreshed while
 * the freeze lasts, and closed by the next pong. Writes to IndexedDB run one after another, and
 * the oldest records beyond the maximum are dropped.
 */
export interface Checkpoint {
  label: string;
  at: number;
}

/** One stretch of time in which the page did not answer. */
interface FreezeRecord {
  /** set by the database at the first write */
  id?: number;
  /**
   * The time of the last pong, so it lies before detectedAt by the whole silence.
   */
  frozenAt: number;
  detectedAt: number;
  frozenDurationMs: number;
  detectGeneration: 'fast' | 'normal';
  lastCheckpoint: Checkpoint | null;
  /** 0 while frozen */
  recoveredAt: number;
}

export const WATCHDOG_WORKER_LIMITS = {
  DB_NAME: 'vrelmoot-watchdog',
  DB_VERSION: 1,
  STORE_NAME: 'freezes',
  PING_INTERVAL_MS: 2000,
  FREEZE_THRESHOLD_MS: 6000,
  FROZEN_UPDATE_MS: 30_000,
  FAST_WINDOW_MS: 10_000,
  FAST_PING_INTERVAL_MS: 500,
  FAST_FREEZE_THRESHOLD_MS: 3000,
  MAX_RECORDS: 200,
};

export type PageToWatchdog =
  | { type: 'pong'; checkpoint: Checkpoint | null }
  | ({ type: 'checkpoint' } & Checkpoint)
  | { type: 'health'; reason: string };

export type WatchdogToPage =
  { type: 'ping' } | { type: 'echo'; reason: string } | { type: 'tickError'; message: string };

/**
 * Runs in the worker from its own source text: it may use its argument and the worker's globals, nothing of this module.
 */
function watchdogWorker(limits: typeof WATCHDOG_WORKER_LIMITS): void {
  let lastPongAt = Date.now();
  let lastTickAt = lastPongAt;
  let lastCheckpoint: Checkpoint | null = null;
  let frozen: FreezeRecord | null = null;
  let lastFrozenWriteAt = 0;
  let fastUntil = 0;
  let scheduledIntervalMs = limits.PING_INTERVAL_MS;
  let database: Promise<IDBDatabase> | null = null;
  let saving: Promise<unknown> = Promise.resolve();

  const post = (message: WatchdogToPage) => self.postMessage(message);

  const openDb = () => {
    // One connection is shared by all writes; a failed write clears it, so the next one opens it
    // anew.
    database ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(limits.DB_NAME, limits.DB_VERSION);
      request.onupgradeneeded = () => {
        if (!request.result.objectStoreNames.contains(limits.STORE_NAME)) {
          request.result.createObjectStore(limits.STORE_NAME, { keyPath: 'id', autoIncrement: true });
        }
      };
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
      request.onblocked = () => reject(new Error('idb blocked'));
    });
    return database;
  };

  const dropOldest = (store: IDBObjectStore) => {
    const count = store.count();
    count.onsuccess = () => {
      // The count runs in the transaction of the put and includes the new record. The cursor goes
      // up by id, oldest first: with 203 records the surplus is 3, and the three lowest ids are
      // deleted.
      let surplus = count.result - limits.MAX_RECORDS;
      if (surplus <= 0) return;
      const cursor = store.openCursor();
      cursor.onsuccess = () => {
        if (!cursor.result || surplus <= 0) return;
        surplus -= 1;
        cursor.result.delete();
        cursor.result.continue();
      };
    };
  };

  const write = async (record: FreezeRecord) => {
    const db = await openDb();
    await new Promise<void>((resolve, reject) => {
      const transaction = db.transaction(limits.STORE_NAME, 'readwrite');
      const store = transaction.objectStore(limits.STORE_NAME);
      // Has to be read before the put succeeds, since the success handler fills in the id.
      const isNew = record.id === undefined;
      // Without an id the store assigns one and adds a record; with an id the stored record is
      // overwritten.
      const request = store.put(record);
      request.onsuccess = () => {
        record.id = Number(request.result);
        if (isNew) dropOldest(store);
      };
      transaction.oncomplete = () => resolve();
      transaction.onerror = () => reject(transaction.error);
      transaction.onabort = () => reject(transaction.error);
    });
  };

  // Each write waits for the one before it: the first brings the id that later writes of the same record need.
  const save = (record: FreezeRecord) => {
    saving = saving
      .then(() => write(record))
      .catch(() => {
        // The failure ends here, so the chain stays usable for later writes. The connection is
        // closed and forgotten, as it may be the cause.
        database?.then(
          (db) => db.close(),
          () => undefined,
        );
        database = null;
      });
  };

  const tick = () => {
    const now = Date.now();
    const gap = now - lastTickAt;
    lastTickAt = now;
    post({ type: 'ping' });
    // At the normal interval of 2000 ms a gap above 6000 ms counts as a suspension, at the fast
    // one of 500 ms a gap above 1500 ms.
    if (gap > 3 * scheduledIntervalMs) {
      // The system suspended this worker together with the page: that silence is not the page's.
      lastPongAt = now;
      // Right after a resume, freezes are looked for more closely: a silence of 3000 ms is enough,
      // instead of 6000 ms.
      fastUntil = now + limits.FAST_WINDOW_MS;
      return;
    }
    const isFast = now < fastUntil;
    const silence = now - lastPongAt;
    if (!frozen) {
      if (silence < (isFast ? limits.FAST_FREEZE_THRESHOLD_MS : limits.FREEZE_THRESHOLD_MS)) return;
      frozen = {
        frozenAt: lastPongAt,
        detectedAt: now,
        frozenDurationMs: silence,
        detectGeneration: isFast ? 'fast' : 'normal',
        lastCheckpoint,
        recoveredAt: 0,
      };
    } else if (now - lastFrozenWriteAt >= limits.FROZEN_UPDATE_MS) {
      // Refreshed about every 30 seconds, so a page that never recovers still leaves a nearly
      // current duration, with recoveredAt at 0.
      frozen.frozenDurationMs = now - frozen.frozenAt;
    } else {
      return;
    }
    lastFrozenWriteAt = now;
    save(frozen);
  };

  const schedule = () => {
    // Chosen anew for each round and remembered, because tick measures its gap against the
    // interval that was really scheduled.
    scheduledIntervalMs = Date.now() < fastUntil ? limits.FAST_PING_INTERVAL_MS : limits.PING_INTERVAL_MS;
    setTimeout(() => {
      try {
        tick();
      } catch (error) {
        // Caught so that schedule() below still runs; otherwise one error would end the watching
        // for good.
        post({ type: 'tickError', message: error instanceof Error ? error.message : String(error) });
      }
      schedule();
    }, scheduledIntervalMs);
  };

  self.onmessage = ({ data }: MessageEvent<PageToWatchdog>) => {
    if (data.type === 'health') post({ type: 'echo', reason: data.reason });
    if (data.type === 'checkpoint') lastCheckpoint = { label: data.label, at: data.at };
    if (data.type !== 'pong') return;
    lastPongAt = Date.now();
    // A pong without a checkpoint must not erase one that is already known.
    if (data.checkpoint) lastCheckpoint = data.checkpoint;
    if (!frozen) return;
    frozen.recoveredAt = lastPongAt;
    frozen.frozenDurationMs = lastPongAt - frozen.frozenAt;
    save(frozen);
    // The pending write holds its own reference to the record, so clearing the variable loses
    // nothing and the next freeze gets a new object.
    frozen = null;
  };

  schedule();
}

/**
 * The function's own text is wrapped in a call, with the limits written in as JSON for its
 * argument.
 */
export const watchdogWorkerSource = () => `(${watchdogWorker})(${JSON.stringify(WATCHDOG_WORKER_LIMITS)});`;
