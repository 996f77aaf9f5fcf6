import type { SdkWorkerConfig } from './sdkConfig';

/** How long the core's module took to download and to start, in whole milliseconds. */
export interface CoreTiming {
  dl: number;
  ini: number;
}

type SdkReadyMessage = { t: 'ready'; ok: true; timing?: CoreTiming } | { t: 'ready'; ok: false; reason: string };

export type PageToWorker =
  | { t: 'init'; config: SdkWorkerConfig }
  | { t: 'call'; id: number; method: string; args: unknown[] }
  | { t: 'ping'; nonce: number };

/** What the host of a core says to the client, from the worker or on the page's own thread. */
export type HostMessage =
  | SdkReadyMessage
  | { t: 'fatal'; message: string }
  | { t: 'event'; event: string; data: unknown }
  | { t: 'res'; id: number; ok: true; value: unknown }
  | { t: 'res'; id: number; ok: false; error: unknown };

export type ReloadApi = 'location.reload' | 'location.assign' | 'location.replace';

export type WorkerToPage =
  | HostMessage
  | { t: 'hello'; nestedWorker: boolean }
  | { t: 'pong'; nonce: number }
  | { t: 'boot-mark'; l: string; at: number }
  | { t: 'reload-request'; api: ReloadApi };

export const SDK_WORKER_ERROR_CODES = {
  METHOD_NOT_FOUND: -32601,
  CLONE_FAILED: -32602,
  RUNTIME_LOAD_FAILED: -32501,
  WORKER_CRASHED: -32500,
} as const;

export function errorText(error: unknown): string {
  if (error instanceof Error) return error.message;
  const errMsg = (error as { errMsg?: unknown } | null | undefined)?.errMsg;
  return typeof errMsg === 'string' ? errMsg : String(error);
}

interface WorkerError {
  __sdkWorkerError: true;
  name: string;
  message: string;
  stack?: string;
}

/** Error objects lose their class on the way between threads; the core's own error records pass as they are. */
export const serializeWorkerError = (error: unknown): unknown =>
  error instanceof Error
    ? ({
        __sdkWorkerError: true,
        name: error.name,
        message: error.message,
        stack: error.stack,
      } satisfies WorkerError)
    : error;

export function deserializeWorkerError(error: unknown): unknown {
  const record = error as Partial<WorkerError> | null | undefined;
  if (record?.__sdkWorkerError !== true) return error;
  return Object.assign(new Error(record.message), { name: record.name, stack: record.stack });
}

function jsonCopy(value: unknown): unknown {
  try {
    return JSON.parse(JSON.stringify(value)) ?? null;
  } catch {
    return null;
  }
}

/** Posts the message; a result or event that cannot be copied between threads goes as its JSON copy. */
export function postSafely(post: (message: HostMessage) => void, message: HostMessage): void {
  try {
    post(message);
  } catch (error) {
    if (message.t === 'event') {
      post({ ...message, data: jsonCopy(message.data) });
    } else if (message.t === 'res' && message.ok) {
      post({ ...message, value: jsonCopy(message.value) });
    } else if (message.t === 'res') {
      const errMsg = `sdk worker: result not cloneable (${errorText(error)})`;
      const { CLONE_FAILED } = SDK_WORKER_ERROR_CODES;
      post({ ...message, error: { errCode: CLONE_FAILED, errMsg, data: jsonCopy(message.error) } });
    } else {
      throw error;
    }
  }
}
