/**
 * For tests: the real IM server on a free port, and devices that run the real core on the real database code,
 * all in one Node process.
 */
import { cpSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startTestServer } from '@platform/server/im/testServer';
import type { ImPort, RefusedSession } from '@platform/server/ports';
import { vi } from 'vitest';
import { WebSocket } from 'ws';
import { createLane } from '@/base/lane';
import type { ImConversation, ImMessage } from '@/im/types';
import type { DbResult } from '@/localdb/dbResult';
import type { Operations } from './account';
import { noConnection } from './coreError';
import { createCore } from './createCore';
import type { CoreEnvironment, FileStorage, StoredFiles } from './environment';
import { createFacade } from './facade';

export interface TestServer {
  port(): ImPort;
  url(): string;
  /** Tokens are a user ID, or "<user ID> <device>"; refused ones answer this. */
  refusals(): Map<string, RefusedSession>;
  /** Connections break, the data stays. */
  stop(): Promise<void>;
  start(): Promise<void>;
  /** Stops it for a copy of its data; the given function puts that copy back. */
  backUp(): Promise<() => Promise<void>>;
  remove(): Promise<void>;
}

/** The IM server with its data in a file, so that it can be restarted. */
export async function startStoredServer(): Promise<TestServer> {
  const folder = mkdtempSync(join(tmpdir(), 'im-core-'));
  const launch = () => startTestServer(join(folder, 'im.sqlite'), []);
  let running = await launch();
  let isStopped = false;
  async function stop() {
    isStopped = true;
    await running.stop();
  }
  async function start() {
    running = await launch();
    isStopped = false;
  }
  return {
    port: () => running.port,
    url: () => running.url,
    refusals: () => running.refused,
    stop,
    start,
    async backUp() {
      const copy = `${folder}-copy`;
      await stop();
      cpSync(folder, copy, { recursive: true });
      await start();
      return async () => {
        await stop();
        rmSync(folder, { recursive: true });
        renameSync(copy, folder);
        await start();
      };
    },
    async remove() {
      if (!isStopped) await stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

interface SeenEvent {
  event: string;
  data: unknown;
  errCode: number;
}

type Call = <O extends keyof Operations>(
  operation: O,
  ...args: Parameters<Operations[O]>
) => Promise<Awaited<ReturnType<Operations[O]>>>;

export interface TestDevice {
  userID: string;
  call: Call;
  login(token?: string, userID?: string): Promise<void>;
  logout(): Promise<void>;
  events: SeenEvent[];
  /** The data of the next event of this name from now on, or of one that already came after `since`. */
  seen(event: string, matches?: (data: never) => boolean): Promise<SeenEvent>;
  names(): string[];
  /** The connection breaks without a word. */
  cut(): void;
  /** As long as this is set no connection comes about, and no upload. */
  isOffline: boolean;
  /** The upload of this file never ends. */
  endlessUpload: string;
  /** As long as this is set nothing arrives over the open connection; what is sent does. */
  isDeaf: boolean;
  /** How far the device's clock is ahead. */
  clockMs: number;
  /** The database stores nothing more. */
  isFull: boolean;
  /** The next call of this database method fails. */
  failNext: string;
  /** Every call of this database method fails. */
  failAlways: string;
  /** The page is gone as soon as this database method has done its work. */
  endAfter: string;
  /** How much longer every answer of the database takes. */
  databaseMs: number;
  /** The database methods that were called so far. */
  databaseCalls: string[];
  database: DatabaseMethods;
  /** The databases of the same person's other tabs, which were closed. */
  leftDatabases: DatabaseMethods[];
  /** The page is gone, with all that it had still to do. */
  end(): void;
  /** A new page on the same database. */
  reload(onServer?: TestServer): TestDevice;
  /** A new page with a new database, since that of this one does not answer it. */
  replaceDatabase(): Promise<TestDevice>;
}

const EVENTS = [
  ...['OnConnecting', 'OnConnectSuccess', 'OnConnectFailed', 'OnKickedOffline', 'OnUserTokenExpired'],
  ...['OnUserTokenInvalid', 'OnSyncServerStart', 'OnSyncServerProgress', 'OnSyncServerFinish', 'OnSyncServerFailed'],
  ...['OnSelfInfoUpdated', 'OnRecvNewMessages', 'onRecvOfflineNewMessages', 'OnMsgDeleted', 'OnRecvC2CReadReceipt'],
  'OnMessagesEdited',
  ...['OnConversationChanged', 'OnNewConversation', 'OnTotalUnreadMessageCountChanged'],
  ...['OnConversationUserInputStatusChanged', 'OnFriendAdded', 'OnFriendDeleted', 'OnFriendInfoChanged'],
  ...['OnBlackAdded', 'OnBlackDeleted', 'OnFriendApplicationAdded', 'OnFriendApplicationAccepted'],
  ...['OnFriendApplicationRejected', 'OnJoinedGroupAdded', 'OnJoinedGroupDeleted', 'OnGroupDismissed'],
  ...['OnGroupInfoChanged', 'OnGroupMemberAdded', 'OnGroupMemberDeleted', 'OnGroupMemberInfoChanged'],
  ...['OnGroupApplicationAdded', 'OnGroupApplicationAccepted', 'OnGroupApplicationRejected'],
  'OnRecvCustomBusinessMessage',
];

type DatabaseMethods = Record<string, (...params: unknown[]) => Promise<DbResult>>;

const oneByOne = createLane();

/** The database module, loaded anew with an empty storage. */
const createDatabase = (): Promise<DatabaseMethods> =>
  oneByOne(async () => {
    vi.resetModules();
    vi.doMock('@/localdb/openSqlite', () => import('@/localdb/memorySqlite'));
    return (await import('@/localdb/methods')).methods as unknown as DatabaseMethods;
  });

/** A device of its own. */
export const createTestDevice = async (server: TestServer, userID: string): Promise<TestDevice> =>
  deviceOn(server, userID, await createDatabase(), fileStorage());

function fileStorage(): FileStorage {
  const stored = new Map<string, Map<string, StoredFiles>>();
  const ofOwner = (owner: string) => stored.get(owner) ?? new Map<string, StoredFiles>();
  return {
    read: async (owner) => [...ofOwner(owner).values()],
    write: async (owner, entry) => void stored.set(owner, ofOwner(owner).set(entry.clientMsgID, entry)),
    remove: async (owner, clientMsgID) => void ofOwner(owner).delete(clientMsgID),
  };
}

function deviceOn(
  server: TestServer,
  userID: string,
  methods: DatabaseMethods,
  files: FileStorage,
  claimed = { prefix: '', silent: [] as string[] },
): TestDevice {
  let socket: WebSocket | null = null;
  let isGone = false;
  const timers = new Set<NodeJS.Timeout>();
  const events: SeenEvent[] = [];
  const waiting = new Set<() => void>();

  const environment: Omit<CoreEnvironment, 'emit'> = {
    now: () => Date.now() + device.clockMs,
    after(ms, run) {
      const timer = setTimeout(() => {
        timers.delete(timer);
        run();
      }, ms);
      timers.add(timer);
      return () => {
        clearTimeout(timer);
        timers.delete(timer);
      };
    },
    openSocket(_url, { onOpen, onText, onClose }) {
      // A restarted server has another port.
      const opened = new WebSocket(device.isOffline ? 'ws://127.0.0.1:1' : server.url());
      socket = opened;
      opened.on('open', onOpen);
      opened.on('message', (data) => isGone || device.isDeaf || onText(String(data)));
      opened.on('close', onClose);
      opened.on('error', () => {});
      return { send: (text) => opened.readyState === WebSocket.OPEN && opened.send(text), close: () => opened.close() };
    },
    database: {
      async call(method, params) {
        device.databaseCalls.push(method);
        if (device.databaseMs > 0) await new Promise((resolve) => setTimeout(resolve, device.databaseMs));
        // What a page that is gone had still to do is never done.
        if (isGone) return new Promise(() => {});
        if (device.isFull && /^(batch)?(insert|update|set)/i.test(method)) {
          return { data: '{}', errCode: 10001, errMsg: '"database or disk is full"' };
        }
        if (method === device.failNext || method === device.failAlways) {
          if (method === device.failNext) device.failNext = '';
          return { data: '{}', errCode: 10001, errMsg: 'no space' };
        }
        const run = methods[method];
        if (!run) throw new Error(`no database method ${method}`);
        // A worker gets copies.
        const answer = run(...structuredClone(params));
        if (method === device.endAfter) device.end();
        return answer;
      },
      restart() {},
    },
    files,
    claimDatabase: async () => ({ ...claimed, release() {} }),
    openSecondDatabase: () => ({
      async call(method, params) {
        const run = device.leftDatabases[0]?.[method];
        if (!run) throw new Error(`no database method ${method}`);
        return run(...structuredClone(params));
      },
      restart() {},
    }),
    claimLeftDatabases: async () =>
      device.leftDatabases.map(() => ({ prefix: '', release: () => void device.leftDatabases.shift() })),
    deleteFilesOfOthers: async () => {},
    async upload({ uuid }) {
      if (device.isOffline) throw noConnection();
      if (uuid === device.endlessUpload) await new Promise(() => {});
      return `http://127.0.0.1/object/${userID}/${uuid}.png`;
    },
    logError: (text, error) => console.error(userID, text, error),
  };
  const sdk = createFacade((emit) => createCore({ ...environment, emit }));

  for (const event of EVENTS) {
    sdk.on(event, ({ data, errCode }) => {
      events.push(structuredClone({ event, data, errCode }));
      for (const check of waiting) check();
    });
  }

  async function operate(name: string, ...args: unknown[]) {
    const operation = sdk[name];
    if (typeof operation !== 'function') throw new Error(`no operation ${name}`);
    return (await operation(...structuredClone(args))).data;
  }

  const device: TestDevice = {
    userID,
    events,
    isOffline: false,
    endlessUpload: '',
    isDeaf: false,
    clockMs: 0,
    failNext: '',
    failAlways: '',
    endAfter: '',
    databaseMs: 0,
    isFull: false,
    databaseCalls: [],
    database: methods,
    leftDatabases: [],
    call: ((name, ...args) => operate(name, ...args.slice(0, 1), '', ...args.slice(1))) as Call,
    login: (token = userID, signedIn = userID) =>
      operate('login', { userID: signedIn, token, platformID: 5, apiAddr: 'http://127.0.0.1', wsAddr: server.url() }),
    logout: () => operate('logout'),
    names: () => events.map(({ event }) => event),
    seen: (event, matches = () => true) =>
      new Promise((resolve, reject) => {
        const timer = setTimeout(() => {
          waiting.delete(check);
          reject(new Error(`${userID} saw no ${event}, but ${device.names().join(' ')}`));
        }, 60_000);
        function check() {
          const found = events.find((seen) => seen.event === event && matches(seen.data as never));
          if (!found) return;
          clearTimeout(timer);
          waiting.delete(check);
          resolve(found);
        }
        waiting.add(check);
        check();
      }),
    cut: () => socket?.terminate(),
    end() {
      isGone = true;
      for (const timer of timers) clearTimeout(timer);
      socket?.terminate();
    },
    reload(onServer = server) {
      device.end();
      return deviceOn(onServer, userID, methods, files);
    },
    async replaceDatabase() {
      device.end();
      return deviceOn(server, userID, await createDatabase(), files, { prefix: 't1-', silent: [''] });
    },
  };
  return device;
}

export const newest = (conversationID: string, count = 20) => ({ conversationID, startClientMsgID: '', count });

export const textsOf = (messages: ImMessage[]) => messages.flatMap(({ textElem }) => textElem?.content ?? []);

export async function say(device: TestDevice, to: { recvID?: string; groupID?: string }, text: string) {
  const message = await device.call('createTextMessage', text);
  return device.call('sendMessage', { recvID: '', groupID: '', ...to, message });
}

export const latestOf = ({ latestMsg }: ImConversation): ImMessage => JSON.parse(latestMsg);
