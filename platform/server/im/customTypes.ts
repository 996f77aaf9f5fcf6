import { parseRecord } from '@/base/records';
import { CHAT_CONTENT_TYPES, FIRST_NOTICE_TYPE, type ImMessage } from '@/im/types';
import { CODE } from './codes';
import { ImError } from './imError';

const DEPTH_LIMIT = 40;
const CALL_SIGNALS = ['200', '201', '202', '203', '204', '206'];
const MONEY_AND_INVITATIONS = ['930', '931', 'group_invite_card'];
/** The app obeys or trusts all other types unseen: only the server may post them. */
const FROM_CLIENTS = [...CALL_SIGNALS, '300', '902', 'personal_card', 'group_invite_card'];
const FORWARDABLE = ['300', '902', 'personal_card'];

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

export const isCallSignal = ({ type }: CustomPayload) => CALL_SIGNALS.includes(type);

export const isForClients = ({ type }: CustomPayload) => FROM_CLIENTS.includes(type);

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
  if (forwarding.toSelf) return;
  if (contentType === CHAT_CONTENT_TYPES.voice && !forwarding.byAdmin) refuse(CODE.voiceNotForwardable);
  if (contentType >= FIRST_NOTICE_TYPE) refuse(CODE.notForwardable);
}

function checkForwardedCustom(element: ImMessage['customElem'], forwarding: Forwarding, depth: number): void {
  const custom = typeof element?.data === 'string' ? parseCustom(element.data) : null;
  const type = custom?.type ?? '';
  if (MONEY_AND_INVITATIONS.includes(type)) refuse(CODE.notForwardable);
  if (!forwarding.toSelf && !FORWARDABLE.includes(type)) refuse(CODE.notForwardable);
  if (type === '300') checkForwarded(custom?.payload.originalMsg, forwarding, depth + 1);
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
