import { randomUuid } from '@/base/ids';
import type { DbResult } from '@/localdb/dbResult';
import type { MethodName } from '@/localdb/methods';
import type { DatabaseChannel } from './environment';

const ANSWER_WITHIN_MS = 5_000_000;
const CONNECT_EVENT = 'syn:__rpc_connect_event';

interface Reply {
  id: string;
  result?: DbResult;
  error?: { code: number; message: string };
}

interface Waiting {
  resolve(answer: DbResult): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

interface RunningWorker {
  worker: Worker;
  waiting: Map<string, Waiting>;
}

/** Speaks JSON-RPC 2.0 with the database worker: one request event for each method, one reply event. */
export function createDatabaseWorker(sqlWasmPath: string): DatabaseChannel {
  let running: RunningWorker | null = null;
  /** what a worker that replaces a dead one has to open again */
  let opened: unknown[] | null = null;

  function end(reason: string) {
    const ended = running;
    running = null;
    ended?.worker.terminate();
    for (const { reject, timer } of ended?.waiting.values() ?? []) {
      clearTimeout(timer);
      reject(new Error(reason));
    }
  }

  function start(): RunningWorker {
    const worker = new Worker(new URL('../../src/localdb/worker.ts', import.meta.url), { type: 'module' });
    const started: RunningWorker = { worker, waiting: new Map() };
    running = started;
    let isConnected = false;
    worker.addEventListener('message', ({ data }: MessageEvent<{ event: string; args: unknown[] }>) => {
      if (data.event === CONNECT_EVENT) isConnected = true;
      if (!data.event.startsWith('ack:')) return;
      const reply = data.args[0] as Reply | undefined;
      const waiting = reply && started.waiting.get(reply.id);
      if (!waiting) return;
      started.waiting.delete(reply.id);
      clearTimeout(waiting.timer);
      if (reply.error) waiting.reject(new Error(reply.error.message));
      else waiting.resolve(reply.result ?? { data: '', errCode: 0, errMsg: '' });
    });
    worker.addEventListener('error', ({ message }) => {
      // Later errors leave the worker running and every request answered.
      if (!isConnected && running === started) end(`database worker did not start: ${message}`);
    });
    if (sqlWasmPath) post(started, 'setSqlWasmPath', [sqlWasmPath]).catch(() => {});
    if (opened) post(started, 'initDB', opened).catch(() => {});
    return started;
  }

  function post({ worker, waiting }: RunningWorker, method: MethodName, params: unknown[]): Promise<DbResult> {
    return new Promise((resolve, reject) => {
      const id = randomUuid();
      const timer = setTimeout(() => end('database maybe damaged'), ANSWER_WITHIN_MS);
      waiting.set(id, { resolve, reject, timer });
      worker.postMessage({ event: `syn:${method}`, args: [{ jsonrpc: '2.0', method, params, id }] });
    });
  }

  // Its script loads while the person still signs in.
  start();

  return {
    async call(method, params) {
      const answer = await post(running ?? start(), method, params);
      if (method === 'initDB' && answer.errCode === 0) opened = params;
      if (method === 'close') opened = null;
      return answer;
    },
    restart() {
      opened = null;
      end('database worker restarted');
    },
  };
}
