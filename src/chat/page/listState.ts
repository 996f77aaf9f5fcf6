/**
 * Which of the loaded messages are in the document, whether the list follows new ones, and where it has to go. The
 * stretch of rows grows while the reader comes near one of its ends, and shrinks again once the list rests.
 */
import type { ReadingPlace } from '@/diagnostics/preventiveRestore';
import type { ImMessage } from '@/im/types';

/** rows from `start` up to but without `end` */
export interface RowRange {
  start: number;
  end: number;
}

/** Where the list has to go: to its newest end, or to a row. Each wish is an object of its own. */
export type ListGoal = { to: 'newest' } | { to: 'unread' | 'message'; id: string };

/** A message that somebody looks for, by its row; `count` tells one search from the next. */
export interface SoughtMessage {
  id: string;
  count: number;
}

export interface ListState {
  messages: readonly ImMessage[];
  /** the rows in the document */
  range: RowRange;
  isAtBottom: boolean;
  /** messages that came while the list was held at its newest end; they show once it rests */
  isWaiting: boolean;
  /** opened at the first unread message, and the newest ones are not loaded yet: pages on the way there bring no news */
  isWindow: boolean;
  /** what has arrived below while the reader was further up */
  newCount: number;
  /** the last wish, carried out or not */
  goal?: ListGoal;
  /** the first unread message and the search that were dealt with last */
  unreadID: string;
  soughtCount: number;
}

const BASE = 60;
const LEAST = 8;
const MOST = 240;
/** Rows at the newest end are cut back to the base above this. */
const TRIM_ABOVE = 120;
/** Small enough to be drawn between two frames of a flick. */
export const STEP = 20;
/** on each side of a message that was looked for */
const NEIGHBOURS = 40;
const EXTRA_ROWS = 3;
const DEFAULT_ROW_HEIGHT_PX = 40;
/** rows above the first unread message */
const UNREAD_LEAD_ROWS = 5;

const newestRange = (count: number): RowRange => ({ start: Math.max(0, count - BASE), end: count });

export const isAtTail = ({ messages, range }: ListState): boolean => range.end === messages.length;

/** New messages push the others up. */
export const isFollowing = (state: ListState): boolean => state.isAtBottom && !state.isWindow && isAtTail(state);

export interface ListFacts {
  /** oldest first */
  messages: readonly ImMessage[];
  selfID: string;
  hasMoreNew: boolean;
  /** the first unread message; '' = none */
  unreadID: string;
  sought?: SoughtMessage;
  /** when the page began anew and the list opens where somebody was reading */
  place?: ReadingPlace;
}

const indexOfMessage = (messages: readonly ImMessage[], id: string | undefined) =>
  messages.findLastIndex(({ clientMsgID }) => clientMsgID === id);

/** What is new below a message at which the list begins, not at the first unread one. */
function countNewBelow({ messages, selfID, hasMoreNew, unreadID, sought, place }: ListFacts): number {
  const start = sought ? indexOfMessage(messages, sought.id) : -1;
  if (start < 0) return 0;
  const unseenCount = place?.unseenCount ?? 0;
  // What came while the page began anew may be listed before anybody knows that it is unread.
  const first = messages.findIndex(({ clientMsgID, seq }) =>
    place ? seq > place.newestSeq : clientMsgID === unreadID,
  );
  // Where the list ends earlier, the chat itself counts the unread ones.
  if (first < 0 || hasMoreNew) return unseenCount;
  const below = messages.slice(Math.max(first, start + 1));
  return unseenCount + below.filter(({ sendID }) => sendID !== selfID).length;
}

