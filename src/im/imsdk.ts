import { VqBoot } from '@/base/plugins';
import { replacePage } from '@/base/replacePage';
import { desktopImBridge, hasNativeImPlugin } from '@/base/runtime';
import { raceWithDefault } from '@/base/timers';
import { importWithRecovery } from '@/diagnostics/staleChunk';
import { bootMark } from '@/mobile/perf/bootMark';
import { reportNoWasmExpected, reportWasmSettled } from '@/mobile/perf/startupReport';
import { createDesktopSdk, createPageThreadSdk } from './desktopAdapter';
import { adoptEarlySdkWorker, discardEarlySdkWorker } from './earlyWorker';
import { guardCreateMessage } from './guardCreateMessage';
import { attachNativeImEvents } from './nativeEvents';
import { nativeInvoke } from './nativeInvoke';
import { fetchRemoteSdkRuntime } from './remoteRuntime';
import { chooseSdkRuntime, prefersNativeSdk, type SdkRuntime, supportsModuleWorker } from './runtimeChoice';
import { SDK_PAGE_CONFIG, SDK_WORKER_CONFIG } from './sdkConfig';
import type { SdkEventSource } from './sdkEvents';
import { loadSdkFacade } from './sdkFacade';
import type { SdkOperations } from './sdkOperations';
import { type CoreReadiness, createSdkWorkerClient, type WorkerLike } from './sdkWorkerClient';

type ImSdk = SdkOperations & SdkEventSource;
type SdkReadiness = 'ready' | 'failed' | 'no-signal' | 'timeout';

const CORE_CACHE = 'im-wasm-cache';
const READY_REPORT_LIMIT_MS = 600_000;
const CLOSE_WITHIN_MS = 700;
/** Unit tests import this module without a page; there no core is started. */
const hasPage = typeof document !== 'undefined';

export const isNativeImRuntime = hasNativeImPlugin() && prefersNativeSdk(VqBoot.runtime());

/** Where the IM core runs, for the life of this page. */
export const sdkRuntime: SdkRuntime = chooseSdkRuntime({
  isElectron: desktopImBridge() !== undefined,
  isNative: isNativeImRuntime,
  workerFlag: import.meta.env.VITE_SDK_WORKER,
  supportsModuleWorker: hasPage && supportsModuleWorker(),
});

const deathListeners = new Set<() => void>();
let isCoreDead = false;

/** Tells when the IM core of this page has died for good (not when the page is left); gives the remover. */
export function onSdkDeath(listener: () => void): () => void {
  deathListeners.add(listener);
  if (isCoreDead) listener();
  return () => deathListeners.delete(listener);
}

const loadPageFacade = () => loadSdkFacade(SDK_PAGE_CONFIG, importWithRecovery);

let coreReadiness: Promise<CoreReadiness> | undefined;
let closeCore = async () => {};

/** The one IM core of the page, whatever hosts it. */
export const IMSDK = guardCreateMessage(createInstance() as ImSdk);

if (hasPage) {
  reportCoreStart();
  fetchRemoteSdkRuntime();
}

function createInstance(): object {
  if (sdkRuntime !== 'worker') discardEarlySdkWorker();
  switch (sdkRuntime) {
    case 'worker':
      return startWorkerSdk();
    case 'native': {
      const { instance, subscribeCallback } = createDesktopSdk(nativeInvoke);
      bootMark('sdk:native-selected');
      attachNativeImEvents(subscribeCallback);
      return instance;
    }
    case 'electron':
      return createDesktopSdk(async (method, ...args) => desktopImBridge()?.imMethodsInvoke(method, ...args)).instance;
    case 'main':
      return createPageThreadSdk(loadPageFacade);
  }
}

function startWorkerSdk(): object {
  const client = createSdkWorkerClient({
    config: SDK_WORKER_CONFIG,
    spawn: spawnSdkWorker,
    loadMainThreadSdk: loadPageFacade,
    log: (level, text, detail) => console[level](`[sdk-worker] ${text}`, ...(detail === undefined ? [] : [detail])),
    onDeath: () => {
      isCoreDead = true;
      for (const listener of [...deathListeners]) listener();
    },
  });
  coreReadiness = client.readyPromise;
  closeCore = client.close;

  window.addEventListener('pagehide', ({ persisted }) => client.release(`pagehide persisted=${persisted}`));
  // A page that comes back from the back-forward cache has no core any more, wherever it ran.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) replacePage(() => location.reload());
  });
  return client.instance;
}

function spawnSdkWorker(): WorkerLike {
  bootMark('sdk:worker-spawn');
  const worker: WorkerLike =
    adoptEarlySdkWorker(SDK_WORKER_CONFIG) ??
    new Worker(new URL('./sdkWorker.ts', import.meta.url), { type: 'module', name: 'im-sdk' });
  worker.addEventListener('message', ({ data }) => {
    if (data.t === 'boot-mark' && data.l) bootMark(data.l, data.at);
    if (data.t === 'hello') bootMark('sdk:worker-hello');
    if (data.t === 'ready') bootMark(data.ok ? 'sdk:runtime-ready' : 'sdk:runtime-failed');
  });
  return worker;
}

/** The app's own reload. A database that is in use while its page ends may lock in WebKit, so the core closes it first. */
export async function reloadPage(): Promise<void> {
  await raceWithDefault(closeCore(), CLOSE_WITHIN_MS, undefined);
  replacePage(() => location.reload());
}

async function reportCoreStart(): Promise<void> {
  if (sdkRuntime === 'native') {
    reportNoWasmExpected();
  } else if (coreReadiness) {
    const readiness = await coreReadiness;
    reportWasmSettled(readiness.ok, readiness.ok ? readiness.timing : undefined);
  } else {
    const readiness = await awaitSdkRuntimeReady(READY_REPORT_LIMIT_MS).catch(() => 'failed');
    reportWasmSettled(readiness === 'ready');
  }
}

/** Waits for the IM core to have started, for at most the given time. */
export function awaitSdkRuntimeReady(timeoutMs: number): Promise<SdkReadiness> {
  if (sdkRuntime === 'native' || sdkRuntime === 'electron') return Promise.resolve('ready');
  const outcome = coreReadiness
    ? coreReadiness.then(({ ok }): SdkReadiness => (ok ? 'ready' : 'failed'))
    : pageCoreReadiness();
  return raceWithDefault(outcome, timeoutMs, 'timeout');
}

async function pageCoreReadiness(): Promise<SdkReadiness> {
  const { started } = await loadPageFacade();
  if (!started) return 'no-signal';
  return started.then(
    (result) => (result === null ? 'failed' : 'ready'),
    () => 'failed',
  );
}

/** Removes downloaded core modules of older builds. Never fails. */
export async function purgeStaleWasmCache(): Promise<void> {
  try {
    if (typeof caches === 'undefined') return;
    const cache = await caches.open(CORE_CACHE);
    const current = [SDK_WORKER_CONFIG.coreWasmPath, SDK_WORKER_CONFIG.sqlWasmPath];
    for (const request of await cache.keys()) {
      if (request.url.includes('.wasm') && !current.includes(request.url)) await cache.delete(request);
    }
  } catch {
    // An old module only takes space.
  }
}
