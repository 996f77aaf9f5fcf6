import { newToken, tokenHash } from '@platform/server/account/secrets';
import type { Session } from '@platform/server/account/sessions';
import { customMessage } from '@platform/server/customMessage';
import type { Db } from '@platform/server/database';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { HostPort } from '@platform/server/ports';
import { DAY_MS } from '@/base/durations';
import { delay } from '@/base/timers';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';

/** A registered call whose invitation has not gone out after this time was given up. */
const INVITE_WITHIN_MS = 3000;
/** Whoever is blocked still sees a friend: "not friends" would be untrue. */
const BLOCKED = 1302;
/** The signal that somebody has hung up may come after the report of it; a call that is over says nothing more. */
const LATE_SIGNAL_MS = 30_000;
/** No call lasts as long. */
const LONGEST_MS = DAY_MS;
const KEPT_MS = DAY_MS;

export const callTables = `
  create table if not exists registeredCalls (
    callID text primary key,
    callerID text not null,
    calleeID text not null,
    type text not null,
    state text not null default 'ringing',
    startedAt integer not null,
    invitedAt integer not null default 0,
    answeredAt integer not null default 0,
    apartSince integer not null,
    endedAt integer not null default 0,
    callerSession text not null,
    calleeSession text not null default '',
    callerToken text not null default '',
    calleeToken text not null default ''
  ) strict;
  create index if not exists registeredCallsByState on registeredCalls (state);
`;

export type CallSide = 'caller' | 'callee';
type CallStatus = 'rejected' | 'cancelled' | 'ended' | 'busy' | 'missed';

interface CallRow {
  callID: string;
  callerID: string;
  calleeID: string;
  type: 'audio' | 'video';
  state: 'ringing' | 'answered' | 'ended';
  startedAt: number;
  invitedAt: number;
  answeredAt: number;
  /** since when the two are not both in the room: from the start until they meet; 0 = they are */
  apartSince: number;
  endedAt: number;
  callerSession: string;
  calleeSession: string;
}

const findCall = (db: Db, callID: string) => db.get<CallRow>('select * from registeredCalls where callID = ?', callID);

const sideOf = ({ callerID, calleeID }: CallRow, userID: string): CallSide | undefined =>
  userID === callerID ? 'caller' : userID === calleeID ? 'callee' : undefined;

/** Whether the two have called each other at the same time, and the other call goes on. */
const isCrossed = ({ db, settings }: Platform, { callerID, calleeID, startedAt }: CallRow) =>
  db.get(
    `select 1 from registeredCalls
     where callerID = ? and calleeID = ? and state != 'ended' and invitedAt > 0 and startedAt > ?`,
    calleeID,
    callerID,
    startedAt - settings.callRingMs,
  ) !== undefined;

/** Ends the call once, and writes it into the chat when it ever rang. */
function endCall(platform: Platform, call: CallRow, status: CallStatus, durationSec: number): void {
  const { db, im } = platform;
  db.transact(() => {
    const { changes } = db.run(
      "update registeredCalls set state = 'ended', endedAt = ? where callID = ? and state != 'ended'",
      Date.now(),
      call.callID,
    );
    if (changes === 0 || call.invitedAt === 0) return;
    // nobody has missed it: the two meet in the other one
    if (status === 'cancelled' && isCrossed(platform, call)) return;
    const { callID: callId, type: mediaType, callerID: sendID, calleeID: recvID } = call;
    const data = { callId, mediaType, status, duration: status === 'ended' ? durationSec : 0 };
    const record = customMessage({ customType: CUSTOM_MESSAGE_TYPE.CallRecord, data }, 'Call');
    try {
      im.post({ sendID, recvID, ...record, quiet: status === 'ended' || status === 'rejected' });
    } catch (error) {
      // one of the two accounts is gone: the call ends all the same
      console.error('The record of a call could not be written:', error);
    }
  });
}

