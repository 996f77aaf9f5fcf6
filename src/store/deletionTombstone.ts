import { parseRecord } from '@/base/records';
import type { ImConversation } from '@/im/types';

/**
 * A deleted conversation carries the time of its then latest message in `ex`, which travels to the user's
 * other devices. It stays hidden there until a newer message comes.
 */
type Tombstoned = Pick<ImConversation, 'conversationID' | 'ex' | 'latestMsgSendTime'>;

const isTime = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value > 0;

export function isSoftDeleted({ ex, latestMsgSendTime }: Tombstoned): boolean {
  if (!ex?.includes('vrelDeletedAt')) return false;
  const vrelDeletedAt = parseRecord(ex)?.vrelDeletedAt;
  return isTime(vrelDeletedAt) && (latestMsgSendTime || 0) <= vrelDeletedAt;
}

interface TombstonePorts {
  setEx(conversationID: string, ex: string): Promise<unknown>;
  onError?(conversationID: string, error: unknown): void;
}

/** Gives whether the tombstone stands; a conversation without a message gets none. */
export async function writeDeletionTombstone(
  { conversationID, ex, latestMsgSendTime }: Tombstoned,
  { setEx, onError }: TombstonePorts,
): Promise<boolean> {
  if (!isTime(latestMsgSendTime)) return false;
  try {
    await setEx(conversationID, JSON.stringify({ ...parseRecord(ex), vrelDeletedAt: latestMsgSendTime }));
    return true;
  } catch (error) {
    onError?.(conversationID, error);
    return false;
  }
}
