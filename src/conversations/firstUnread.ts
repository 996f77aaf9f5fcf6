import { getImToken, getUserID } from '@/api/credentials';
import { postQuietly } from '@/api/quietPost';
import type { ImMessage } from '@/im/types';
import { countsAsUnread, type UnreadFacts } from '@/messages/unreadDivider';
import { readOlder } from './readHistory';

const READ_POSITION_TIMEOUT_MS = 3000;
const SCAN_PAGE = 200;
const SCAN_EXTRA = 50;
const SCAN_MAX = 5000;

interface ReadPositions {
  seqs?: Record<string, { hasReadSeq?: unknown }>;
}

/** Up to which message the user has read a conversation, on whatever device. */
export async function fetchHasReadSeq(conversationID: string): Promise<number> {
  const [token, userID] = [getImToken(), getUserID()];
  if (!token || !userID) throw new Error('im token missing');
  const { envelope } = await postQuietly<ReadPositions>('/im/msg/get_conversations_has_read_and_max_seq', {
    token,
    body: { userID, conversationIDs: [conversationID] },
    timeoutMs: READ_POSITION_TIMEOUT_MS,
  });
  if (envelope?.errCode !== 0) throw envelope ?? new Error('has_read_seq failed');
  const hasReadSeq = envelope.data?.seqs?.[conversationID]?.hasReadSeq;
  return typeof hasReadSeq === 'number' && hasReadSeq >= 0 ? hasReadSeq : 0;
}

/** The first unread message of a conversation, found by going back from its newest end. */
export async function findFirstUnread(
  conversationID: string,
  { readSeq, count }: UnreadFacts,
  selfUserID: string,
): Promise<ImMessage | undefined> {
  let candidate: ImMessage | undefined;
  let start = '';
  let scanned = 0;
  let size = Math.min(SCAN_MAX, Math.max(SCAN_PAGE, count + SCAN_EXTRA));
  while (scanned < SCAN_MAX) {
    const { messageList, isEnd } = await readOlder(conversationID, start, size);
    for (const message of [...messageList].reverse()) {
      const isRead = readSeq === null ? scanned >= count : message.seq > 0 && message.seq <= readSeq;
      if (isRead) return candidate;
      scanned += 1;
      const isNumbered = readSeq === null || message.seq > 0;
      if (isNumbered && countsAsUnread(message, selfUserID)) candidate = message;
    }
    const oldest = messageList[0];
    if (isEnd || !oldest) return candidate;
    start = oldest.clientMsgID;
    size = SCAN_PAGE;
  }
  return candidate;
}
