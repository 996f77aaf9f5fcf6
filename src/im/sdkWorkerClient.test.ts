/*
 * Drives the client with a fake worker that runs no core: `say` raises a worker's messages, `fail`
 * raises uncaught errors, and `posted` keeps what the client sent. `start` builds the client with
 * that worker and with a facade for the page's own thread; a test can replace these options.
 * Timers are fake, so the 30 seconds for `hello` and the 10 seconds for `pong` pass only when a
 * test advances them. The first group covers a worker's life, the second the fallback.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { SdkFacade } from './sdkFacade';
import { createSdkWorkerClient, type WorkerLike } from './sdkWorkerClient';
import type { PageToWorker, WorkerToPage } from './workerProtocol';

const config = { coreWasmPath: 'core', sqlWasmPath: 'sql', wasmExecUrl: 'exec', debug: false };

function createFakeWorker() {
  const listeners = new Map<string, ((event: never) => void)[]>();
  const posted: PageToWorker[] = [];
  const raise = (type: string, event: object) => {
    for (const listener of listeners.get(type) ?? []) listener(event as never);
  };
  const worker: WorkerLike = {
    postMessage: vi.fn((message: PageToWorker) => {
      // The copy is dropped; the call is there to throw on a function, as a real channel does,
      // before the message counts as posted.
      structuredClone(message);
      posted.push(message);
    }),
    terminate: vi.fn(),
    addEventListener: (type: string, listener: (event: never) => void) => {
      // Stores a new list, so a listener added while `raise` is looping hears only the next event.
      listeners.set(type, [...(listeners.get(type) ?? []), listener]);
    },
  };
  return {
    worker,
    posted,
    say: (data: WorkerToPage) => raise('message', { data }),
    fail: (message: string) => raise('error', { message }),
  };
}

/** A core on the page's thread that answers with the name and arguments of the call. */
function createFacade(): SdkFacade {
  const operations = { echo: async (...args: unknown[]) => ({ data: args }) };
  return { ...operations, on: vi.fn(), off: vi.fn(), emit: vi.fn(), started: Promise.resolve(true) } as SdkFacade;
}

type Operations = Record<string, (...args: unknown[]) => Promise<unknown>>;

function start(options: Partial<Parameters<typeof createSdkWorkerClient>[0]> = {}) {
  const fake = createFakeWorker();
  const onDeath = vi.fn();
  const log = vi.fn();
  const client = createSdkWorkerClient({
    config,
    spawn: () => fake.worker,
    loadMainThreadSdk: async () => createFacade(),
    log,
    onDeath,
    ...options,
  });
  return { ...fake, client, sdk: client.instance as Operations, onDeath, log };
}

