import { dayNumber } from '@/format/timeTexts';
import type { ImMessage } from '@/im/types';

/** A message this long after the one under the last time gets a time of its own. */
const TIME_DIVIDER_GAP_MS = 300_000;

/** A bubble can stand in a run of its sender's, a card stands alone, a line was written by nobody. */
export type RowKind = 'bubble' | 'card' | 'line';

/** How a row looks because of its neighbours. */
export interface RowLayout {
  /** the time stands above it */
  divider: boolean;
  /** the first of a run of one sender */
  head: boolean;
  /** the last of it */
  tail: boolean;
  /** the message before it, by which this was decided */
  previousID: string;
}

export type ListLayout = ReadonlyMap<string, RowLayout>;

const isSameLayout = (a: RowLayout, b: RowLayout) =>
  a.divider === b.divider && a.head === b.head && a.tail === b.tail && a.previousID === b.previousID;

/**
 * The layout of all messages, oldest first. Rows whose neighbours stay the same keep their times: an older page
 * begins the count somewhere else, and the times between the messages on the screen would change places.
 */
export function layoutMessages(
  messages: readonly ImMessage[],
  kindOf: (message: ImMessage) => RowKind,
  known: ListLayout = new Map(),
): ListLayout {
  const layout = new Map<string, RowLayout>();
  const kinds = messages.map(kindOf);
  const dividers: boolean[] = [];
  let dividerTime = Number.NEGATIVE_INFINITY;
  for (const [index, { clientMsgID, sendTime }] of messages.entries()) {
    const previousID = messages[index - 1]?.clientMsgID ?? '';
    const before = known.get(clientMsgID);
    // lines that follow each other on one day share one time
    const isAmongLines =
      kinds[index] === 'line' &&
      kinds[index - 1] === 'line' &&
      dayNumber(sendTime) === dayNumber(messages[index - 1]?.sendTime);
    const isDue = !isAmongLines && sendTime - dividerTime > TIME_DIVIDER_GAP_MS;
    const isDivider = index === 0 || (before?.previousID === previousID ? before.divider : isDue);
    dividers.push(isDivider);
    if (isDivider) dividerTime = sendTime;
  }
  const joinsNext = (index: number) =>
    kinds[index] === 'bubble' &&
    kinds[index + 1] === 'bubble' &&
    !dividers[index + 1] &&
    messages[index]?.sendID === messages[index + 1]?.sendID;

  for (const [index, { clientMsgID }] of messages.entries()) {
    const row: RowLayout = {
      divider: dividers[index] ?? false,
      head: index === 0 || !joinsNext(index - 1),
      tail: index === messages.length - 1 || !joinsNext(index),
      previousID: messages[index - 1]?.clientMsgID ?? '',
    };
    const before = known.get(clientMsgID);
    layout.set(clientMsgID, before && isSameLayout(before, row) ? before : row);
  }
  return layout;
}

/** The same when nothing but `count` older messages came: below the row that was the oldest, nothing changes. */
export function layoutOlder(
  messages: readonly ImMessage[],
  count: number,
  kindOf: (message: ImMessage) => RowKind,
  known: ListLayout,
): ListLayout {
  const changed = layoutMessages(messages.slice(0, count + 2), kindOf, known);
  return new Map([...known, ...[...changed].slice(0, count + 1)]);
}
