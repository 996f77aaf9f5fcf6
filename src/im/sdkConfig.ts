const verbose = import.meta.env.VITE_SDK_VERBOSE === '1';

export const SDK_LOG_SETTINGS = verbose
  ? { debug: true, logLevel: 5, isLogStandardOutput: true }
  : { debug: false, logLevel: 3, isLogStandardOutput: false };

/** Where the core keeps the picked files of unsent messages; a sign-out deletes it. */
export const UNSENT_FILES_DATABASE = 'vrelmoot-unsent-files';

/** What the core needs to start; its modules carry their content version. */
export interface SdkConfig {
  coreWasmPath: string;
  sqlWasmPath: string;
  debug: boolean;
}

export interface SdkWorkerConfig extends SdkConfig {
  wasmExecUrl: string;
}

const assets = import.meta.env.VREL_SDK_ASSETS ?? {
  coreWasmPath: './im-core.wasm',
  sqlWasmPath: './sql-wasm.wasm',
  wasmExecUrl: './wasm_exec.js',
};

const fromPage = (path: string) => (typeof document === 'undefined' ? path : new URL(path, document.baseURI).href);

/** For the core on the page's own thread; its database has a worker all the same. */
export const SDK_PAGE_CONFIG: SdkConfig = {
  coreWasmPath: assets.coreWasmPath,
  sqlWasmPath: fromPage(assets.sqlWasmPath),
  debug: SDK_LOG_SETTINGS.debug,
};

/** A worker resolves paths against its own script, so it gets whole addresses: the same ones that the boot page posts to its early worker. */
export const SDK_WORKER_CONFIG: SdkWorkerConfig = {
  coreWasmPath: fromPage(assets.coreWasmPath),
  sqlWasmPath: fromPage(assets.sqlWasmPath),
  wasmExecUrl: fromPage(assets.wasmExecUrl),
  debug: SDK_LOG_SETTINGS.debug,
};
