import { isRecord, type JsonRecord, parseRecord } from '@/base/records';
import { CHAT_CONTENT_TYPES, type CustomElem, type ImMessage } from '@/im/types';
import { CALL_SIGNAL_KINDS, CUSTOM_MESSAGE_TYPE } from './customTypes';

/** The JSON of a custom message; whatever else it holds depends on the type. */
interface CustomMessagePayload extends JsonRecord {
  customType?: number | string;
  data?: unknown;
}

/** Lists ask for the type of every message whenever they change; a payload may hold a whole wrapped message. */
const parsed = new WeakMap<CustomElem, { data: string; payload: CustomMessagePayload | undefined }>();

function payloadOf({ contentType, customElem }: ImMessage): CustomMessagePayload | undefined {
  if (contentType !== CHAT_CONTENT_TYPES.custom || !isRecord(customElem)) return undefined;
  const known = parsed.get(customElem);
  if (known && known.data === customElem.data) return known.payload;
  const payload: CustomMessagePayload | undefined = parseRecord(customElem.data);
  parsed.set(customElem, { data: customElem.data, payload });
  return payload;
}

/** The payload as an object, empty when there is none that can be read. */
export const customPayloadOf = (message: ImMessage): CustomMessagePayload => payloadOf(message) ?? {};

/** The members that the custom type defines, empty when there are none. */
export function customPayloadData(message: ImMessage): JsonRecord {
  const data = payloadOf(message)?.data;
  return isRecord(data) ? data : {};
}

/** As stored: the text "902" is no sticker for those who compare with the number. */
export const customTypeOf = (message: ImMessage): number | string | undefined =>
  payloadOf(message)?.customType ?? undefined;

/**
 * The message that somebody saved for himself, without its wrappers. A wrapper that comes from anybody else is none:
 * its sender could put any words into any mouth.
 */
export function collectedOriginalOf(message: ImMessage): ImMessage | undefined {
  const { sendID, recvID } = message;
  if (!sendID || sendID !== recvID) return undefined;
  const payload = payloadOf(message);
  if (payload?.customType !== CUSTOM_MESSAGE_TYPE.Collected || !isRecord(payload.originalMsg)) return undefined;
  const original = payload.originalMsg as unknown as ImMessage;
  return collectedOriginalOf(original) ?? original;
}

/** What a call signal says; null for every other message, the record of a call included. */
function callSignalOf(message: ImMessage): { customType: number; invite: unknown } | null {
  const { customType, data } = customPayloadOf(message);
  return typeof customType === 'number' && CALL_SIGNAL_KINDS[customType] ? { customType, invite: data } : null;
}

export const isCallSignalMessage = (message: ImMessage): boolean => callSignalOf(message) !== null;
