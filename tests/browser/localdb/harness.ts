/** Speaks to the real database worker as the IM core does; the tests drive it from outside. */
interface Reply {
  result?: unknown;
  error?: { code: number; message: string; data: unknown };
}

export interface Connection {
  /** Sends a request and gives its reply. */
  request(method: string, ...params: unknown[]): Promise<Reply>;
  /** Sends a request without an ID, which is never answered. */
  notify(method: string, ...params: unknown[]): void;
  /** What the worker posted that answers no request. */
  events: { event: string; args: unknown[] }[];
  end(): void;
}

function connect(): Connection {
  const worker = new Worker(new URL('../../../src/localdb/worker.ts', import.meta.url), { type: 'module' });
  const waiting = new Map<string, (reply: Reply) => void>();
  const events: Connection['events'] = [];
  worker.addEventListener('message', ({ data }) => {
    const [reply] = data.args;
    const settle = waiting.get(reply?.id);
    if (settle && data.event.startsWith('ack:')) settle(reply);
    else events.push(data);
  });
  const send = (method: string, params: unknown[], id?: string) =>
    worker.postMessage({ event: `syn:${method}`, args: [{ jsonrpc: '2.0', method, params, id }] });
  return {
    events,
    request(method, ...params) {
      const id = crypto.randomUUID();
      const reply = new Promise<Reply>((resolve) => waiting.set(id, resolve));
      send(method, params, id);
      return reply;
    },
    notify: (method, ...params) => send(method, params),
    end: () => worker.terminate(),
  };
}

declare global {
  interface Window {
    worker: Connection;
    connect: typeof connect;
  }
}

window.connect = connect;
window.worker = connect();
