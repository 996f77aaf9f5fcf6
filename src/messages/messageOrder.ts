import { textOf } from '@/base/records';
import { latestMessageOf } from '@/im/latestMessage';
import { type ImConversation, type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { customTypeOf, isCallSignalMessage } from './customPayload';
import { CUSTOM_MESSAGE_TYPE } from './customTypes';
import { messageTypeEntryOf } from './registry';

const RECENTLY_DELETED_MAX = 2000;

// Order

const isAcknowledged = ({ seq = 0 }: ImMessage) => seq > 0;

const textOrder = (a: string, b: string) => (a === b ? 0 : a < b ? -1 : 1);

const byPlace = (a: ImMessage, b: ImMessage) =>
  a.seq - b.seq || (a.sendTime ?? 0) - (b.sendTime ?? 0) || textOrder(a.clientMsgID, b.clientMsgID);

const isSorted = (list: readonly ImMessage[], compare: (a: ImMessage, b: ImMessage) => number) =>
  list.every((message, index) => {
    const previous = list[index - 1];
    return !previous || compare(previous, message) <= 0;
  });

/** Puts the messages that the server has numbered in order among their own places; all others keep theirs. */
export function sortAcknowledged(list: ImMessage[]): ImMessage[] {
  const acknowledged = list.filter(isAcknowledged);
  if (isSorted(acknowledged, byPlace)) return list;
  const sorted = acknowledged.sort(byPlace).values();
  return list.map((message) => (isAcknowledged(message) ? (sorted.next().value ?? message) : message));
}

/** The order of a chat: as the server numbers them, failed ones where they were, those being sent last. */
export function normalizeMessageOrder(list: ImMessage[]): ImMessage[] {
  const placed = sortAcknowledged(list);
  const sending = placed.filter(({ status }) => status === MESSAGE_STATUS.sending);
  if (sending.length === 0) return placed;
  const bySendTime = (a: ImMessage, b: ImMessage) => (a.sendTime ?? 0) - (b.sendTime ?? 0);
  const areLast = placed.slice(-sending.length).every(({ status }) => status === MESSAGE_STATUS.sending);
  if (areLast && isSorted(sending, bySendTime)) return placed;
  return [...placed.filter(({ status }) => status !== MESSAGE_STATUS.sending), ...sending.sort(bySendTime)];
}

// What a chat lists

const SYNC_SIGNALS: readonly unknown[] = [
  CUSTOM_MESSAGE_TYPE.PinUpdate,
  CUSTOM_MESSAGE_TYPE.DraftUpdate,
  CUSTOM_MESSAGE_TYPE.MomentsNotifyNew,
  CUSTOM_MESSAGE_TYPE.MomentsNotifyRead,
];

const isHiddenMessage = (message: ImMessage): boolean =>
  SYNC_SIGNALS.includes(customTypeOf(message)) ||
  isCallSignalMessage(message) ||
  (messageTypeEntryOf(message).hiddenWhen?.(message) ?? false);

/** Oldest first. A page that was asked for before the deletion may still bring such a message. */
const recentlyDeleted = new Set<string>();

export function noteDeletedMessage(clientMsgID: string): void {
  recentlyDeleted.delete(clientMsgID);
  recentlyDeleted.add(clientMsgID);
  for (const oldest of recentlyDeleted) {
    if (recentlyDeleted.size <= RECENTLY_DELETED_MAX) break;
    recentlyDeleted.delete(oldest);
  }
}

export const isDeletedMessage = (clientMsgID: string): boolean => recentlyDeleted.has(clientMsgID);

export const isListableMessage = (message: ImMessage): boolean =>
  !isHiddenMessage(message) && !isDeletedMessage(message.clientMsgID);

/** The message that a conversation's list ends with; '' when that cannot be told. */
export function latestMessageIDOf(conversation: Pick<ImConversation, 'latestMsg'>): string {
  const message = latestMessageOf(conversation);
  return message && !isHiddenMessage(message) ? textOf(message.clientMsgID) : '';
}

// The same message twice

/** The incoming messages that are neither listed nor named twice. */
export function newMessagesOnly(list: readonly ImMessage[], incoming: readonly ImMessage[]): ImMessage[] {
  const clientIDs = new Set<string>();
  const serverIDs = new Set<string>();
  const note = ({ clientMsgID, serverMsgID }: ImMessage) => {
    clientIDs.add(clientMsgID);
    if (serverMsgID) serverIDs.add(serverMsgID);
  };
  list.forEach(note);
  return incoming.filter((message) => {
    if (clientIDs.has(message.clientMsgID) || serverIDs.has(message.serverMsgID)) return false;
    note(message);
    return true;
  });
}

/** One message for each ID: where the first stood, with what the last holds. */
export function dedupeByClientMsgID(list: ImMessage[]): ImMessage[] {
  const latest = new Map(list.map((message) => [message.clientMsgID, message]));
  const placed = new Set<string>();
  const deduped = list.flatMap((message) => {
    const { clientMsgID } = message;
    if (!clientMsgID) return message;
    if (placed.has(clientMsgID)) return [];
    placed.add(clientMsgID);
    return latest.get(clientMsgID) ?? message;
  });
  return deduped.length === list.length ? list : deduped;
}
