import type { SdkWorkerConfig } from './sdkConfig';

/** What `getSDK` of the IM core gives, whatever core it is. */
export interface SdkFacade {
  on(event: string, handler: (payload: never) => void): void;
  off(event: string, handler: (payload: never) => void): void;
  emit(event: string, payload: unknown): void;
  /** settles when the core has started; null = it failed */
  started?: Promise<unknown>;
  /** settles when the core has stopped */
  exited?: Promise<unknown>;
}

interface FacadeModule {
  getSDK(config: Pick<SdkWorkerConfig, 'coreWasmPath' | 'sqlWasmPath' | 'debug'>): SdkFacade;
}

/** The one place that knows where the IM core comes from. */
export const importSdkFacade = (): Promise<FacadeModule> =>
  import('@platform/core/getSdk') as Promise<unknown> as Promise<FacadeModule>;

let loading: Promise<SdkFacade> | undefined;

/** The facade of this thread; loaded once, and again after a failed load. */
export function loadSdkFacade(
  config: Pick<SdkWorkerConfig, 'coreWasmPath' | 'sqlWasmPath' | 'debug'>,
  load: (loader: typeof importSdkFacade) => Promise<FacadeModule> = (loader) => loader(),
): Promise<SdkFacade> {
  loading ??= load(importSdkFacade).then(({ getSDK }) =>
    getSDK({ coreWasmPath: config.coreWasmPath, sqlWasmPath: config.sqlWasmPath, debug: config.debug }),
  );
  loading.catch(() => {
    loading = undefined;
  });
  return loading;
}
