import { parseRecord } from '@/base/records';
import type { ImConversation, ImMessage } from './types';

/** The newest message of a conversation, which the core hands over as JSON text; nothing when it cannot be read. */
export function latestMessageOf(conversation: Partial<Pick<ImConversation, 'latestMsg'>> | undefined) {
  const message: unknown = parseRecord(conversation?.latestMsg);
  return message as ImMessage | undefined;
}
