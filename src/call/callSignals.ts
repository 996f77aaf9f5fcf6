import { fieldsOf, isRecord, textOf } from '@/base/records';
import { IMSDK } from '@/im/imsdk';
import type { ImMessage } from '@/im/types';
import { customPayloadOf } from '@/messages/customPayload';
import { CALL_SIGNAL_KINDS, CALL_SIGNAL_TYPES, CUSTOM_MESSAGE_TYPE, isCallEndingSignal } from '@/messages/customTypes';
import { getRtcToken, postCallFinish, postCallStart } from './callApi';
import type { CallEvent, CallSignal, PlainEventType } from './callEvents';
import type { CallMediaType } from './callState';

export const CALL_INVITE_TIMEOUT_SECONDS = 60;
const CALL_SESSION_TYPE_SINGLE = 1;
const REMEMBERED_IDS = 256;

/** Every signal of a call carries the same one; the field order is part of the format. */
export interface CallInvitation {
  inviterUserID: string;
  inviteeUserIDList: string[];
  groupID: string;
  /** the call's ID */
  roomID: string;
  timeout: number;
  mediaType: CallMediaType;
  sessionType: number;
  platformID: number;
}

interface InvitationFacts {
  inviterUserID: string;
  inviteeUserID: string;
  roomID: string;
  mediaType: CallMediaType;
  platformID: number;
}

export const buildCallInvitation = ({
  inviterUserID,
  inviteeUserID,
  roomID,
  mediaType,
  platformID,
}: InvitationFacts): CallInvitation => ({
  inviterUserID,
  inviteeUserIDList: [inviteeUserID],
  groupID: '',
  roomID,
  timeout: CALL_INVITE_TIMEOUT_SECONDS,
  mediaType,
  sessionType: CALL_SESSION_TYPE_SINGLE,
  platformID,
});

export const encodeCallSignal = (signal: CallSignal, invitation: CallInvitation): string =>
  JSON.stringify({ customType: CALL_SIGNAL_TYPES[signal], data: invitation });

/** To whom a signal goes. */
export function signalPeerOf(
  signal: CallSignal,
  { inviterUserID, inviteeUserIDList: [invitee = ''] }: CallInvitation,
  selfUserID: string,
): string {
  if (signal === 'invite') return invitee;
  if (signal === 'accept' || signal === 'busy') return inviterUserID;
  return inviterUserID === selfUserID ? invitee : inviterUserID;
}

/** The value, or the default where there is none; undefined when it is of another type. */
const optional = <T>(value: unknown, fallback: T, isValid: (value: unknown) => boolean): T | undefined =>
  value === undefined || value === null ? fallback : isValid(value) ? (value as T) : undefined;
const isText = (value: unknown) => typeof value === 'string';
const isTextList = (value: unknown) => Array.isArray(value) && value.every(isText);

export function parseCallInvitation(value: unknown): CallInvitation | null {
  if (!isRecord(value)) return null;
  const { roomID, inviterUserID } = value;
  const inviteeUserIDList = optional<string[]>(value.inviteeUserIDList, [], isTextList);
  const timeout = optional(value.timeout, CALL_INVITE_TIMEOUT_SECONDS, Number.isInteger);
  const sessionType = optional(value.sessionType, 0, Number.isInteger);
  const platformID = optional(value.platformID, 0, Number.isInteger);
  const groupID = optional<string>(value.groupID, '', isText);
  const mediaType = optional<string>(value.mediaType, '', isText);
  if (typeof roomID !== 'string' || !roomID || typeof inviterUserID !== 'string') return null;
  if (inviteeUserIDList === undefined || timeout === undefined || sessionType === undefined) return null;
  if (platformID === undefined || groupID === undefined || mediaType === undefined) return null;
  return {
    inviterUserID,
    inviteeUserIDList,
    groupID,
    roomID,
    timeout,
    mediaType: mediaType === 'audio' ? 'audio' : 'video',
    sessionType,
    platformID,
  };
}

type ReadSignal =
  { type: 'record'; callId: string; status: string } | { type: 'signal'; kind: CallSignal; invitation: CallInvitation };

/** null for every message that is neither a call signal nor the server's record of a call. */
export function parseCallSignal(message: ImMessage): ReadSignal | null {
  const { customType, data } = customPayloadOf(message);
  if (typeof customType !== 'number') return null;
  if (customType === CUSTOM_MESSAGE_TYPE.CallRecord) {
    const { callId, status } = fieldsOf(data);
    return typeof callId === 'string' && callId ? { type: 'record', callId, status: textOf(status) } : null;
  }
  const kind = CALL_SIGNAL_KINDS[customType];
  const invitation = kind && parseCallInvitation(data);
  return invitation ? { type: 'signal', kind, invitation } : null;
}

