export interface SdkWorkerConfig {
  coreWasmPath: string;
  sqlWasmPath: string;
  wasmExecUrl: string;
  debug: boolean;
}

const verbose = import.meta.env.VITE_SDK_VERBOSE === '1';

export const SDK_LOG_SETTINGS = verbose
  ? { debug: true, logLevel: 5, isLogStandardOutput: true }
  : { debug: false, logLevel: 3, isLogStandardOutput: false };

const versioned = (file: string, version: string | undefined) => `./${file}?v=${version || '000000000000'}`;

/** The core's modules relative to the page; the build gives each its content version. */
export const SDK_MODULE_PATHS = {
  coreWasmPath: versioned('im-core.wasm', import.meta.env.VITE_CORE_WASM_VERSION),
  sqlWasmPath: versioned('sql-wasm.wasm', import.meta.env.VITE_SQL_WASM_VERSION),
};

const fromPage = (path: string) => (typeof document === 'undefined' ? path : new URL(path, document.baseURI).href);

/** A worker resolves paths against its own script, so it gets whole addresses. The boot page starts its early worker with the very same values. */
export const SDK_WORKER_CONFIG: Readonly<SdkWorkerConfig> = {
  coreWasmPath: fromPage(SDK_MODULE_PATHS.coreWasmPath),
  sqlWasmPath: fromPage(SDK_MODULE_PATHS.sqlWasmPath),
  wasmExecUrl: fromPage('./wasm_exec.js'),
  debug: SDK_LOG_SETTINGS.debug,
};