beforeEach(() => {
  // Has to come before `start`, because the client sets its hello timer as soon as it is created.
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('with a worker', () => {
  test('keeps calls until the worker is there and matches the answers by their IDs', async () => {
    const { sdk, client, posted, say } = start();
    const first = sdk.getSelfUserInfo?.('op-1');
    const second = sdk.logout?.();
    expect(posted).toEqual([{ t: 'init', config }]);

    say({ t: 'hello', nestedWorker: true });
    expect(posted.slice(1)).toEqual([
      { t: 'call', id: 1, method: 'getSelfUserInfo', args: ['op-1'] },
      { t: 'call', id: 2, method: 'logout', args: [] },
    ]);
    // Answered in reverse order: ID 2 settles `second` while `first` still waits.
    say({ t: 'res', id: 2, ok: false, error: { errCode: 7 } });
    say({ t: 'res', id: 1, ok: true, value: 'me' });
    await expect(first).resolves.toBe('me');
    await expect(second).rejects.toEqual({ errCode: 7 });

    say({ t: 'ready', ok: true, timing: { dl: 1, ini: 2 } });
    await expect(client.readyPromise).resolves.toEqual({ ok: true, timing: { dl: 1, ini: 2 } });
  });

  test('hands events to every handler, also behind one that throws', () => {
    const { sdk, say } = start();
    const broken = vi.fn(() => {
      throw new Error('broken');
    });
    const heard = vi.fn();
    // `on` returns a promise but registers synchronously, so the handler is in place without an
    // `await`.
    sdk.on?.('OnConnecting', broken);
    sdk.on?.('OnConnecting', heard);
    say({ t: 'event', event: 'OnConnecting', data: 1 });
    sdk.off?.('OnConnecting', heard);
    say({ t: 'event', event: 'OnConnecting', data: 2 });
    expect(broken).toHaveBeenCalledTimes(2);
    expect(heard.mock.calls).toEqual([[1]]);
  });

  test('an argument that cannot be copied fails its own call only', async () => {
    const { sdk, client, say } = start();
    say({ t: 'hello', nestedWorker: true });
    await expect(sdk.createTextMessage?.(() => {})).rejects.toMatchObject({ errCode: -32602 });
    expect(client.getMode()).toBe('worker');
  });

  test('an uncaught error kills the core only when it no longer answers', async () => {
    const { sdk, client, posted, say, fail, onDeath } = start();
    say({ t: 'hello', nestedWorker: true });
    fail('first');
    say({ t: 'pong', nonce: 1 });
    // Twice the length of a probe: had the pong not stopped the timer, the core would be dead by
    // now.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(client.getMode()).toBe('worker');

    fail('second');
    expect(posted.at(-1)).toEqual({ t: 'ping', nonce: 2 });
    // Answers the first ping again; the running probe waits for nonce 2, so this does not rescue
    // the core.
    say({ t: 'pong', nonce: 1 });
    // The expectation is attached before the timers move, so the rejection finds a handler when it
    // comes.
    const hanging = expect(sdk.logout?.()).rejects.toMatchObject({
      errCode: -32500,
      errMsg: 'sdk worker crashed: second (no pong within 10000ms)',
    });
    await vi.advanceTimersByTimeAsync(10_000);
    await hanging;
    await expect(sdk.logout?.()).rejects.toMatchObject({ errCode: -32500 });
    expect(onDeath).toHaveBeenCalledTimes(1);
  });

  test('leaving the page ends the calls silently', async () => {
    const { sdk, client, say, worker, onDeath } = start();
    say({ t: 'hello', nestedWorker: true });
    const call = expect(sdk.logout?.()).rejects.toMatchObject({ pageExit: true });
    client.release('pagehide');
    await call;
    expect(worker.terminate).toHaveBeenCalled();
    expect(onDeath).not.toHaveBeenCalled();
  });
});

describe('without a usable worker the core runs on the page', () => {
  // A row holds a title, options for `start` and the event that makes the worker unusable. The
  // first row needs no event, since nothing is spawned at all.
  const causes: [
    string,
    Partial<Parameters<typeof createSdkWorkerClient>[0]>,
    (worker: ReturnType<typeof start>) => void,
  ][] = [
    ['no worker', { spawn: () => null }, () => {}],
    ['it says nothing for 30 seconds', {}, () => vi.advanceTimersByTime(30_000)],
    ['it cannot nest workers', {}, ({ say }) => say({ t: 'hello', nestedWorker: false })],
    ['it fails to load the core', {}, ({ say }) => say({ t: 'fatal', message: 'gone' })],
    ['its script fails', {}, ({ fail }) => fail('syntax')],
  ];
  test.each(causes)('%s', async (_, options, cause) => {
    const started = start(options);
    // Both calls are queued, even in the row without a worker: the facade loads asynchronously, so
    // the mode is still `pending` here.
    const calls = Promise.all([started.sdk.echo?.(1), started.sdk.echo?.(2)]);
    cause(started);
    // Moves the clock by nothing but lets the promises of the fallback run.
    await vi.advanceTimersByTimeAsync(0);
    await expect(calls).resolves.toEqual([{ data: [1] }, { data: [2] }]);
    expect(started.client.getMode()).toBe('main');
    await expect(started.sdk.unknown?.()).rejects.toEqual({
      errCode: -32601,
      errMsg: 'sdk method not found: unknown',
    });
  });

  test('and when that fails too, every call fails', async () => {
    const { sdk, client } = start({ spawn: () => null, loadMainThreadSdk: () => Promise.reject(new Error('offline')) });
    await expect(sdk.echo?.()).rejects.toMatchObject({ errCode: -32500 });
    // A failed start resolves the readiness with `ok: false`; the promise does not reject.
    await expect(client.readyPromise).resolves.toMatchObject({ ok: false });
  });
});
