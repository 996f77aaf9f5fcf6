export type SdkRuntime = 'electron' | 'native' | 'worker' | 'main';

interface RuntimeFacts {
  isElectron: boolean;
  isNative: boolean;
  /** build setting; '0' keeps the core out of a worker */
  workerFlag: string | undefined;
  supportsModuleWorker: boolean;
}

export function chooseSdkRuntime(facts: RuntimeFacts): SdkRuntime {
  if (facts.isElectron) return 'electron';
  if (facts.isNative) return 'native';
  if (facts.workerFlag === '0') return 'main';
  return facts.supportsModuleWorker ? 'worker' : 'main';
}

const PROBE_URL_LIFE_MS = 10_000;

/** A web view that knows module workers reads the `type` option when it starts one. */
export function supportsModuleWorker(): boolean {
  if (typeof Worker === 'undefined' || typeof Blob === 'undefined') return false;
  let wasTypeRead = false;
  const options = {
    get type(): WorkerType {
      wasTypeRead = true;
      return 'module';
    },
  };
  const url = URL.createObjectURL(new Blob([''], { type: 'text/javascript' }));
  try {
    new Worker(url, options).terminate();
  } catch {
    URL.revokeObjectURL(url);
    return false;
  }
  setTimeout(() => URL.revokeObjectURL(url), PROBE_URL_LIFE_MS);
  return wasTypeRead;
}

/** The runtime that the server wants of the Android shell's next start; '' leaves the choice to the shell. */
export function readAndroidSdkRuntime(config: unknown): 'native' | 'wasm' | '' {
  const value = (config as { androidSdkRuntime?: unknown } | null | undefined)?.androidSdkRuntime;
  const runtime = typeof value === 'string' ? value.trim().toLowerCase() : '';
  return runtime === 'native' || runtime === 'wasm' ? runtime : '';
}

export const prefersNativeSdk = (configuredRuntime: unknown) => configuredRuntime !== 'wasm';
