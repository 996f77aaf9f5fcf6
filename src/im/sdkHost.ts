/*
 * Puts a message protocol in front of a core's facade: calls come in through `handleCall`;
 * answers, events and changes of state go out through `post`. A call goes through `run`, whose
 * result or rejection becomes a `res` message with the same ID. The start and end of the core are
 * told as `ready` and `fatal`. A failed start is also kept in `startFailure`, which makes later
 * calls fail without reaching the core.
 */
import { type SdkFacade, sdkMethodOf } from './sdkFacade';
import {
  type CoreTiming,
  errorText,
  type HostMessage,
  postSafely,
  SDK_WORKER_ERROR_CODES,
  serializeWorkerError,
} from './workerProtocol';

export interface SdkHost {
  handleCall(id: number, method: string, args: unknown[]): void;
}

/** Answers the client's calls with the core's facade and passes the core's events on. */
export function createSdkHost(facade: SdkFacade, post: (message: HostMessage) => void): SdkHost {
  const send = (message: HostMessage) => postSafely(post, message);
  let startFailure = '';

  // Taken before `emit` is replaced, or the wrapper would call itself without end.
  const emitLocally = facade.emit.bind(facade);
  facade.emit = (event: string, data: unknown) => {
    send({ t: 'event', event, data });
    return emitLocally(event, data);
  };

  facade.started
    ?.then(
      (result) => (result === null ? 'wasm initialize returned null (download or compile failed)' : ''),
      (error: unknown) => `wasm initialize threw: ${errorText(error)}`,
    )
    .then((reason) => {
      // Stays empty until a start has failed, so calls that arrive earlier still go to the core.
      startFailure = reason;
      send(reason ? { t: 'ready', ok: false, reason } : { t: 'ready', ok: true, ...coreTiming() });
    });
  facade.exited?.then(
    () => send({ t: 'fatal', message: 'go runtime exited' }),
    (error: unknown) => send({ t: 'fatal', message: `go runtime exited: ${errorText(error)}` }),
  );

  async function run(method: string, args: unknown[]): Promise<unknown> {
    const { METHOD_NOT_FOUND, RUNTIME_LOAD_FAILED } = SDK_WORKER_ERROR_CODES;
    if (startFailure) {
      throw { errCode: RUNTIME_LOAD_FAILED, errMsg: `sdk runtime load failed: ${startFailure}`, data: null };
    }
    const operation = sdkMethodOf(facade, method);
    if (!operation) throw { errCode: METHOD_NOT_FOUND, errMsg: `sdk method not found: ${method}` };
    // Calls the core after the current step, never inside `handleCall`.
    await null;
    return operation(...args);
  }

  return {
    handleCall: (id, method, args) => {
      run(method, args).then(
        (value) => send({ t: 'res', id, ok: true, value }),
        (error: unknown) => send({ t: 'res', id, ok: false, error: serializeWorkerError(error) }),
      );
    },
  };
}

function coreTiming(): { timing?: CoreTiming } {
  const entries = globalThis.performance?.getEntriesByType?.('resource') ?? [];
  for (const entry of entries as PerformanceResourceTiming[]) {
    if (!/\/im-core\.wasm(\?|$)/.test(entry.name) || entry.responseEnd <= 0) continue;
    // A response that lasts from 100 to 350 ms, read at 900 ms, gives `dl` 250 and `ini` 550.
    const dl = Math.round(entry.responseEnd - entry.startTime);
    return { timing: { dl, ini: Math.round(performance.now() - entry.responseEnd) } };
  }
  return {};
}