/** Draws just enough rows for the first screen, or from a little before the first unread message on. */
export function openList(facts: ListFacts, screen: { height: number; rowHeight?: number }): ListState {
  const { messages, hasMoreNew, unreadID } = facts;
  const { height, rowHeight } = screen;
  const count = messages.length;
  const visible = rowHeight ? Math.ceil(height / rowHeight) + EXTRA_ROWS : Math.ceil(height / DEFAULT_ROW_HEIGHT_PX);
  const start = Math.max(0, count - Math.min(BASE, Math.max(LEAST, visible)));
  const unread = unreadID ? indexOfMessage(messages, unreadID) : -1;
  return {
    messages,
    range: { start: unread < 0 ? start : Math.min(start, Math.max(0, unread - UNREAD_LEAD_ROWS)), end: count },
    isAtBottom: !hasMoreNew,
    isWaiting: false,
    isWindow: hasMoreNew,
    newCount: countNewBelow(facts),
    goal: unread < 0 ? undefined : { to: 'unread', id: unreadID },
    unreadID,
    soughtCount: 0,
  };
}

/** The same rows in a list that has changed around them or lost some of them; nothing when it holds none of them. */
function carryRange({ messages: before, range }: ListState, messages: readonly ImMessage[]): RowRange | undefined {
  const placeOf = (row: ImMessage) => indexOfMessage(messages, row.clientMsgID);
  const kept = before.slice(range.start, range.end);
  const first = kept.find((row) => placeOf(row) >= 0);
  const last = kept.findLast((row) => placeOf(row) >= 0);
  if (!first || !last || placeOf(first) > placeOf(last)) return undefined;
  return { start: placeOf(first), end: placeOf(last) + 1 };
}

/** The list begins anew at the newest message. */
export const showNewest = (state: ListState): ListState => ({
  ...state,
  range: newestRange(state.messages.length),
  isAtBottom: true,
  isWaiting: false,
  newCount: 0,
  goal: { to: 'newest' },
});

/** A row comes into the document, with the neighbours that it takes to stand in the middle. */
function showRow(state: ListState, index: number, to: 'unread' | 'message'): ListState {
  const { messages, range } = state;
  const id = messages[index]?.clientMsgID;
  if (id === undefined) return state;
  const around = { start: Math.max(0, index - NEIGHBOURS), end: Math.min(messages.length, index + NEIGHBOURS + 1) };
  const isDrawn = index >= range.start && index < range.end;
  return {
    ...state,
    range: isDrawn ? { start: Math.min(range.start, around.start), end: range.end } : around,
    isAtBottom: false,
    isWaiting: false,
    goal: { to, id },
  };
}

/** Another stretch of the history has taken the place of the one that was shown. */
const showOther = (state: ListState, { messages, hasMoreNew }: ListFacts): ListState => ({
  ...(hasMoreNew ? state : showNewest(state)),
  messages,
  range: newestRange(messages.length),
  isAtBottom: !hasMoreNew,
  isWindow: hasMoreNew,
  isWaiting: false,
  newCount: 0,
});

/**
 * Takes over the messages as they are now: followed at the bottom, counted further up. Nothing is pushed up under a
 * finger, nor while the list moves: the reader may be on the way up already.
 */
function receiveMessages(state: ListState, facts: ListFacts, isHeld: boolean): ListState {
  const { messages, selfID, hasMoreNew } = facts;
  const isWindow = state.isWindow && hasMoreNew;
  if (messages === state.messages) return { ...state, isWindow };
  const range = carryRange(state, messages);
  if (!range) return showOther(state, facts);
  const next = { ...state, messages, isWindow, range };
  if (messages.at(-1)?.clientMsgID === state.messages.at(-1)?.clientMsgID) return next;

  // The newest ones may have been deleted: what is left is nothing new.
  const known = state.messages.findLast(({ clientMsgID }) => indexOfMessage(messages, clientMsgID) >= 0);
  const arrived = messages.slice(indexOfMessage(messages, known?.clientMsgID) + 1);
  const newCount = arrived.filter(({ sendID }) => sendID !== selfID).length;
  if (isHeld && isFollowing(state)) return { ...next, isWaiting: true, newCount };
  if (isFollowing(state)) {
    const range = { start: next.range.start, end: messages.length };
    const isLong = range.end - range.start > TRIM_ABOVE;
    return { ...next, range: isLong ? newestRange(messages.length) : range, goal: { to: 'newest' } };
  }
  // A page that was loaded on the way down is nothing new.
  const isCounted = state.isWaiting || !(state.isWindow || state.isAtBottom);
  return isCounted ? { ...next, newCount: state.newCount + newCount } : next;
}

