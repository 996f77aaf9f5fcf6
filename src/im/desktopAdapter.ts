import { createEmitter } from '@/base/emitter';
import { desktopImBridge } from '@/base/runtime';
import type { SdkEvent } from './sdkEvents';
import { type SdkFacade, sdkMethodOf } from './sdkFacade';
import { SDK_WORKER_ERROR_CODES } from './workerProtocol';

type Invoke = (method: string, ...args: unknown[]) => Promise<unknown>;

interface DesktopSdk {
  /** every name but those of the event functions is an SDK operation */
  instance: object;
  subscribeCallback(event: string, payload: SdkEvent): void;
}

/** Carries calls to a core that lives in a shell. */
export function createDesktopSdk(invoke: Invoke): DesktopSdk {
  const events = createEmitter<Record<string, SdkEvent>>();
  const subscribeCallback = events.emit;
  desktopImBridge()?.subscribe?.('im-sdk-ipc-event', (event, payload) =>
    subscribeCallback(String(event), payload as SdkEvent),
  );

  const call = async (name: string, args: unknown[]) => {
    const answer = await invoke(name, ...args).catch((error: unknown) => {
      console.error(`Error invoking ${name}:`, error);
      throw error;
    });
    const { errCode } = answer as { errCode?: unknown };
    if (errCode === 0 || name === 'initSDK') return answer;
    console.error(`Error invoking ${name}:`, answer);
    throw answer;
  };
  return { instance: operationsOf({ on: events.on, off: events.off }, call), subscribeCallback };
}

/** Calls a core that runs on this page's own thread, once it has loaded. */
export function createPageThreadSdk(loadFacade: () => Promise<SdkFacade>): object {
  return operationsOf({}, async (name, args) => {
    const operation = sdkMethodOf(await loadFacade(), name);
    if (operation) return operation(...args);
    throw { errCode: SDK_WORKER_ERROR_CODES.METHOD_NOT_FOUND, errMsg: `sdk method not found: ${name}` };
  });
}

function operationsOf(own: object, call: (name: string, args: unknown[]) => Promise<unknown>): object {
  return new Proxy(own, {
    get: (target, name) => {
      // An instance that answered to "then" would count as a promise.
      if (typeof name === 'symbol' || name === 'then' || name in target) return Reflect.get(target, name);
      return (...args: unknown[]) => call(name, args);
    },
  });
}
