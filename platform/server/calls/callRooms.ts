import type { Duplex } from 'node:stream';
import { ROOM_CLOSED_CODE, ROOM_LEFT_CODE, type RoomMediaState, type RoomServerFrame } from '@platform/roomWire';
import { limitStranger } from '@platform/server/http/strangers';
import type { Platform } from '@platform/server/platform';
import type { RawData, WebSocket } from 'ws';
import { z } from 'zod';
import { type CallSide, markTogether, partEverybody, roomOf, stopRinging } from './calls';

const JOIN_WITHIN_MS = 10_000;
/** The page speaks every ten seconds. */
const SILENCE_MS = 30_000;
const REPORT_WITHIN_MS = 3000;
const FRAME_LIMIT = 64 * 1024;
/** Two pages find each other with a few KB. */
const BACKLOG_LIMIT = 1024 * 1024;
const PAGE_CLOSED_CODE = 1001;

const state = z.object({ mic: z.boolean(), cam: z.boolean() });
const to = z.string().max(64);
const n = z.number().int();
const clientFrame = z.discriminatedUnion('t', [
  z.object({ t: z.literal('join'), token: z.string().max(100), id: z.string().min(1).max(64), state }),
  z.object({ t: z.literal('state'), state }),
  z.object({ t: z.literal('connected') }),
  z.object({ t: z.literal('ping') }),
  z.object({
    t: z.literal('sdp'),
    to,
    n,
    description: z.object({ type: z.enum(['offer', 'answer']), sdp: z.string() }),
  }),
  z.object({
    t: z.literal('ice'),
    to,
    n,
    candidate: z.object({
      candidate: z.string(),
      sdpMid: z.string().nullish(),
      sdpMLineIndex: z.number().nullish(),
      usernameFragment: z.string().nullish(),
    }),
  }),
  z.object({ t: z.literal('restart'), to }),
  z.object({ t: z.literal('unreachable'), to }),
]);
type ClientFrame = z.infer<typeof clientFrame>;

/** One side of a call. It keeps its seat while its connection is lost: sound and picture go on without it. */
interface Seat {
  id: string;
  /** whoever came first makes the offers */
  arrival: number;
  state: RoomMediaState;
  socket: WebSocket | null;
}

type Room = Partial<Record<CallSide, Seat>> & {
  /** the two have heard each other */
  hasMet?: boolean;
};
const OTHER: Record<CallSide, CallSide> = { caller: 'callee', callee: 'caller' };