/**
 * Whoever is at the newest end is led to the first of what he missed. A reader further up stays: the chip tells him.
 * What waits until the list rests comes first.
 */
function noteUnread(state: ListState, unreadID: string, isHeld: boolean): ListState {
  if (unreadID === state.unreadID || state.isWaiting) return state;
  const isLed = unreadID !== '' && isFollowing(state);
  if (isLed && isHeld) return { ...state, isWaiting: true };
  const next = { ...state, unreadID };
  return isLed ? showRow(next, indexOfMessage(state.messages, unreadID), 'unread') : next;
}

function noteSearch(state: ListState, { id, count }: SoughtMessage): ListState {
  if (count === state.soughtCount) return state;
  const next = { ...state, soughtCount: count };
  return count > 0 ? showRow(next, indexOfMessage(state.messages, id), 'message') : next;
}

const NO_SEARCH: SoughtMessage = { id: '', count: 0 };

/** Takes over what the chat knows now, and decides at once whether that is a reason to go somewhere. */
export function updateList(state: ListState, facts: ListFacts, isHeld = false): ListState {
  const isChanged = facts.messages !== state.messages || (state.isWindow && !facts.hasMoreNew);
  const received = isChanged ? receiveMessages(state, facts, isHeld) : state;
  return noteSearch(noteUnread(received, facts.unreadID, isHeld), facts.sought ?? NO_SEARCH);
}

// The reader moves

export const growOlder = (state: ListState): ListState => {
  const { start, end } = state.range;
  return start === 0 ? state : { ...state, range: { start: Math.max(0, start - STEP), end } };
};

export const growNewer = (state: ListState): ListState => {
  const { start, end } = state.range;
  return isAtTail(state) || state.isWaiting
    ? state
    : { ...state, range: { start, end: Math.min(state.messages.length, end + STEP) } };
};

export function moveTo(state: ListState, isNearBottom: boolean): ListState {
  const isNewestShown = isAtTail(state) && !state.isWindow;
  const isAtBottom = isNearBottom && (isNewestShown || state.isWaiting);
  if (isAtBottom === state.isAtBottom) return state;
  return { ...state, isAtBottom, isWaiting: false, newCount: isAtBottom ? 0 : state.newCount };
}

/** The list has come to rest; `readIndex` is a row that can be seen. */
export function rest(state: ListState, readIndex: number): ListState {
  const { start, end } = state.range;
  const count = end - start;
  if (state.isWaiting) return showNewest(state);
  if (isFollowing(state)) return count > TRIM_ABOVE ? { ...state, range: newestRange(end) } : state;
  if (count <= MOST) return state;
  const first = Math.min(Math.max(readIndex - MOST / 2, start), end - MOST);
  return { ...state, range: { start: first, end: first + MOST } };
}

// Row heights

const ROW_HEIGHTS_MAX = 200;
/** by conversation, the latest last */
const rowHeights = new Map<string, number>();

export const knownRowHeight = (conversationID: string): number | undefined => rowHeights.get(conversationID);

/** The next visit of a chat draws just as many rows as fit; few rows say little about the average. */
export function rememberRowHeight(conversationID: string, contentHeight: number, { start, end }: RowRange): void {
  if (!conversationID || end - start < LEAST || contentHeight <= 0) return;
  rowHeights.delete(conversationID);
  rowHeights.set(conversationID, contentHeight / (end - start));
  const [oldest] = rowHeights.keys();
  if (rowHeights.size > ROW_HEIGHTS_MAX && oldest !== undefined) rowHeights.delete(oldest);
}
