import { Refusal } from '@platform/server/http/refusal';
import type { ServerFrame } from '@platform/wire';
import type { RawData, WebSocket } from 'ws';
import { z } from 'zod';
import { CODE } from './codes';
import type { Device } from './devices';
import type { Im } from './im';
import { ImError } from './imError';
import { noteRefusal, waitOf } from './pace';
import type { Presence } from './presence';
import { isRequestName, runRequest } from './requests';
import { requireUser, selfRecord } from './users';

const HELLO_WITHIN_MS = 10_000;
const SILENCE_MS = 70_000;
/** Requests that may wait for their turn; the connection is not read further until there is room again. */
const WAITING_MAX = 100;
/** Of larger ones only one waits: a hundred could take all of the server's memory. */
const LARGE_FRAME = 16 * 1024;
/** A device that reads too slowly is cut off; it fetches what it missed when it comes back. One user's share this. */
const BACKLOG_LIMIT = 64 * 1024 * 1024;
/** Each open window of a person has one. All that reaches the person goes out over every one of them. */
const CONNECTIONS_MAX = 50;

const helloFrame = z.object({
  t: z.literal('hello'),
  v: z.number(),
  token: z.string(),
  since: z.number().int().min(0).catch(0),
  epoch: z.string().catch(''),
});
const requestFrame = z.object({
  t: z.literal('req'),
  id: z.number().int(),
  m: z.string(),
  p: z.unknown(),
  once: z.string().max(64).optional(),
});
const pingFrame = z.object({ t: z.literal('ping'), n: z.number() });
type RequestFrame = z.infer<typeof requestFrame>;
const clientFrame = z.discriminatedUnion('t', [helloFrame, requestFrame, pingFrame]);

const reported = new WeakSet<Im>();

/** Once: all devices would say the same. */
function reportLostData(im: Im): void {
  if (reported.has(im)) return;
  reported.add(im);
  console.error(
    'im: a device knows more than this server, whose data is older than it was. Run the staff command `backup-restored`.',
  );
}

/**
 * Speaks the protocol on one connection. Frames are handled one after another, each to its end.
 * `trust` is called once it is known whose it is. Returns what ends it at once.
 */
