/*
 * Reads custom messages and decides by their type who may post them and what may be forwarded.
 * checkForwarded walks through merged and collected messages: custom elements go to
 * checkForwardedCustom, which calls back for the message that a collected one holds, and each
 * level passes readInner first. The verdict is given by throwing ImError, so a plain return means
 * that the message may go on.
 */
import { parseRecord } from '@/base/records';
import { CHAT_CONTENT_TYPES, FIRST_NOTICE_TYPE, type ImMessage } from '@/im/types';
import { CALL_SIGNAL_TYPES, CUSTOM_MESSAGE_TYPE as TYPE } from '@/messages/customTypes';
import { CODE } from './codes';
import { ImError } from './imError';

/**
 * The outermost message has depth 0, so depth 40 is still read and depth 41 is refused in
 * readInner. This bounds the recursion for deeply nested input.
 */
const DEPTH_LIMIT = 40;
/**
 * Refused in forwarded content even to oneself, although clients may post a GroupInviteCard
 * directly.
 */
const MONEY_AND_INVITATIONS = [TYPE.RedPacket, TYPE.Transfer, TYPE.GroupInviteCard];
const FORWARDABLE = [TYPE.Collected, TYPE.Sticker, TYPE.PersonalCard];
/** The app obeys or trusts all other types unseen: only the server may post them. */
const FROM_CLIENTS = [...Object.values(CALL_SIGNAL_TYPES), ...FORWARDABLE, TYPE.GroupInviteCard];

export interface CustomPayload {
  /** as text: the app reads "930" as 930 */
  type: string;
  payload: Record<string, unknown>;
}

export function parseCustom(data: string): CustomPayload | null {
  const payload = parseRecord(data);
  const type = payload?.customType;
  return payload && (typeof type === 'number' || typeof type === 'string') ? { type: String(type), payload } : null;
}

/**
 * Both sides are compared as text, so 930 and "930" match. Null matches no type.
 */
export const isOfType = (custom: CustomPayload | null, ...types: readonly (number | string)[]) =>
  types.some((type) => custom?.type === String(type));

export const isCallSignal = (custom: CustomPayload) => isOfType(custom, ...Object.values(CALL_SIGNAL_TYPES));

export const isForClients = (custom: CustomPayload) => isOfType(custom, ...FROM_CLIENTS);

interface Forwarding {
  /** what is collected goes to oneself and may be of nearly any kind */
  toSelf: boolean;
  byAdmin: boolean;
}

/** What a merged or collected message holds must be something that its sender could have forwarded. */
export function checkForwarded(message: unknown, forwarding: Forwarding, depth = 0): void {
  const { contentType, customElem, mergeElem } = readInner(message, depth);
  if (contentType === CHAT_CONTENT_TYPES.custom) checkForwardedCustom(customElem, forwarding, depth);
  if (contentType === CHAT_CONTENT_TYPES.merge && Array.isArray(mergeElem?.multiMessage)) {
    for (const item of mergeElem.multiMessage) checkForwarded(item, forwarding, depth + 1);
  }
  // Comes after the walk into the contents: for oneself voice messages and notices pass, but a
  // forbidden custom message further in has been refused by now.
  if (forwarding.toSelf) return;
  if (contentType === CHAT_CONTENT_TYPES.voice && !forwarding.byAdmin) refuse(CODE.voiceNotForwardable);
  if (contentType >= FIRST_NOTICE_TYPE) refuse(CODE.notForwardable);
}

function checkForwardedCustom(element: ImMessage['customElem'], forwarding: Forwarding, depth: number): void {
  const custom = typeof element?.data === 'string' ? parseCustom(element.data) : null;
  if (isOfType(custom, ...MONEY_AND_INVITATIONS)) refuse(CODE.notForwardable);
  // Data that cannot be parsed is null here and matches nothing: it is refused towards others and
  // passes to oneself.
  if (!forwarding.toSelf && !isOfType(custom, ...FORWARDABLE)) refuse(CODE.notForwardable);
  if (isOfType(custom, TYPE.Collected)) checkForwarded(custom?.payload.originalMsg, forwarding, depth + 1);
}

function readInner(message: unknown, depth: number): Partial<ImMessage> & { contentType: number } {
  const isMessage = typeof message === 'object' && message !== null && 'contentType' in message;
  if (!isMessage || typeof message.contentType !== 'number' || depth > DEPTH_LIMIT) {
    throw new ImError(CODE.badArgument, 'not a message');
  }
  return { ...message, contentType: message.contentType };
}

function refuse(code: number): never {
  throw new ImError(code, 'may not be forwarded');
}