function readFrame(data: RawData): ClientFrame | undefined {
  const text = data.toString();
  if (text.length > FRAME_LIMIT) return undefined;
  try {
    return clientFrame.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}

function send(seat: Seat | undefined, frame: RoomServerFrame): void {
  const socket = seat?.socket;
  if (!socket) return;
  // comes back when it reads again; what waits for it must not fill the server's memory
  if (socket.bufferedAmount > BACKLOG_LIMIT) socket.terminate();
  else socket.send(JSON.stringify(frame));
}

const introduce = ({ id, state, arrival }: Seat, toSeat: Seat | undefined) => ({
  id,
  state,
  offers: arrival < (toSeat?.arrival ?? Number.POSITIVE_INFINITY),
});

/** Our own media room: passes on how two pages find each other, and nothing of what they say. */
export function createCallRooms(platform: Platform) {
  const { db, settings } = platform;
  const rooms = new Map<string, Room>();
  /** Calls whose caller has left the room, and since when. The report that follows says why. */
  const givenUp = new Map<string, number>();
  let arrivals = 0;
  partEverybody(db);

  const areBothThere = ({ caller, callee }: Room) => Boolean(caller?.socket && callee?.socket);

  const accept = (socket: WebSocket, stream: Duplex) => {
    const trust = limitStranger(socket, stream);
    let place: { callID: string; side: CallSide; seat: Seat } | undefined;
    const greeting = setTimeout(() => socket.close(ROOM_CLOSED_CODE), JOIN_WITHIN_MS);
    const silence = setTimeout(() => socket.terminate(), SILENCE_MS);

    const join = ({ token, id, state: sent }: Extract<ClientFrame, { t: 'join' }>) => {
      const found = place ? undefined : roomOf(db, token);
      if (!found) return socket.close(ROOM_CLOSED_CODE);
      clearTimeout(greeting);
      trust();
      const { callID, side } = found;
      const room = rooms.get(callID) ?? {};
      rooms.set(callID, room);
      const former = room[side];
      if (former?.id !== id) arrivals += 1;
      const seat = { id, state: sent, socket, arrival: former?.id === id ? former.arrival : arrivals };
      room[side] = seat;
      place = { callID, side, seat };
      former?.socket?.close(former.id === id ? ROOM_LEFT_CODE : ROOM_CLOSED_CODE);
      if (areBothThere(room)) markTogether(db, callID, true);
      const peer = room[OTHER[side]];
      send(seat, { t: 'joined', peer: peer && introduce(peer, seat) });
      send(peer, { t: 'peer', peer: introduce(seat, peer) });
    };

    const receive = (data: RawData) => {
      silence.refresh();
      const frame = readFrame(data);
      if (!frame) return socket.close(ROOM_CLOSED_CODE);
      if (frame.t === 'join') return join(frame);
      if (!place) return;
      const { callID, side, seat } = place;
      const room = rooms.get(callID);
      const peer = room?.[OTHER[side]];
      if (frame.t === 'ping') return send(seat, { t: 'pong' });
      if (frame.t === 'connected') {
        if (room) room.hasMet = true;
        // who is in a media server's room, only the two themselves can say
        if (settings.mediaServer) markTogether(db, callID, true);
        return;
      }
      if (frame.t === 'state') {
        seat.state = frame.state;
        return send(peer, { t: 'peer', peer: introduce(seat, peer) });
      }
      if (frame.to === peer?.id) send(peer, frame);
    };

    const leave = (code: number) => {
      clearTimeout(greeting);
      clearTimeout(silence);
      if (!place) return;
      const { callID, side, seat } = place;
      const room = rooms.get(callID);
      // another connection has taken the seat
      if (!room || room[side] !== seat) return;
      seat.socket = null;
      markTogether(db, callID, false);
      if (code !== ROOM_LEFT_CODE && code !== PAGE_CLOSED_CODE) return;
      delete room[side];
      const peer = room[OTHER[side]];
      send(peer, { t: 'gone', id: seat.id, hasHungUp: code === ROOM_LEFT_CODE });
      if (side !== 'caller') return;
      if (code === PAGE_CLOSED_CODE) stopRinging(platform, callID);
      else givenUp.set(callID, Date.now());
    };

    /** A fault in one connection ends that one, not the server. */
    const guarded = (work: () => void) => {
      try {
        work();
      } catch (error) {
        console.error('A call room failed:', error);
        socket.terminate();
      }
    };

    socket.on('message', (data) => guarded(() => receive(data)));
    socket.on('error', () => socket.terminate());
    socket.on('close', (code) => guarded(() => leave(code)));
  };

  return {
    accept,
    isAttended: (callID: string) => rooms.has(callID),
    /** Whether the two hear each other. */
    isTalking(callID: string): boolean {
      const room = rooms.get(callID);
      return room?.hasMet === true && areBothThere(room);
    },
    /** Ends calls that were given up without a word, and closes the rooms of calls that are over; who was in them has had time to leave. */
    sweep() {
      for (const [callID, since] of givenUp) {
        if (since > Date.now() - REPORT_WITHIN_MS) continue;
        givenUp.delete(callID);
        stopRinging(platform, callID);
      }
      const open = new Set(
        db
          .all<{ callID: string }>(
            "select callID from registeredCalls where state != 'ended' or endedAt > ?",
            Date.now() - SILENCE_MS,
          )
          .map(({ callID }) => callID),
      );
      for (const [callID, room] of rooms) {
        if (open.has(callID)) continue;
        rooms.delete(callID);
        for (const seat of [room.caller, room.callee]) seat?.socket?.close(ROOM_CLOSED_CODE);
      }
    },
  };
}
