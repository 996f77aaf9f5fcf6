import {
  ROOM_CLOSED_CODE,
  ROOM_LEFT_CODE,
  ROOM_REJOIN_CODE,
  type RoomClientFrame,
  type RoomMediaState,
  type RoomServerFrame,
} from '@platform/roomWire';
import { imWsUrl } from '@/base/config';

const TRY_MS = 2000;
const FIRST_TRY_MS = 8000;
const FIRST_PAUSE_MS = 300;
const PAUSE_MS = 1000;
const PONG_MS = 1400;
/** Both ends notice a connection that died without a word. */
const HEARTBEAT_MS = 10_000;
/** By then every call has given up. */
const GIVE_UP_MS = 25_000;

interface RoomLinkOptions {
  /** as the credentials say it: a path on the message server's host, or a whole address */
  serverUrl: string;
  token: string;
  /** of this side, and what it sends; asked for at every join */
  introduce(): { id: string; state: RoomMediaState };
  /** Frames come one after another, each when the last one is done with. */
  onFrame(frame: RoomServerFrame): void;
  /** The two hear each other: then the server may stay away. */
  isTalking(): boolean;
  /** The room is lost for good. */
  onLost(): void;
}

export type RoomLink = ReturnType<typeof createRoomLink>;

/** The connection to the server of our own room: joins, and joins again whenever it was lost. */
export function createRoomLink({ serverUrl, token, introduce, onFrame, isTalking, onLost }: RoomLinkOptions) {
  let socket: WebSocket | undefined;
  let isJoined = false;
  let wasJoined = false;
  let isClosed = false;
  let lostAt = 0;
  let askedAt = 0;
  let answeredAt = 0;
  let tryTimer: ReturnType<typeof setTimeout> | undefined;
  let settleFirst: { resolve(): void; reject(error: Error): void } | undefined;

  const send = (frame: RoomClientFrame) => {
    if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(frame));
  };

  /** Without its handlers an old socket cannot join behind the back of a new one. */
  const dropSocket = (code: number = ROOM_REJOIN_CODE) => {
    clearTimeout(tryTimer);
    isJoined = false;
    askedAt = 0;
    if (!socket) return;
    socket.onopen = socket.onmessage = socket.onclose = null;
    socket.close(code);
    socket = undefined;
  };

  const fail = (reason: string) => {
    close();
    if (settleFirst) settleFirst.reject(new Error(reason));
    else onLost();
    settleFirst = undefined;
  };

  const retry = () => {
    dropSocket();
    const isFirstTry = lostAt === 0;
    lostAt ||= Date.now();
    if (!wasJoined) fail('the call room timed out');
    else if (Date.now() - lostAt > GIVE_UP_MS && !isTalking()) fail('the call room is out of reach');
    else tryTimer = setTimeout(open, isFirstTry ? FIRST_PAUSE_MS : PAUSE_MS);
  };

  const receive = (frame: RoomServerFrame) => {
    if (frame.t === 'pong') {
      answeredAt = Date.now();
      askedAt = 0;
      return;
    }
    if (frame.t === 'joined') {
      clearTimeout(tryTimer);
      isJoined = wasJoined = true;
      lostAt = 0;
      answeredAt = Date.now();
    }
    onFrame(frame);
    if (frame.t === 'joined') {
      settleFirst?.resolve();
      settleFirst = undefined;
    }
  };

  function open(): void {
    dropSocket();
    const current = new WebSocket(new URL(serverUrl, imWsUrl));
    socket = current;
    current.onopen = () => send({ t: 'join', token, ...introduce() });
    current.onmessage = ({ data }) => receive(JSON.parse(data));
    current.onclose = ({ code }) => (code === ROOM_CLOSED_CODE ? fail('the call room is closed') : retry());
    tryTimer = setTimeout(retry, wasJoined ? TRY_MS : FIRST_TRY_MS);
  }

  const ask = () => {
    askedAt = Date.now();
    send({ t: 'ping' });
  };

  const heartbeat = setInterval(() => {
    if (isJoined && !askedAt) ask();
  }, HEARTBEAT_MS);

  function close(): void {
    isClosed = true;
    clearInterval(heartbeat);
    dropSocket(ROOM_LEFT_CODE);
  }

  return {
    send,
    join: () =>
      new Promise<void>((resolve, reject) => {
        settleFirst = { resolve, reject };
        if (isClosed) fail('the call was left');
        else open();
      }),
    isJoined: () => isJoined,
    /** Joins again, under a new introduction. */
    rejoin: open,
    /**
     * Whether the server answers at this moment: undefined until that is known. A connection that does not is
     * replaced, which is what a phone needs that has changed its network.
     */
    probe(since: number): boolean | undefined {
      if (!isJoined) return false;
      if (answeredAt >= since && !askedAt) return true;
      if (!askedAt) ask();
      else if (Date.now() - askedAt > PONG_MS) {
        retry();
        return false;
      }
      return undefined;
    },
    close() {
      close();
      settleFirst?.reject(new Error('the call was left'));
      settleFirst = undefined;
    },
  };
}