/** Remembers the latest IDs only. */
class BoundedIdSet {
  private readonly ids = new Set<string>();

  constructor(private readonly capacity = REMEMBERED_IDS) {}

  add(id: string): void {
    if (!id || this.ids.has(id)) return;
    const [oldest] = this.ids;
    if (this.ids.size >= this.capacity && oldest !== undefined) this.ids.delete(oldest);
    this.ids.add(id);
  }

  has = (id: string): boolean => this.ids.has(id);
}

/** Calls that ring no more: answered, declined, over, or ringing already. */
class SettledCallSet extends BoundedIdSet {
  remember = (id: string): void => this.add(id);

  /** false when the call is settled; else it may ring, once. */
  acceptInvite(id: string): boolean {
    if (this.has(id)) return false;
    this.add(id);
    return true;
  }
}

interface CallMemory {
  settled: SettledCallSet;
  /** message IDs of signals that have done their work: some arrive twice */
  dispatched: BoundedIdSet;
}

export const createCallDedupe = (): CallMemory => ({ settled: new SettledCallSet(), dispatched: new BoundedIdSet() });

const CALL_PEER_EVENTS = {
  accept: 'peerAccepted',
  reject: 'peerRejected',
  cancel: 'peerCancelled',
  hangUp: 'peerHangUp',
  busy: 'peerBusy',
} as const;

/** How the server has ended a call that one made: the other side's own signal was lost, or never came. */
const OWN_CALL_ENDS: Record<string, PlainEventType> = {
  rejected: 'peerRejected',
  busy: 'peerBusy',
  missed: 'ringTimeout',
  cancelled: 'cancel',
};

interface FoldedSignals {
  /** the invitation that may ring */
  ringable: CallInvitation | null;
  /** further ones, to be answered with "busy" */
  busy: CallInvitation[];
  /** for the current call */
  events: CallEvent[];
}

interface FoldContext {
  selfUserID: string;
  currentCallId: string | undefined;
  memory: CallMemory;
}

/** What a batch of received messages means for calls. */
export function foldCallSignals(
  messages: ImMessage[],
  { selfUserID, currentCallId, memory: { settled, dispatched } }: FoldContext,
): FoldedSignals {
  const folded: FoldedSignals = { ringable: null, busy: [], events: [] };
  const signals = messages.flatMap((message) => {
    const signal = parseCallSignal(message);
    return signal ? [{ message, signal }] : [];
  });

  // First what is over, so that an invitation that comes together with its end does not ring.
  for (const { signal } of signals) {
    if (signal.type === 'record') settled.remember(signal.callId);
    else if (isCallEndingSignal(signal.kind)) settled.remember(signal.invitation.roomID);
  }

  for (const { message, signal } of signals) {
    const isOwn = message.sendID === selfUserID;
    if (signal.type === 'record') {
      const type = isOwn ? OWN_CALL_ENDS[signal.status] : 'peerCancelled';
      if (type && signal.callId === currentCallId) folded.events.push({ type });
      continue;
    }
    if (dispatched.has(message.clientMsgID)) continue;
    dispatched.add(message.clientMsgID);

    const { kind, invitation } = signal;
    const isCurrent = invitation.roomID === currentCallId;
    if (isOwn) {
      if (isCurrent && (kind === 'accept' || kind === 'reject')) {
        folded.events.push({ type: 'handledElsewhere', accepted: kind === 'accept' });
      }
    } else if (kind !== 'invite') {
      if (isCurrent) folded.events.push({ type: CALL_PEER_EVENTS[kind] });
    } else if (invitation.sessionType === CALL_SESSION_TYPE_SINGLE && settled.acceptInvite(invitation.roomID)) {
      if (folded.ringable) folded.busy.push(invitation);
      else folded.ringable = invitation;
    }
  }
  return folded;
}

/** How every call speaks to the server and to the other side. Refusals reject with their `errCode`. */
export const callSignaling = {
  registerCall: postCallStart,
  reportFinish: postCallFinish,
  getToken: getRtcToken,
  async send(signal: CallSignal, invitation: CallInvitation, recvID: string): Promise<void> {
    const { data: message } = await IMSDK.createCustomMessage({
      data: encodeCallSignal(signal, invitation),
      extension: '',
      description: '',
    });
    await IMSDK.sendMessage({ recvID, groupID: '', message, isOnlineOnly: false });
  },
};
