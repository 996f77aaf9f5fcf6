/** The IM core in its worker, as the app runs it, without the app. */
import { SDK_WORKER_CONFIG } from '@/im/sdkConfig';
import { loadSdkFacade } from '@/im/sdkFacade';
import { createSdkWorkerClient } from '@/im/sdkWorkerClient';
import type { ImMessage } from '@/im/types';

/**
 * Absolute addresses, because a relative one used inside a worker would resolve against the
 * worker's script and not against this page.
 */
const config = {
  ...SDK_WORKER_CONFIG,
  sqlWasmPath: new URL('/sql-wasm.wasm', location.href).href,
  wasmExecUrl: new URL('/wasm_exec.js', location.href).href,
};

const client = createSdkWorkerClient({
  config,
  spawn: () => new Worker(new URL('../../../src/im/sdkWorker.ts', import.meta.url), { type: 'module', name: 'im-sdk' }),
  // Gives the client a way to run the SDK without a worker; mode() lets a test check which way was
  // taken.
  loadMainThreadSdk: () => loadSdkFacade(config),
  log: (level, text, detail) => console[level](text, detail ?? ''),
});

type Operation = (...args: unknown[]) => Promise<{ data: unknown }>;
/**
 * The cast allows calling operations by name, at the price of type checks on names and arguments.
 */
const sdk = client.instance as unknown as Record<string, Operation>;

/** Names of the events so far, and when each text arrived. */
const events: string[] = [];
/**
 * Keyed by text, so a text that arrives twice keeps only its later time. Tests need distinct texts
 * to tell messages apart.
 */
const arrivals = new Map<string, number>();
let loggedInAt = 0;
let firstSyncMs = 0;

for (const event of ['OnSyncServerStart', 'OnSyncServerFinish', 'OnSyncServerFailed', 'OnRecvNewMessages']) {
  sdk.on?.(event, ({ data }: { data: unknown }) => {
    events.push(event);
    // Keeps the first non-zero duration: a login at 1000 and a finish at 1450 give 450, and a
    // finish at 9000 leaves it at 450.
    if (event === 'OnSyncServerFinish') firstSyncMs ||= Date.now() - loggedInAt;
    if (event !== 'OnRecvNewMessages') return;
    for (const { textElem } of data as ImMessage[]) if (textElem) arrivals.set(textElem.content, Date.now());
  });
}

export interface CorePage {
  call(operation: string, ...args: unknown[]): Promise<unknown>;
  say(recvID: string, text: string): Promise<number>;
  texts(conversationID: string): Promise<string[]>;
  events: string[];
  arrivals: Map<string, number>;
  /** from the login to the end of the sync that follows it */
  firstSyncMs(): number;
  mode(): string;
}

const call: CorePage['call'] = async (operation, ...args) => {
  // Stamped before the call, so the measured time includes the login itself.
  if (operation === 'login') loggedInAt = Date.now();
  // An unknown operation gives undefined and does not throw.
  return (await sdk[operation]?.(...args))?.data;
};

const core: CorePage = {
  call,
  events,
  arrivals,
  firstSyncMs: () => firstSyncMs,
  mode: client.getMode,
  async say(recvID, text) {
    // Taken before the message is created, so the returned time precedes both calls.
    const startedAt = Date.now();
    const message = await call('createTextMessage', text);
    await call('sendMessage', { recvID, groupID: '', message });
    return startedAt;
  },
  async texts(conversationID) {
    // Asks for at most 500 messages; those without a text are dropped from the result.
    const request = { conversationID, startClientMsgID: '', count: 500, viewType: 0 };
    const page = (await call('getAdvancedHistoryMessageList', request)) as { messageList: ImMessage[] };
    return page.messageList.flatMap(({ textElem }) => textElem?.content ?? []);
  },
};

declare global {
  interface Window {
    core: CorePage;
  }
}

window.core = core;
