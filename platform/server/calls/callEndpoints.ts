/*
 * Connects the HTTP routes, the room's WebSocket and a clock to the rules for calls. A call is
 * started, both sides fetch a token for its room, and one of them reports how it finished; the
 * clock ends what nobody reports. Routes, socket and clock share one set of rooms.
 */
import { repeat } from '@platform/server/attempt';
import type { Endpoints } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance } from 'fastify';
import { z } from 'zod';
import { createCallRooms } from './callRooms';
import { endAbandonedCalls, finishCall, openRoom, startCall } from './calls';
import { mediaServerToken } from './mediaServer';

const BUDGET = [[10, 60_000, 20603]] as const;
const ROOM_PATH = '/ws/room';
const LOOK_EVERY_MS = 1000;

const callID = z.string().min(1).max(64);
const started = z.object({ callId: callID, calleeUserID: z.string().max(64), callType: z.enum(['audio', 'video']) });
/**
 * A missing, negative or broken duration counts as 0, so the call is still finished; an unknown
 * reason is refused.
 */
const finished = z.object({
  callId: callID,
  reason: z.enum(['rejected', 'cancelled', 'ended', 'busy', 'missed']),
  duration: z.number().int().min(0).catch(0),
});

/** Calls and their media room; gives the function that stops their clock. */
export function addCallEndpoints(app: FastifyInstance, platform: Platform, endpoints: Endpoints): () => void {
  const { db, settings } = platform;

  endpoints.user(
    '/call/start',
    started,
    async ({ callId, calleeUserID, callType }, { session }) => {
      await startCall(platform, session, { callID: callId, calleeID: calleeUserID, type: callType });
    },
    { budget: BUDGET },
  );

  endpoints.user('/user/rtc/get_token', z.object({ room: callID }), ({ room }, { userID, session }) => {
    const { token } = openRoom(db, session, room);
    const { mediaServer, iceServers } = settings;
    if (!mediaServer) return { serverUrl: ROOM_PATH, token, iceServers };
    // With a media server the page gets a second token for our own room, through which the server
    // still learns who is there.
    const attendance = { serverUrl: ROOM_PATH, token };
    return { serverUrl: mediaServer.url, token: mediaServerToken(mediaServer, userID, room), iceServers, attendance };
  });

  const rooms = createCallRooms(platform);
  endpoints.user('/call/finish', finished, ({ callId, reason, duration }, { session }) => {
    // a second window of the same device has slept through the ringing: who talks can only end the call
    if (reason === 'ended' || !rooms.isTalking(callId)) finishCall(platform, session, callId, reason, duration);
  });

  app.get(ROOM_PATH, { websocket: true }, (socket, request) => rooms.accept(socket, request.socket));

  // Both steps share one attempt: if the first throws, the sweep waits for the next round a second
  // later.
  return repeat(LOOK_EVERY_MS, 'Looking after calls', () => {
    endAbandonedCalls(platform, rooms.isAttended);
    rooms.sweep();
  });
}
