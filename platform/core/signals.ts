import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';

const CALL_SIGNALS = new Set(['200', '201', '202', '203', '204', '206']);

/** An invitation, answer or end of a call: never listed and never stored. */
export function isCallSignal(message: Pick<ImMessage, 'contentType' | 'customElem'>): boolean {
  if (message.contentType !== CHAT_CONTENT_TYPES.custom || !message.customElem) return false;
  try {
    return CALL_SIGNALS.has(String(JSON.parse(message.customElem.data)?.customType));
  } catch {
    return false;
  }
}
