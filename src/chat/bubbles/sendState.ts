/*
 * Decides whether a message is shown as sending, failed, sent or read. A message is first reduced
 * to plain facts, among them whether its time for sending has run out, and a pure function then
 * picks the state from these. The hook adds the redraw at the moment the time is over, since
 * nothing in the message itself changes then.
 */
import { serverNow } from '@/base/serverClock';
import { sendingSinceOf } from '@/conversations/sendPrepared';
import { type ImMessage, MESSAGE_STATUS, SESSION_TYPE } from '@/im/types';
import { useRedrawAt } from '@/ui/useRedrawAt';

/** A message that has been on its way for so long counts as failed. */
const SENDING_TIMEOUT_MS = 30_000;

export interface SendState {
  state: 'sending' | 'failed' | 'sent' | 'read';
  /** how many of a group have read it, while some have not */
  groupReadCount: number | null;
}

interface SendFacts {
  status: 'sending' | 'failed' | 'sent';
  isGroup: boolean;
  /** written to oneself */
  isSelfChat: boolean;
  isRead: boolean;
  groupHasRead?: number;
  groupUnread?: number;
}

/**
 * The order of the checks matters: an unsent message is never "read", and one to oneself stays
 * "sent" even when it is marked as read.
 */
export function sendStateOf(facts: SendFacts): SendState {
  const { status, isGroup, isSelfChat, isRead, groupHasRead = 0, groupUnread = 0 } = facts;
  if (status !== 'sent') return { state: status, groupReadCount: null };
  if (isSelfChat) return { state: 'sent', groupReadCount: null };
  if (!isGroup) return { state: isRead ? 'read' : 'sent', groupReadCount: null };
  // Both counts are 0 when nothing is known about the group, and that must not pass for "all have
  // read it".
  if (groupHasRead + groupUnread > 0 && groupUnread === 0) return { state: 'read', groupReadCount: null };
  return { state: 'sent', groupReadCount: groupHasRead || null };
}

/**
 * Any status other than sending or failed counts as sent, a missing one too.
 */
const statusNameOf = ({ status }: ImMessage) =>
  status === MESSAGE_STATUS.sending ? 'sending' : status === MESSAGE_STATUS.failed ? 'failed' : 'sent';

interface SendClock {
  selfUserID: string;
  /** when the current attempt began; the message's creation when absent */
  sendingSince?: number;
  nowMs?: number;
}

/**
 * Zero or less means the time is over. Without a start or a creation time it counts from 0, so the
 * message has long timed out.
 */
const leftToSend = ({ createTime }: ImMessage, { sendingSince = createTime || 0, nowMs = Date.now() }: SendClock) =>
  SENDING_TIMEOUT_MS - (nowMs - sendingSince);

export function messageSendState(message: ImMessage, clock: SendClock): SendState {
  const { sendID, recvID, sessionType, isRead, attachedInfoElem } = message;
  const name = statusNameOf(message);
  // The timeout only changes what is shown; the status of the message stays as it is.
  return sendStateOf({
    status: name === 'sending' && leftToSend(message, clock) <= 0 ? 'failed' : name,
    isGroup: Boolean(sessionType) && sessionType !== SESSION_TYPE.single,
    isSelfChat: sendID === clock.selfUserID && recvID === clock.selfUserID,
    isRead: isRead || (attachedInfoElem?.hasReadTime ?? 0) > 0,
    groupHasRead: attachedInfoElem?.groupHasReadInfo?.hasReadCount,
    groupUnread: attachedInfoElem?.groupHasReadInfo?.unreadCount,
  });
}

/** Looks again by itself when the time for sending is over. */
export function useSendState(message: ImMessage, isSelf: boolean): SendState {
  // One's own message has oneself as sender, so the test for a chat with oneself comes down to
  // `recvID` being equal to `sendID`.
  const clock = { selfUserID: isSelf ? message.sendID : '', sendingSince: sendingSinceOf(message) };
  const left = isSelf && message.status === MESSAGE_STATUS.sending ? leftToSend(message, clock) : 0;
  // The hook has to run on every render, so `undefined` stands for no redraw.
  useRedrawAt(left > 0 ? serverNow() + left : undefined);
  return messageSendState(message, clock);
}