const secondsSince = (since: number, until = Date.now()) =>
  since ? Math.max(0, Math.floor((until - since) / 1000)) : 0;

interface NewCall {
  callID: string;
  calleeID: string;
  type: 'audio' | 'video';
}

/** Another call that keeps these two from being connected: one that rings at the callee, or one from there to the caller. */
const obstacle = (db: Db, callerID: string, calleeID: string) =>
  db.get<CallRow>(
    `select * from registeredCalls where state = 'ringing'
     and ((calleeID = ? and callerID != ?) or (callerID = ? and calleeID = ?))
     and (invitedAt > 0 or startedAt > ?) order by invitedAt desc`,
    calleeID,
    callerID,
    calleeID,
    callerID,
    Date.now() - INVITE_WITHIN_MS,
  );

const otherCall = () => new Refusal(20604, 'There is a call already');

/** Registers a call before anything rings. */
export async function startCall(
  platform: Platform,
  { userID, sessionID }: Session,
  { callID, calleeID, type }: NewCall,
) {
  const { db, im } = platform;
  const known = findCall(db, callID);
  if (known) {
    if (known.callerID !== userID || known.calleeID !== calleeID) throw notAllowed('Somebody else has this call');
    if (known.state === 'ended') throw otherCall();
    return;
  }
  if (calleeID === userID) throw badRequest('Nobody calls themselves');
  const refusal = im.mayPost(userID, calleeID);
  if (refusal !== 0) throw new Refusal(refusal === BLOCKED ? BLOCKED : 20602, 'Only friends can be called');

  // Who calls again has given up the former call, whose end may never have been reported.
  const former = db.all<CallRow>("select * from registeredCalls where callerID = ? and state = 'ringing'", userID);
  for (const call of former) endCall(platform, call, 'cancelled', 0);

  let other = obstacle(db, userID, calleeID);
  while (other && other.invitedAt === 0) {
    // it rings in a moment, or was given up before it could
    await delay(50);
    other = obstacle(db, userID, calleeID);
  }
  // two people who call each other meet in the call that rings
  if (other?.callerID === calleeID) throw otherCall();
  const now = Date.now();
  db.run(
    `insert or ignore into registeredCalls
       (callID, callerID, calleeID, type, startedAt, invitedAt, apartSince, callerSession)
     values (?, ?, ?, ?, ?, ?, ?, ?)`,
    callID,
    userID,
    calleeID,
    type,
    now,
    other ? now : 0,
    now,
    sessionID,
  );
  if (!other) return;
  // it never rings there, but is found in the chat
  const missed = findCall(db, callID);
  if (missed) endCall(platform, missed, 'busy', 0);
  throw otherCall();
}

/** Whether a signal belongs to a registered call between these two; the invitation makes it ring. */
export function passesCallSignal(
  db: Db,
  { callID, senderID, receiverID, isInvite }: Parameters<HostPort['passesCallSignal']>[0],
): boolean {
  const call = findCall(db, callID);
  if (!call) return false;
  if (sideOf(call, senderID) === undefined || sideOf(call, receiverID) === undefined) return false;
  if (call.state === 'ended' && call.endedAt < Date.now() - LATE_SIGNAL_MS) return false;
  if (!isInvite) return true;
  if (call.callerID !== senderID || call.state !== 'ringing') return false;
  db.run('update registeredCalls set invitedAt = ? where callID = ? and invitedAt = 0', Date.now(), callID);
  return true;
}

