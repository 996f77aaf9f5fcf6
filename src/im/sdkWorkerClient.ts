/*
 * Gives the app one object whose methods are calls to the core, wherever that runs. `start` spawns
 * a worker and sends `init`; calls wait in `queue` until `hello` moves the mode from `pending` to
 * `worker`, or until `fallBack` has loaded the core on the page and moved it to `main`. Answers
 * from either side go through `dispatch`, which finds the waiting call in `pending` by its ID.
 * `die` is the end: it rejects what still waits, and the mode does not change afterwards.
 */
import { fieldsOf } from '@/base/records';
import type { SdkWorkerConfig } from './sdkConfig';
import type { SdkFacade } from './sdkFacade';
import { createSdkHost, type SdkHost } from './sdkHost';
import {
  type CoreTiming,
  deserializeWorkerError,
  errorText,
  type PageToWorker,
  type ReloadApi,
  SDK_WORKER_ERROR_CODES,
  type WorkerToPage,
} from './workerProtocol';

/** What the client needs of a worker; an early worker of the boot page comes as such a handle. */
export interface WorkerLike {
  postMessage(message: PageToWorker): void;
  terminate(): void;
  addEventListener(type: 'message', listener: (event: MessageEvent<WorkerToPage>) => void): void;
  addEventListener(type: 'error', listener: (event: ErrorEvent) => void): void;
  addEventListener(type: 'messageerror', listener: (event: MessageEvent) => void): void;
}

export type CoreReadiness = { ok: true; timing?: CoreTiming } | { ok: false; reason: string };
/**
 * Goes from `pending` to `worker` or `main`, and from any of these to `dead`. There is no way
 * back, and none from `worker` to `main`.
 */
type Mode = 'pending' | 'worker' | 'main' | 'dead';
type LogLevel = 'warn' | 'error';

interface SdkWorkerClientOptions {
  config: SdkWorkerConfig;
  spawn(): WorkerLike | null;
  loadMainThreadSdk(): Promise<SdkFacade>;
  log(level: LogLevel, text: string, detail?: unknown): void;
  /** the core is gone for good; not called when the page is left */
  onDeath?(): void;
  onReloadRequest?(api: ReloadApi): void;
  helloTimeoutMs?: number;
  livenessTimeoutMs?: number;
}

interface PendingCall {
  method: string;
  args: unknown[];
  resolve(value: unknown): void;
  reject(error: unknown): void;
}

type EventHandler = (data: unknown) => void;

