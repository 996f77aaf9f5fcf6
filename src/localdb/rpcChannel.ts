import { fieldsOf, isRecord } from '@/base/records';

const CONNECT = '__rpc_connect_event';
const NOT_FOUND = { code: -32601, message: 'Method not found' };
const FAILED = { code: -32500, message: 'Application error' };

interface RpcRequest {
  jsonrpc: '2.0';
  method: string;
  params?: unknown[];
  id?: string;
}

const isRequest = (value: unknown): value is RpcRequest => isRecord(value) && typeof value.method === 'string';

type Method = (...args: never[]) => unknown;

type MethodTable = Record<string, Method>;

function errorOf(failure: unknown) {
  const { code, message } = fieldsOf(failure);
  return { code: code || FAILED.code, message: message || FAILED.message, data: null };
}

/** Serves the methods as JSON-RPC 2.0 over messages; gives the function that takes what arrives. */
export function serveRpc(methods: MethodTable, post: (message: unknown) => void): (message: unknown) => Promise<void> {
  const emit = (event: string, ...args: unknown[]) => post({ event, args });

  async function answer(name: string, request: RpcRequest, method: Method): Promise<void> {
    let reply: Record<string, unknown>;
    try {
      // What the arguments are is between the caller and the method.
      const result = await method(...((request.params ?? []) as never[]));
      reply = { jsonrpc: '2.0', id: request.id, ...(result !== undefined && { result }) };
    } catch (failure) {
      console.error(`local database: ${name}:`, failure);
      reply = { jsonrpc: '2.0', id: request.id, error: errorOf(failure) };
    }
    if (request.id) emit(`ack:${name}`, reply);
  }

  emit(`syn:${CONNECT}`);

  return async (message) => {
    if (!isRecord(message) || typeof message.event !== 'string') return;
    const { event } = message;
    const [request] = Array.isArray(message.args) ? message.args : [];
    if (event === `syn:${CONNECT}`) emit(`ack:${CONNECT}`);
    if (event.endsWith(`:${CONNECT}`)) return;
    if (!isRequest(request)) {
      console.warn('local database: no such event', event);
      return;
    }
    const name = event.startsWith('syn:') ? event.slice(4) : '';
    const method = Object.hasOwn(methods, name) ? methods[name] : undefined;
    if (method) await answer(name, request, method);
    else if (request.id) {
      const error = { ...NOT_FOUND, data: request };
      emit(`ack:${request.method}`, { jsonrpc: '2.0', id: request.id, error });
    }
  };
}