export function serveConnection(im: Im, presence: Presence, socket: WebSocket, trust: () => void): () => void {
  let device: Device | null = null;
  const waiting: RequestFrame[] = [];
  let turn: ReturnType<typeof setTimeout> | undefined;

  const sendText = (text: string) => {
    const sharers = device ? im.devices.of(device.userID).size : 1;
    if (socket.bufferedAmount * sharers > BACKLOG_LIMIT) socket.terminate();
    else socket.send(text);
  };
  const send = (frame: ServerFrame) => sendText(JSON.stringify(frame));
  const bye = (code: number, msg: string) => {
    send({ t: 'bye', code, msg });
    socket.close(1000);
  };

  const greeting = setTimeout(() => socket.close(1008, 'no hello'), HELLO_WITHIN_MS);
  const silence = setTimeout(() => socket.terminate(), SILENCE_MS);

  const hello = ({ v, token, since, epoch }: z.infer<typeof helloFrame>) => {
    if (device || v !== 1) return bye(CODE.badArgument, 'unknown version');
    clearTimeout(greeting);
    const session = im.host.session(token);
    if ('errCode' in session) {
      const { errCode, reason, deviceID } = session;
      // the app words the end of its session by this signal, so it comes first
      if (reason) {
        const data = { reason, deviceID };
        send({ t: 'ev', k: 'OnRecvCustomBusinessMessage', d: { key: 'vrel.session.revoked', data } });
      }
      return bye(errCode, 'the token is refused');
    }
    trust();
    const { sessionID, userID, platformID } = session;
    // the app tries again later
    if (im.devices.of(userID).size >= CONNECTIONS_MAX) return bye(CODE.badArgument, 'too many connections');
    const self = selfRecord(requireUser(im, userID));
    const isAhead = epoch === im.clock.epoch() && since > im.clock.value();
    if (isAhead) reportLostData(im);
    const full = since === 0 || epoch !== im.clock.epoch() || isAhead;
    device = { userID, sessionID, platformID, follows: new Set(), send: sendText, bye };
    send({ t: 'welcome', v: 1, now: im.now(), ver: im.clock.value(), epoch: im.clock.epoch(), full, self });
    presence.arrived(device);
    im.host.seen(sessionID);
  };

  /** What is done for one user is counted, however many connections it came by. */
  const counted = <T>(work: () => T): T => (device ? im.budgets.counted(device.userID, work) : work());

  /** Answers a request, or gives the milliseconds until its turn. */
  const answer = ({ id, m, p, once }: RequestFrame): number => {
    try {
      if (!device) throw new ImError(CODE.noPermission, 'say hello first');
      if (!isRequestName(m)) throw new ImError(CODE.badArgument, 'no such request');
      const { userID, platformID } = device;
      const wait = waitOf(im, userID, m);
      if (wait > 0) return wait;
      const d = runRequest({ im, presence, caller: { userID, platformID, device } }, m, p, once);
      send({ t: 'res', id, d });
    } catch (error) {
      if (error instanceof ImError || error instanceof Refusal) {
        if (device) noteRefusal(im, device.userID, error.errCode);
        send({ t: 'res', id, err: { errCode: error.errCode, errMsg: error.message } });
      } else {
        console.error(`im: ${m} failed`, error);
        send({ t: 'res', id, err: { errCode: CODE.serverFault, errMsg: 'server fault' } });
      }
    }
    return 0;
  };

  const goOn = () => {
    // nothing is done any more for a device that was removed while its requests waited
    for (let next = waiting[0]; next && socket.readyState === socket.OPEN; next = waiting[0]) {
      const wait = counted(() => answer(next));
      if (wait > 0) {
        turn = setTimeout(() => guarded(goOn), wait);
        return;
      }
      waiting.shift();
    }
    socket.resume();
  };

  /** What waits keeps its order: messages of one chat must not overtake each other. */
  const request = (frame: RequestFrame, isLarge: boolean) => {
    const isBehind = waiting.some(({ m }) => m === frame.m);
    const wait = isBehind ? 0 : counted(() => answer(frame));
    if (!isBehind && wait === 0) return;
    waiting.push(frame);
    if (waiting.length === 1) turn = setTimeout(() => guarded(goOn), wait);
    if (isLarge || waiting.length >= WAITING_MAX) socket.pause();
  };

  const receive = (data: RawData) => {
    // whoever was told goodbye may go on talking until the connection has closed
    if (socket.readyState !== socket.OPEN) return;
    silence.refresh();
    const text = textOf(data);
    const frame = counted(() => readFrame(text));
    if (!frame) send({ t: 'res', id: 0, err: { errCode: CODE.badArgument, errMsg: 'malformed frame' } });
    else if (frame.t === 'hello') hello(frame);
    else if (frame.t === 'req') request(frame, text.length > LARGE_FRAME);
    else send({ t: 'pong', n: frame.n });
  };

  const leave = () => {
    clearTimeout(greeting);
    clearTimeout(silence);
    clearTimeout(turn);
    if (!device) return;
    const { sessionID } = device;
    presence.left(device);
    device = null;
    im.host.seen(sessionID);
  };

  /** A fault in one connection ends that one, not the server. */
  const guarded = (work: () => void) => {
    try {
      work();
    } catch (error) {
      console.error('im: a connection failed', error);
      socket.close(1011);
    }
  };

  socket.on('message', (data) => guarded(() => receive(data)));
  socket.on('error', () => socket.terminate());
  socket.on('close', () => guarded(leave));
  return () => {
    guarded(leave);
    socket.terminate();
  };
}

const textOf = (data: RawData) => (Array.isArray(data) ? Buffer.concat(data) : data).toString();

function readFrame(text: string): z.infer<typeof clientFrame> | null {
  try {
    return clientFrame.parse(JSON.parse(text));
  } catch {
    return null;
  }
}
