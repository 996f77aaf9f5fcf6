import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { CALL_SIGNAL_TYPES } from '@/messages/customTypes';

const CALL_SIGNALS = new Set(Object.values(CALL_SIGNAL_TYPES).map(String));

/** An invitation, answer or end of a call: never listed and never stored. */
export function isCallSignal(message: Pick<ImMessage, 'contentType' | 'customElem'>): boolean {
  if (message.contentType !== CHAT_CONTENT_TYPES.custom || !message.customElem) return false;
  try {
    return CALL_SIGNALS.has(String(JSON.parse(message.customElem.data)?.customType));
  } catch {
    return false;
  }
}
