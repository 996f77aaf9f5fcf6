import type { SdkWorkerConfig } from './sdkConfig';
import { loadSdkFacade } from './sdkFacade';
import { createSdkHost, type SdkHost } from './sdkHost';
import { errorText, type PageToWorker, SDK_WORKER_ERROR_CODES, type WorkerToPage } from './workerProtocol';
import { installTokenMask, instrumentCoreStart, markCoreRun } from './workerSetup';

const post = (message: WorkerToPage) => self.postMessage(message);
const mark = (label: string) => post({ t: 'boot-mark', l: label, at: Date.now() });

let booting: Promise<SdkHost | null> | undefined;

installTokenMask(console);
// The core's facade expects the name of a page's global scope.
Object.assign(self, { window: self });
instrumentCoreStart(mark);
refuseReloads();

self.addEventListener('message', async ({ data }: MessageEvent<PageToWorker>) => {
  if (data.t === 'ping') post({ t: 'pong', nonce: data.nonce });
  // The boot page and the app both say "init": the first one counts.
  if (data.t === 'init') booting ??= boot(data.config);
  if (data.t !== 'call') return;
  const host = await booting;
  if (host) {
    host.handleCall(data.id, data.method, data.args);
  } else {
    const { WORKER_CRASHED } = SDK_WORKER_ERROR_CODES;
    const error = { errCode: WORKER_CRASHED, errMsg: 'sdk worker: sdk not loaded', data: null };
    post({ t: 'res', id: data.id, ok: false, error });
  }
});

async function boot(config: SdkWorkerConfig): Promise<SdkHost | null> {
  if (typeof Worker === 'undefined') {
    post({ t: 'hello', nestedWorker: false });
    return null;
  }
  try {
    mark('worker:init');
    await import(/* @vite-ignore */ config.wasmExecUrl);
    markCoreRun(mark);
    const host = createSdkHost(await loadSdkFacade(config), post);
    mark('worker:sdk-module-loaded');
    post({ t: 'hello', nestedWorker: true });
    return host;
  } catch (error) {
    post({ t: 'fatal', message: `sdk load failed: ${errorText(error)}` });
    return null;
  }
}

/** A worker has no page to reload; the core's wish is passed on instead of failing inside it. */
function refuseReloads(): void {
  for (const name of ['reload', 'assign', 'replace'] as const) {
    if (typeof Reflect.get(self.location, name) === 'function') continue;
    const value = () => post({ t: 'reload-request', api: `location.${name}` });
    Object.defineProperty(self.location, name, { configurable: true, value });
  }
}