/** Calls the core in its worker; when the worker cannot start, the core runs on the page's own thread. */
export function createSdkWorkerClient(options: SdkWorkerClientOptions) {
  const { log, helloTimeoutMs = 30_000, livenessTimeoutMs = 10_000 } = options;
  const handlers = new Map<string, EventHandler[]>();
  const pending = new Map<number, PendingCall>();
  let queue: number[] = [];
  let mode: Mode = 'pending';
  let worker: WorkerLike | null = null;
  let host: SdkHost | null = null;
  // Covers the time between giving up the worker and having the facade, in which the mode is still
  // `pending` and calls go on queueing.
  let isFallingBack = false;
  let isPageLeft = false;
  let isClosing = false;
  let deathReason = '';
  let nextCallID = 1;
  let nextNonce = 1;
  let probe: { nonce: number; timer: ReturnType<typeof setTimeout> } | null = null;
  // Replaced at once, since a promise runs its executor synchronously. Only the first settlement
  // counts, so `die` may call it again after `ready`.
  let settleReadiness: (readiness: CoreReadiness) => void = () => {};
  const readyPromise = new Promise<CoreReadiness>((resolve) => {
    settleReadiness = resolve;
  });
  const helloTimer = setTimeout(() => fallBack('no hello within timeout'), helloTimeoutMs);

  const crashError = () => ({
    errCode: SDK_WORKER_ERROR_CODES.WORKER_CRASHED,
    errMsg: `sdk worker crashed: ${deathReason}`,
    data: null,
    ...(isPageLeft && { pageExit: true }),
  });

  function call(method: string, args: unknown[]): Promise<unknown> {
    // Neither resolves nor rejects, so callers on a page about to reload see no failure.
    if (isClosing) return new Promise(() => {});
    const result = new Promise((resolve, reject) => {
      const id = nextCallID++;
      pending.set(id, { method, args, resolve, reject });
      if (mode === 'pending') queue.push(id);
      else deliver(id);
    });
    return result.catch((error: unknown) => {
      logCallFailure(method, error);
      throw error;
    });
  }

  function deliver(id: number): void {
    const waiting = pending.get(id);
    if (!waiting) return;
    const { method, args, reject } = waiting;
    if (mode === 'main') {
      host?.handleCall(id, method, args);
    } else if (mode === 'worker') {
      try {
        worker?.postMessage({ t: 'call', id, method, args });
      } catch (error) {
        // No answer will come for a message that was not posted, so the entry has to be removed
        // here.
        pending.delete(id);
        const errMsg = `sdk call args not cloneable: ${method} (${errorText(error)})`;
        reject({ errCode: SDK_WORKER_ERROR_CODES.CLONE_FAILED, errMsg, data: null });
      }
    } else {
      pending.delete(id);
      reject(crashError());
    }
  }

  function enter(newMode: 'worker' | 'main'): void {
    // Set before the queue is delivered, because `deliver` reads the mode to choose its route.
    mode = newMode;
    const waiting = queue;
    queue = [];
    waiting.forEach(deliver);
  }

  function dispatch(message: WorkerToPage): void {
    switch (message.t) {
      case 'res': {
        const waiting = pending.get(message.id);
        // An answer whose call is no longer listed, as after `close`, finds nothing to settle and
        // is ignored.
        pending.delete(message.id);
        if (message.ok) waiting?.resolve(message.value);
        else waiting?.reject(deserializeWorkerError(message.error));
        return;
      }
      case 'event':
        for (const handler of [...(handlers.get(message.event) ?? [])]) {
          try {
            handler(message.data);
          } catch (error) {
            log('error', `sdk event listener threw: ${message.event}`, error);
          }
        }
        return;
      case 'ready':
        if (message.ok) {
          settleReadiness({ ok: true, ...(message.timing && { timing: message.timing }) });
        } else {
          log('error', `sdk runtime load failed: ${message.reason}`);
          settleReadiness({ ok: false, reason: message.reason });
        }
        return;
      case 'fatal':
        log('error', `sdk backend fatal: ${message.message}`);
        die(`fatal: ${message.message}`);
        return;
      case 'pong':
        // A late pong must not vouch for a newer probe: ping 2 is not answered by nonce 1.
        if (probe?.nonce !== message.nonce) return;
        stopProbe();
        log('warn', 'sdk worker still alive after uncaught error, keep using it');
        return;
      case 'reload-request':
        log('warn', `sdk worker requested ${message.api}; ignored (page reload is decided by the main thread)`);
        try {
          options.onReloadRequest?.(message.api);
        } catch (error) {
          log('error', 'onReloadRequest threw', error);
        }
    }
  }

  function onWorkerMessage({ data: message }: MessageEvent<WorkerToPage>): void {
    // Once a fallback has begun, a late `hello` of the abandoned worker must not switch the mode
    // to `worker`.
    if (mode === 'main' || mode === 'dead' || isFallingBack) return;
    if (mode === 'pending' && message.t === 'fatal') {
      fallBack(`boot failed in worker: ${message.message}`);
    } else if (mode === 'pending' && message.t === 'hello') {
      clearTimeout(helloTimer);
      if (message.nestedWorker) enter('worker');
      else fallBack('nested worker unsupported (database layer needs it)');
    } else {
      // Reached before `hello` too, so an early event or `ready` is not lost.
      dispatch(message);
    }
  }

  function onWorkerError({ message = 'worker error event' }: { message?: string }): void {
    if (mode === 'pending') fallBack(`boot error: ${message}`);
    if (mode !== 'worker') return;
    log('warn', `sdk worker uncaught error, probing liveness: ${message}`);
    probeLiveness(message);
  }

  function probeLiveness(reason: string): void {
    // One probe at a time: a second error meanwhile neither restarts the timer nor replaces the
    // reason.
    if (probe) return;
    const nonce = nextNonce++;
    try {
      worker?.postMessage({ t: 'ping', nonce });
    } catch (error) {
      die(`${reason} (ping failed: ${errorText(error)})`);
      return;
    }
    const timer = setTimeout(() => die(`${reason} (no pong within ${livenessTimeoutMs}ms)`), livenessTimeoutMs);
    probe = { nonce, timer };
  }

  function stopProbe(): void {
    clearTimeout(probe?.timer);
    probe = null;
  }

  async function fallBack(reason: string): Promise<void> {
    if (mode !== 'pending' || isFallingBack) return;
    // Set before the `await`, so a second cause, such as an error event after the timeout, cannot
    // load the core twice.
    isFallingBack = true;
    clearTimeout(helloTimer);
    worker?.terminate();
    worker = null;
    log('warn', `sdk worker unavailable, falling back to main thread: ${reason}`);
    try {
      const facade = await options.loadMainThreadSdk();
      // The page may have been left while the core was loading; entering `main` now would revive a
      // dead client.
      if (isDead()) return;
      host = createSdkHost(facade, dispatch);
      enter('main');
    } catch (error) {
      die(`main thread sdk load failed: ${errorText(error)}`);
    }
  }

  // A function, because after the check at the top of `fallBack` the compiler takes `mode` to be
  // `pending` still and would reject a direct comparison.
  const isDead = () => mode === 'dead';

  function die(reason: string): void {
    if (isDead()) return;
    mode = 'dead';
    // Has to be set before the rejections, since `crashError` puts it into their text.
    deathReason = reason;
    clearTimeout(helloTimer);
    stopProbe();
    queue = [];
    if (!isPageLeft) log('error', `sdk worker crashed: ${reason}`);
    const calls = [...pending.values()];
    pending.clear();
    for (const { reject } of calls) reject(crashError());
    settleReadiness({ ok: false, reason: `sdk worker crashed: ${reason}` });
    if (!isPageLeft) options.onDeath?.();
  }

  const subscription: Record<string, unknown> = {
    on: async (event: string, handler: EventHandler) => {
      handlers.set(event, [...(handlers.get(event) ?? []), handler]);
    },
    off: async (event: string, handler: EventHandler) => {
      const list = handlers.get(event) ?? [];
      const position = list.indexOf(handler);
      // Takes out one occurrence: a handler registered twice stays registered once. For an unknown
      // handler the position is -1, which equals no index, so nothing is removed.
      handlers.set(
        event,
        list.filter((_, index) => index !== position),
      );
    },
    emit: undefined,
    // Without it `await instance` would call the core for an operation named "then".
    // biome-ignore lint/suspicious/noThenProperty: says that the instance is no promise
    then: undefined,
  };

  const instance = new Proxy(subscription, {
    get: (target, name) => {
      // `emit` and `then` are in the target with the value `undefined`, so they read as absent; a
      // string name not found there becomes a call to the core.
      if (typeof name === 'symbol' || name in target) return Reflect.get(target, name);
      return (...args: unknown[]) => call(name, args);
    },
  });

  function start(): void {
    let spawned: WorkerLike | null;
    try {
      spawned = options.spawn();
    } catch (error) {
      fallBack(`spawn threw: ${errorText(error)}`);
      return;
    }
    if (!spawned) {
      fallBack('worker not supported');
      return;
    }
    worker = spawned;
    spawned.addEventListener('message', onWorkerMessage);
    spawned.addEventListener('error', onWorkerError);
    spawned.addEventListener('messageerror', () =>
      log('error', 'sdk worker messageerror (payload not deserializable)'),
    );
    // An early worker may have had its `init` already; the worker keeps the first one, so sending
    // it again does no harm.
    spawned.postMessage({ t: 'init', config: options.config });
  }
  start();

  return {
    instance,
    readyPromise,
    getMode: () => mode,
    /** The page is about to reload: the core closes its database, and nobody hears any more how that looks from outside. */
    async close(): Promise<void> {
      handlers.clear();
      // The calls dropped here never settle. `logout` has to be made after this line, or it would
      // be dropped with them.
      pending.clear();
      const closing = call('logout', []);
      // Set only after `logout` has been taken, because `call` accepts nothing from then on.
      isClosing = true;
      await closing.catch(() => {});
    },
    /** The page is being left: ends everything without a word. */
    release(reason: string): void {
      const released = worker;
      worker = null;
      // Set before `die`, which then neither logs nor calls `onDeath`, and whose errors carry
      // `pageExit`. After an earlier death it stays false, so later calls still report the crash.
      if (!isDead()) isPageLeft = true;
      die(reason);
      released?.terminate();
    },
  };
}

/**
 * Looks for the core's `errCode` and `errMsg` first, then for `code` and `message`; without any
 * message the error itself is printed.
 */
function logCallFailure(method: string, error: unknown): void {
  const record = fieldsOf(error);
  if (record.pageExit === true) return;
  console.error(`Error invoking ${method}:`, {
    errCode: record.errCode ?? record.code,
    errMsg: record.errMsg ?? record.message ?? error,
    errDlt: record.errDlt,
    operationID: record.operationID,
  });
}
