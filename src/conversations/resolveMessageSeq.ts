/*
 * Finds the number the server gave a message, which an edit needs. A message that has none yet is
 * polled for in local storage, with growing pauses, until a number turns up, sending has failed or
 * the time is used up. Callers asking for the same message meanwhile share one poll.
 */
import { serverNow } from '@/base/serverClock';
import { delay } from '@/base/timers';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { updateStoredMessage } from '@/messages/useMessageStore';
import { readStoredMessage } from './readHistory';

/** `none`: the server has no copy; `syncing`: its number is still to come, so the person may try again shortly. */
type SeqResult = { status: 'ok'; seq: number } | { status: 'none' } | { status: 'syncing' };

/**
 * The pauses run 250, 375, 563, 844 and then 1000 ms each. A message that is never seen sending is
 * given up after 16 of them, about 14 seconds, as the next would pass 15.
 */
const FIRST_DELAY_MS = 250;
const DELAY_GROWTH = 1.5;
const DELAY_MAX_MS = 1000;
const TOTAL_BUDGET_MS = 60_000;
const NOT_SENDING_BUDGET_MS = 15_000;
const FRESH_MS = 300_000;

const pending = new Map<string, Promise<SeqResult>>();

async function readStoredCopy(conversationID: string, clientMsgID: string): Promise<ImMessage | undefined> {
  try {
    return await readStoredMessage(conversationID, clientMsgID);
  } catch (error) {
    console.warn('[messages] stored copy not readable', error);
    return undefined;
  }
}

async function pollSeq(conversationID: string, message: ImMessage): Promise<SeqResult> {
  const { clientMsgID } = message;
  const createdAt = message.sendTime || message.createTime || 0;
  // A message without any time counts as fresh.
  const isFresh = createdAt === 0 || serverNow() - createdAt <= FRESH_MS;
  let wait = FIRST_DELAY_MS;
  let waited = 0;
  let waitedNotSending = 0;
  let isKnown = false;
  for (;;) {
    const copy = await readStoredCopy(conversationID, clientMsgID);
    // Stays true once a copy was seen, even if a later read fails.
    isKnown ||= copy !== undefined;
    if (copy && copy.seq > 0) {
      updateStoredMessage({ clientMsgID, seq: copy.seq });
      return { status: 'ok', seq: copy.seq };
    }
    if (copy?.status === MESSAGE_STATUS.failed) return { status: 'none' };
    const pause = Math.min(Math.round(wait), DELAY_MAX_MS);
    const isSending = copy?.status === MESSAGE_STATUS.sending;
    const isOver = waited + pause > TOTAL_BUDGET_MS || (!isSending && waitedNotSending + pause > NOT_SENDING_BUDGET_MS);
    if (isOver) return { status: isKnown && isFresh ? 'syncing' : 'none' };
    await delay(pause);
    waited += pause;
    if (!isSending) waitedNotSending += pause;
    wait *= DELAY_GROWTH;
  }
}

/** The server's number of a message; waits for that of one which was sent a moment ago. */
export function resolveMessageSeq(conversationID: string, message: ImMessage): Promise<SeqResult> {
  if (message.seq > 0) return Promise.resolve({ status: 'ok', seq: message.seq });
  const key = `${conversationID}:${message.clientMsgID}`;
  const running = pending.get(key);
  if (running) return running;
  // Removed on success and failure alike, so a later call polls anew.
  const polling = pollSeq(conversationID, message).finally(() => pending.delete(key));
  pending.set(key, polling);
  return polling;
}
