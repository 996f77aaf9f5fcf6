import { clamp } from '@/base/numbers';
import { parseRecord } from '@/base/records';
import type { ImMessage } from '@/im/types';
import type { ChatKind } from '@/messages/chatKind';

const MAX_SEGMENTS = 8;

/** Where a pinned message stands in its chat. */
interface PinPlace {
  messageID: string;
  messageSendTime?: number;
  messageSeq?: number;
}

/** Oldest message first. */
export const sortPins = <T extends PinPlace>(pins: readonly T[]): T[] =>
  [...pins].sort(
    (a, b) =>
      (a.messageSendTime ?? 0) - (b.messageSendTime ?? 0) ||
      (a.messageSeq ?? 0) - (b.messageSeq ?? 0) ||
      (a.messageID < b.messageID ? -1 : Number(a.messageID > b.messageID)),
  );

const clampIndex = (index: number, count: number) => clamp(index, 0, Math.max(count - 1, 0));

/** The next older pin; after the oldest comes the newest again. */
export function previousPinIndex(index: number, count: number): number {
  const shown = clampIndex(index, count);
  return shown === 0 ? Math.max(count - 1, 0) : shown - 1;
}

interface TextRef {
  key: string;
  values?: { v1: number };
}

/** Older pins say which one they are. */
export const pinnedBarTitleOf = (index: number, count: number): TextRef =>
  count <= 1 || index >= count - 1
    ? { key: 'pinnedBarTitle' }
    : { key: 'pinnedBarTitleIndexed', values: { v1: index + 1 } };

export const pinnedListTitle = (count: number): TextRef =>
  count === 1 ? { key: 'pinnedListTitleOne' } : { key: 'pinnedListTitle', values: { v1: count } };

/** The marks of the bar: one for each pin, or for each share of many. */
export function pinnedBarSegments(index: number, count: number): { segments: number; active: number } {
  const segments = clamp(count, 1, MAX_SEGMENTS);
  const active = count <= segments ? index : Math.floor((index * segments) / count);
  return { segments, active: clampIndex(active, segments) };
}

/** One line; in groups with who wrote it. */
export function pinPreviewText(pin: { isGroup: boolean; senderName: string; body: string }): string {
  const text = pin.body.replace(/\s*[\r\n]+\s*/g, ' ').trim();
  if (!pin.isGroup || !pin.senderName) return text;
  return text ? `${pin.senderName}: ${text}` : pin.senderName;
}

export interface PinChoice {
  /** 1: for everyone in the chat, 0: for oneself */
  pinType: 0 | 1;
  /** a line in the chat tells about it */
  notify: boolean;
}

/** What the box of the pin dialog stands for in each kind of chat. */
export function pinTypeFor(kind: ChatKind, checked: boolean): PinChoice {
  if (kind === 'group') return { pinType: 1, notify: checked };
  return kind === 'single' && checked ? { pinType: 1, notify: true } : { pinType: 0, notify: false };
}

/** The pinned message as the server kept it. */
export function parsePinnedMessage({ messageContent }: { messageContent: string }): ImMessage | undefined {
  const message = parseRecord(messageContent);
  return typeof message?.contentType === 'number' ? (message as unknown as ImMessage) : undefined;
}
