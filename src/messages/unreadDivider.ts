import { parseRecord } from '@/base/records';
import { FIRST_NOTICE_TYPE, type ImMessage, NOTICE_TYPE } from '@/im/types';
import { customPayloadData, customTypeOf } from './customPayload';
import { CUSTOM_MESSAGE_TYPE } from './customTypes';

/** Messages that are loaded on each side of the first unread one. */
export const HISTORY_CONTEXT_COUNT = 20;
/** The largest first page of a chat. */
export const FIRST_PAGE_MAX = 200;

const isGroupNotice = ({ contentType }: ImMessage) => contentType >= 1500 && contentType < 1600;

function isOwnMessage(message: ImMessage, selfUserID: string): boolean {
  if (!selfUserID) return false;
  if (message.sendID === selfUserID) return true;
  if (!isGroupNotice(message)) return false;
  const opUser = parseRecord(message.notificationElem?.detail)?.opUser as { userID?: string } | null | undefined;
  return opUser?.userID === selfUserID;
}

/** The record of a call that was answered or declined: whoever did so knows of it, and the server counts it as read. */
export const isKnownCall = (message: ImMessage) =>
  customTypeOf(message) === CUSTOM_MESSAGE_TYPE.CallRecord &&
  ['ended', 'rejected'].includes(String(customPayloadData(message).status));

export const countsAsUnread = (message: ImMessage, selfUserID: string): boolean =>
  !isOwnMessage(message, selfUserID) &&
  !isKnownCall(message) &&
  ((message.contentType ?? 0) < FIRST_NOTICE_TYPE || message.contentType === NOTICE_TYPE.official);

/** So many are unread that the first of them does not fit into a first page. */
export const needsAnchoredUnread = (count: number): boolean =>
  count > 0 && count + HISTORY_CONTEXT_COUNT > FIRST_PAGE_MAX;

export interface UnreadFacts {
  /** up to which message the user has read; null when that is not known */
  readSeq: number | null;
  count: number;
}

/** The first unread message of a list, before which the divider stands; '' when there is none. */
export function unreadDividerOf(
  list: readonly ImMessage[],
  { readSeq, count }: UnreadFacts,
  selfUserID: string,
): string {
  const start = readSeq === null ? Math.max(0, list.length - count) : 0;
  if (readSeq === null && count <= 0) return '';
  const first = list
    .slice(start)
    .find((message) => (readSeq === null || message.seq > readSeq) && countsAsUnread(message, selfUserID));
  return first?.clientMsgID ?? '';
}
