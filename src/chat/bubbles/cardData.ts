import { textOf } from '@/base/records';
import { formatClockDuration } from '@/format/duration';
import { isBlankName } from '@/format/text';
import { tMobile } from '@/i18n/i18n';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { customPayloadData } from '@/messages/customPayload';
import { isMissedCallStatus } from '@/messages/missedCall';
import { senderDisplayName } from '@/messages/senderName';

/* What the cards show. Everything in a message comes from a peer: what should be a text may be anything. */

interface ContactCardData {
  userID: string;
  nickname: string;
  faceURL: string;
}

export function contactCardOf(message: ImMessage): ContactCardData {
  const isPlainCard = message.contentType === CHAT_CONTENT_TYPES.card;
  const card: Partial<Record<keyof ContactCardData, unknown>> = isPlainCard
    ? (message.cardElem ?? {})
    : customPayloadData(message);
  return { userID: textOf(card.userID), nickname: textOf(card.nickname), faceURL: textOf(card.faceURL) };
}

export interface GroupInviteData {
  token: string;
  groupName: string;
  faceURL: string;
}

/** Nothing without a token: it would lead nowhere. */
export function groupInviteOf(message: ImMessage): GroupInviteData | undefined {
  const { token, groupName, faceURL } = customPayloadData(message);
  if (!textOf(token)) return undefined;
  return { token: textOf(token), groupName: textOf(groupName).trim(), faceURL: textOf(faceURL) };
}

// Calls

export interface CallRecord {
  isVideo: boolean;
  direction: 'outgoing' | 'incoming' | 'missed';
  /** how it ended */
  outcome: string;
}

const CALL_OUTCOME_KEYS: Record<string, { own: string; other: string }> = {
  rejected: { own: 'uirChatCallPeerDeclined', other: 'uirChatCallRejected' },
  cancelled: { own: 'uirChatCallCancelled', other: 'uirChatCallPeerCancelled' },
  missed: { own: 'uirChatCallPeerNoAnswer', other: 'uirChatCallMissed' },
  busy: { own: 'uirChatCallPeerBusy', other: 'uirChatCallBusy' },
};

export function callRecordOf(message: ImMessage, isSelf: boolean): CallRecord {
  const { mediaType, status, duration } = customPayloadData(message);
  const ending = textOf(status) || 'ended';
  const keys = Object.hasOwn(CALL_OUTCOME_KEYS, ending) ? CALL_OUTCOME_KEYS[ending] : undefined;
  const outcome = () => {
    if (ending === 'ended') {
      return tMobile('uirChatCallDuration', { v1: formatClockDuration(Number(duration) || 0) });
    }
    return tMobile(keys?.[isSelf ? 'own' : 'other'] ?? 'uirCallEnded');
  };
  const direction = isSelf ? 'outgoing' : isMissedCallStatus(ending) ? 'missed' : 'incoming';
  return { isVideo: mediaType === 'video', direction, outcome: outcome() };
}

// Merged messages

const isMessage = (value: unknown): value is ImMessage =>
  typeof value === 'object' && value !== null && 'contentType' in value && typeof value.contentType === 'number';

export function mergedMessagesOf({ mergeElem }: ImMessage): ImMessage[] {
  const messages: unknown = mergeElem?.multiMessage;
  return Array.isArray(messages) ? messages.filter(isMessage) : [];
}

export const sendersOf = (messages: readonly ImMessage[]) => messages.map(({ sendID }) => ({ userID: textOf(sendID) }));

export const mergedCountOf = (message: ImMessage): number =>
  Number(message.mergeElem?.count) || mergedMessagesOf(message).length;

/** What the sender wrote down of the messages, for a card that brings none. */
export function mergedAbstractOf({ mergeElem }: ImMessage): string[] {
  const lines: unknown = mergeElem?.abstractList;
  return Array.isArray(lines) ? lines.filter((line) => typeof line === 'string') : [];
}

/** Names those who wrote, when they are one or two and no group. */
export function mergeTitleOf(message: ImMessage, nameOf = senderDisplayName): string {
  const messages = mergedMessagesOf(message);
  if (messages.every(({ groupID }) => !groupID)) {
    const names = [...new Set(messages.map(nameOf).filter((name) => !isBlankName(name)))];
    if (names.length === 1) return tMobile('uirChatMergeTitleSingle', { v1: names[0] });
    if (names.length === 2) return tMobile('uirChatMergeTitlePair', { v1: names[0], v2: names[1] });
  }
  return textOf(message.mergeElem?.title) || tMobile('uirChatMergeForwardCard');
}
