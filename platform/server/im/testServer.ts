/*
 * Runs an IM server behind a real WebSocket for tests and supplies a small client to talk to it.
 * `startTestServer` joins a database, a host with fixed answers and the server, and returns
 * handles for looking into them and steering them. `connect` says hello and resolves once the
 * server has welcomed or dismissed the device. Frames gather in one list, which `events` empties,
 * while answers to `ask` find their request by ID and do not depend on that list.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { answerTables } from '@platform/server/answers';
import { openDatabase } from '@platform/server/database';
import { createBudgets } from '@platform/server/http/budgets';
import type { HostPort, ImSession, RefusedSession } from '@platform/server/ports';
import {
  type EventFrame,
  FRAME_MAX,
  type ImRequests,
  type OutgoingMessage,
  type RequestName,
  type ServerFrame,
  type WelcomeFrame,
  type WireError,
} from '@platform/wire';
import { WebSocket, WebSocketServer } from 'ws';
import { createImServer, type ImServer } from './createImServer';

/** An IM server on a free port over a business side that lives in memory: token "ben" is user ben's, "ben 2" his second device's. */
export async function startTestServer(file = ':memory:', users = ['alice', 'ben', 'chen', 'dora']) {
  const db = openDatabase(file);
  db.exec(answerTables);
  // Keyed by the whole token, so "ben 2" can be refused while "ben" still gets in.
  const refused = new Map<string, RefusedSession>();
  const pushed: string[] = [];
  const operators = new Set(['olive']);
  const host: HostPort = {
    session(token): ImSession | RefusedSession {
      const [userID = '', device = '1'] = token.split(' ');
      // Looked up at each call, so users put later through the port can connect too.
      const isKnown = db.get('select 1 from im_users where userID = ?', userID) !== undefined;
      return (
        refused.get(token) ??
        (isKnown ? { sessionID: token, userID, platformID: 5, deviceID: device } : { errCode: 1503 })
      );
    },
    seen() {},
    allowsFriendRequests: (userID) => userID !== 'dora',
    disallowLeave: () => false,
    groupBehind: (linkToken) => linkToken,
    groupDismissed() {},
    isPerson: (userID) => userID !== 'robot',
    isActive: () => true,
    isAdmin: (userID) => operators.has(userID),
    // '/object/ben/a.png' gives 'ben'; a URL without such a part gives null.
    uploadedBy: (url) => /\/object\/(\w+)\//.exec(url)?.[1] ?? null,
    holdFiles() {},
    passesCallSignal: ({ callID }) => callID !== 'unregistered',
    stored() {},
    // One line per push, such as `ben 101 3`: receiver, content type and the unread total worked
    // out at that moment.
    push: (userID, message, unreadTotal) => pushed.push(`${userID} ${message.contentType} ${unreadTotal()}`),
  };
  const budgets = createBudgets({ enabled: true });
  const im: ImServer = createImServer({ db, host, budgets });
  for (const userID of users) im.port.putUser({ userID, nickname: userID, faceURL: '' });

  const sockets = new WebSocketServer({ port: 0, maxPayload: FRAME_MAX });
  sockets.on('connection', (socket, request) => im.accept(socket, request.socket));
  // Before 'listening' there is no address to read the port from.
  await once(sockets, 'listening');
  const address = sockets.address();
  const url = `ws://localhost:${typeof address === 'object' ? address?.port : ''}`;
  return {
    url,
    db,
    budgets,
    port: im.port,
    rest: im.rest,
    refused,
    operators,
    pushed,
    connect: (token: string, since?: number, epoch?: string) => connect(url, token, since, epoch),
    async stop() {
      // The database goes last, as connections may still use it while they close.
      im.close();
      sockets.close();
      await once(sockets, 'close');
      db.close();
    },
  };
}

export class RequestRefused extends Error {
  constructor(readonly error: WireError) {
    super(`${error.errCode} ${error.errMsg}`);
  }
}

export type TestDevice = Awaited<ReturnType<typeof connect>>;

export async function connect(url: string, token: string, since = 0, epoch = '') {
  const socket = new WebSocket(url);
  const frames: ServerFrame[] = [];
  const waiting = new Map<number, (frame: Extract<ServerFrame, { t: 'res' }>) => void>();
  // Made here, so that a close is caught even if a test awaits it much later.
  const closed = once(socket, 'close');
  const listeners: ((event: EventFrame) => void)[] = [];
  let lastID = 0;
  socket.on('message', (data) => {
    const frame: ServerFrame = JSON.parse(String(data));
    frames.push(frame);
    if (frame.t === 'res') waiting.get(frame.id)?.(frame);
    if (frame.t === 'ev') for (const listener of listeners) listener(frame);
  });
  await once(socket, 'open');
  socket.send(JSON.stringify({ t: 'hello', v: 1, token, since, epoch, background: false }));
  // The listener above runs first, so `frames` holds the new frame when the loop looks again. A
  // refusal ends the wait as well, and `welcome` is then undefined.
  while (!frames.some(({ t }) => t === 'welcome' || t === 'bye')) await once(socket, 'message');

  return {
    frames,
    closed,
    welcome: frames.find((frame): frame is WelcomeFrame => frame.t === 'welcome'),
    // Takes raw text, so a test can also send frames that are not valid.
    write: (text: string) => socket.send(text),
    close: () => socket.terminate(),
    /** Reads nothing any more, not even a goodbye. */
    stopReading: () => socket.pause(),
    onEvent: (listener: (event: EventFrame) => void) => listeners.push(listener),
    /** All events so far, in order, and forgets them. */
    events: (): EventFrame[] => frames.splice(0).filter((frame): frame is EventFrame => frame.t === 'ev'),
    async ask<M extends RequestName>(m: M, p: ImRequests[M]['p']): Promise<ImRequests[M]['d']> {
      lastID += 1;
      const id = lastID;
      // Entered before the request is sent, so the answer finds its resolver. The ID keeps several
      // open requests apart, whatever order the answers come in.
      const answer = new Promise<Extract<ServerFrame, { t: 'res' }>>((resolve) => waiting.set(id, resolve));
      socket.send(JSON.stringify({ t: 'req', id, m, p }));
      const { d, err } = await answer;
      waiting.delete(id);
      if (err) throw new RequestRefused(err);
      return d as ImRequests[M]['d'];
    },
  };
}

/**
 * Each call makes a new `clientMsgID`; to send the same message twice, pass the same object again.
 */
export const text = (content: string): OutgoingMessage => ({
  clientMsgID: randomUUID(),
  contentType: 101,
  textElem: { content },
});