/** The key to the media room, for the caller's session and the first one of the callee that asks: that one has the call. */
export function openRoom(db: Db, { userID, sessionID }: Session, callID: string): { side: CallSide; token: string } {
  const call = findCall(db, callID);
  const side = call && sideOf(call, userID);
  if (!call || !side || call.state === 'ended') throw notAllowed('There is no such call');
  const owner = side === 'caller' ? call.callerSession : call.calleeSession;
  if (!owner && call.invitedAt === 0) throw notAllowed('It does not ring yet');
  if (owner && owner !== sessionID) throw new Refusal(20605, 'Another device has this call');
  const token = newToken();
  db.transact(() => {
    db.run(
      `update registeredCalls set ${side}Token = ?, ${side}Session = ? where callID = ?`,
      tokenHash(token),
      sessionID,
      callID,
    );
    if (side === 'callee') {
      db.run(
        "update registeredCalls set state = 'answered', answeredAt = ? where callID = ? and state = 'ringing'",
        Date.now(),
        callID,
      );
    }
  });
  return { side, token };
}

/** Whose room a token opens, while the call lasts. */
export function roomOf(db: Db, token: string): { callID: string; side: CallSide } | undefined {
  const hash = tokenHash(token);
  const call = db.get<CallRow & { callerToken: string }>(
    "select * from registeredCalls where state != 'ended' and ? in (callerToken, calleeToken)",
    hash,
  );
  return call && { callID: call.callID, side: call.callerToken === hash ? 'caller' : 'callee' };
}

/** The first report of somebody in the call ends it. */
export function finishCall(
  platform: Platform,
  { userID, sessionID }: Session,
  callID: string,
  status: CallStatus,
  seconds: number,
) {
  const call = findCall(platform.db, callID);
  const side = call && sideOf(call, userID);
  if (!call || !side) throw notAllowed('There is no such call');
  // Devices that only rang do not end what goes on at another one.
  const owner = side === 'caller' ? call.callerSession : call.calleeSession;
  if (call.state === 'ended' || (owner && owner !== sessionID)) return;
  const wasAnswered = call.state === 'answered';
  const told = status === 'ended' && !wasAnswered ? 'cancelled' : status;
  endCall(platform, call, told, Math.min(seconds, secondsSince(call.answeredAt)));
}

/** The two have met in the room, or one has left it. */
export function markTogether(db: Db, callID: string, areTogether: boolean): void {
  if (areTogether) db.run('update registeredCalls set apartSince = 0 where callID = ?', callID);
  else db.run('update registeredCalls set apartSince = ? where callID = ? and apartSince = 0', Date.now(), callID);
}

/** Whoever was in a room when the server stopped comes back or has gone. */
export const partEverybody = (db: Db) =>
  db.run("update registeredCalls set apartSince = ? where state != 'ended' and apartSince = 0", Date.now());

/** The caller's page has closed: nobody shall answer a call without a caller. */
export function stopRinging(platform: Platform, callID: string): void {
  const call = findCall(platform.db, callID);
  if (call?.state === 'ringing') endCall(platform, call, 'cancelled', 0);
}

/** Ends what nobody has reported: calls in which the two never met, and those whose phones have vanished. */
export function endAbandonedCalls(platform: Platform, isAttended: (callID: string) => boolean) {
  const { db, settings } = platform;
  const now = Date.now();
  for (const call of db.all<CallRow>("select * from registeredCalls where state != 'ended'")) {
    const { state, startedAt, answeredAt, apartSince } = call;
    const hasMet = apartSince !== startedAt;
    // a media server does not tell who is in its rooms: older apps do not either
    const isKnown = !settings.mediaServer || hasMet || isAttended(call.callID);
    if ((state === 'ringing' || (isKnown && !hasMet)) && startedAt < now - settings.callRingMs) {
      endCall(platform, call, 'missed', 0);
    } else if (isKnown && hasMet && apartSince > 0 && apartSince < now - settings.callApartMs) {
      endCall(platform, call, 'ended', secondsSince(answeredAt, apartSince));
    } else if (startedAt < now - LONGEST_MS) {
      if (hasMet) endCall(platform, call, 'ended', secondsSince(answeredAt));
      else endCall(platform, call, 'missed', 0);
    }
  }
  db.run("delete from registeredCalls where state = 'ended' and endedAt < ?", now - KEPT_MS);
}
