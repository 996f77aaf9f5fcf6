import type { SdkConfig } from './sdkConfig';

/** What `getSDK` of the IM core gives, whatever core it is; its operations are reached by their names. */
export interface SdkFacade {
  on(event: string, handler: (payload: never) => void): unknown;
  off(event: string, handler: (payload: never) => void): unknown;
  emit(event: string, payload: unknown): unknown;
  /** settles when the core has started; null = it failed */
  started?: Promise<unknown>;
  /** settles when the core has stopped */
  exited?: Promise<unknown>;
}

type SdkMethod = (...args: unknown[]) => unknown;

export function sdkMethodOf(facade: SdkFacade, name: string): SdkMethod | undefined {
  const member: unknown = Reflect.get(facade, name);
  return typeof member === 'function' ? (member.bind(facade) as SdkMethod) : undefined;
}

interface FacadeModule {
  getSDK(config: SdkConfig): SdkFacade;
}

/** The one place that knows where the IM core comes from. */
const importFacade = () => import('@platform/core/getSdk') as Promise<unknown> as Promise<FacadeModule>;

/** Gives the one facade of this thread. `load` may watch over the download. */
export async function loadSdkFacade(
  { coreWasmPath, sqlWasmPath, debug }: SdkConfig,
  load: (loader: typeof importFacade) => Promise<FacadeModule> = (loader) => loader(),
): Promise<SdkFacade> {
  const { getSDK } = await load(importFacade);
  return getSDK({ coreWasmPath, sqlWasmPath, debug });
}
