import type { SdkWorkerConfig } from './sdkConfig';
import type { WorkerLike } from './sdkWorkerClient';

/** Left by the boot page when it has started the core's worker before the app's code arrived. */
interface EarlySdkWorker {
  worker: Worker;
  /** events nobody has listened to yet */
  buffer: Event[];
  taken: Record<string, true>;
  config: SdkWorkerConfig;
}

const page = globalThis as { __vqEarlySdk?: EarlySdkWorker | null };

function takeEarlyWorker(): EarlySdkWorker | null {
  const early = page.__vqEarlySdk ?? null;
  page.__vqEarlySdk = null;
  return early;
}

export function discardEarlySdkWorker(): void {
  takeEarlyWorker()?.worker.terminate();
}

const isSameConfig = (a: SdkWorkerConfig, b: SdkWorkerConfig) =>
  a.coreWasmPath === b.coreWasmPath &&
  a.sqlWasmPath === b.sqlWasmPath &&
  a.wasmExecUrl === b.wasmExecUrl &&
  Boolean(a.debug) === Boolean(b.debug);

/** The boot page's worker, when it was started with this very config; its early events reach every listener. */
export function adoptEarlySdkWorker(config: SdkWorkerConfig): WorkerLike | null {
  const early = takeEarlyWorker();
  if (!early) return null;
  const { worker, buffer, taken } = early;
  if (!isSameConfig(early.config, config)) {
    worker.terminate();
    return null;
  }
  return {
    postMessage: (message) => worker.postMessage(message),
    terminate: () => worker.terminate(),
    addEventListener: (type: string, listener: (event: never) => void) => {
      const deliver = listener as EventListener;
      taken[type] = true;
      worker.addEventListener(type, deliver);
      const missed = buffer.filter((event) => event.type === type);
      if (missed.length > 0) queueMicrotask(() => missed.forEach(deliver));
    },
  };
}
