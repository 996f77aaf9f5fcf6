import { chooseSdkRuntime, type SdkRuntime, supportsModuleWorker } from './runtimeChoice';
import { SDK_LOG_SETTINGS, SDK_MODULE_PATHS } from './sdkConfig';
import type { SdkEventSource } from './sdkEvents';
import { loadSdkFacade } from './sdkFacade';
import type { SdkOperations } from './sdkOperations';

export type ImSdk = SdkOperations & SdkEventSource;

export const isNativeImRuntime = false;
export const sdkRuntime: SdkRuntime = chooseSdkRuntime({
  isElectron: false,
  isNative: isNativeImRuntime,
  workerFlag: '0',
  supportsModuleWorker: supportsModuleWorker(),
});

const loadFacade = () => loadSdkFacade({ ...SDK_MODULE_PATHS, debug: SDK_LOG_SETTINGS.debug });

export const IMSDK = new Proxy({} as ImSdk, {
  get:
    (_, name) =>
    async (...args: unknown[]) => {
      const facade = (await loadFacade()) as unknown as Record<string | symbol, (...args: unknown[]) => unknown>;
      return facade[name]?.(...args);
    },
});

export type SdkReadiness = 'ready' | 'failed' | 'no-signal' | 'timeout';
export const awaitSdkRuntimeReady = async (_timeoutMs: number): Promise<SdkReadiness> => 'ready';
export const purgeStaleWasmCache = async (): Promise<void> => {};
/** Tells when the IM core of this page has died for good (not when the page is left); gives the remover. */
export const onSdkDeath = (_listener: (reason: string) => void) => () => {};
