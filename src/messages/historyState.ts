import type { HistoryPage } from '@/im/sdkOperations';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { localFailedPlaceholdersNotIn } from './localFailed';
import { isListableMessage, newMessagesOnly, normalizeMessageOrder, sortAcknowledged } from './messageOrder';
import { type UnreadFacts, unreadDividerOf } from './unreadDivider';

/** What one page shows of a conversation. */
export interface HistoryState {
  conversationID: string;
  /** `kept`: what is listed is about to be read anew */
  phase: 'loading' | 'kept' | 'ready' | 'failed';
  /** oldest first */
  messageList: ImMessage[];
  hasMoreOld: boolean;
  /**
   * The message after which the next newer page begins; '' = the newest message is listed. On the way there the list
   * takes none of those that arrive.
   */
  newerCursor: string;
  /** the first unread message; '' = none */
  unreadID: string;
  /** Behind this message others may be missing; '' = any may be. What was asked for before it was noted closes no hole. */
  hole?: { after: string };
  /** a new object whenever the list goes elsewhere: what was asked for before then no longer belongs to it */
  stretch: object;
}

/** A part of the history, from anywhere in it. */
export interface HistoryWindow extends Pick<HistoryState, 'messageList' | 'hasMoreOld'> {
  hasMoreNew: boolean;
}

export type MessageFields = Partial<ImMessage> & Pick<ImMessage, 'clientMsgID'>;

export const newHistory = (conversationID: string, messageList: ImMessage[] = []): HistoryState => ({
  conversationID,
  phase: messageList.length > 0 ? 'kept' : 'loading',
  messageList,
  hasMoreOld: true,
  newerCursor: '',
  unreadID: '',
  stretch: {},
});

export const isListed = ({ messageList }: HistoryState, clientMsgID: string): boolean =>
  messageList.some((message) => message.clientMsgID === clientMsgID);

/** The newest of them that the server has numbered. */
function newestOf(messages: readonly ImMessage[]) {
  let newest = { seq: 0, clientMsgID: '' };
  for (const message of messages) if (message.seq > newest.seq) newest = message;
  return newest;
}

// Pages

/**
 * Shows the newest page. `before` was listed when it was asked for: what has come since and is newer than the page
 * stays, and so do texts that were never built. On a poor line it may take long: what has changed meanwhile is newer than
 * its copy in the page, and what is being sent may not be stored yet.
 */
export function showNewest(state: HistoryState, page: HistoryPage, before: readonly ImMessage[]): HistoryState {
  const known = new Set(before);
  const changed = state.messageList.filter((message) => !known.has(message));
  const newerCopies = new Map(changed.map((message) => [message.clientMsgID, message]));
  const listed = page.messageList
    .map((message) => newerCopies.get(message.clientMsgID) ?? message)
    .filter(isListableMessage);
  listed.push(...localFailedPlaceholdersNotIn(state.conversationID, listed));
  const newest = newestOf(page.messageList);
  const stored = before.filter(({ status }) => status !== MESSAGE_STATUS.sending);
  const since = newMessagesOnly([...stored, ...listed], state.messageList);
  return {
    ...state,
    // Unsent messages alone are no history: what came before them could not be read.
    phase: newest.seq > 0 || listed.length === 0 || page.isEnd ? 'ready' : 'failed',
    messageList: normalizeMessageOrder([...listed, ...since.filter(({ seq }) => !(seq > 0) || seq > newest.seq)]),
    hasMoreOld: !page.isEnd,
    newerCursor: '',
    hole: { after: newest.clientMsgID },
    stretch: {},
  };
}

/** Shows another part of the history; `unreadID` when the first unread message lies in it. */
export function showWindow(state: HistoryState, window: HistoryWindow, unreadID = state.unreadID): HistoryState {
  const { messageList, hasMoreOld, hasMoreNew } = window;
  const newest = newestOf(messageList).clientMsgID;
  return {
    ...state,
    phase: 'ready',
    messageList: normalizeMessageOrder(messageList.filter(isListableMessage)),
    hasMoreOld,
    newerCursor: hasMoreNew ? newest : '',
    unreadID,
    hole: hasMoreNew ? undefined : { after: newest },
    stretch: {},
  };
}

export function addOlder(state: HistoryState, { messageList, isEnd }: HistoryPage): HistoryState {
  // It was cleared while the page was on its way.
  if (!state.hasMoreOld) return state;
  const older = newMessagesOnly(state.messageList, messageList).filter(isListableMessage);
  return { ...state, messageList: normalizeMessageOrder([...older, ...state.messageList]), hasMoreOld: !isEnd };
}

/** `hole` was known when the page was asked for. */
export function addNewer(state: HistoryState, page: HistoryPage, hole: HistoryState['hole']): HistoryState {
  const { messageList, isEnd } = page;
  const newer = newMessagesOnly(state.messageList, messageList).filter(isListableMessage);
  const next = newestOf(messageList).clientMsgID || state.newerCursor;
  const isNewest = isEnd || next === state.newerCursor;
  const messages = normalizeMessageOrder([...state.messageList, ...newer]);
  if (!isNewest) return { ...state, messageList: messages, newerCursor: next };
  // What arrived on the way here was not taken.
  const left = state.newerCursor ? { after: next } : state.hole;
  return { ...state, messageList: messages, newerCursor: '', hole: left === hole ? undefined : left };
}

// What may be missing

/** The connection was lost: what arrives from now on may leave a hole behind what is listed. */
export function noteHole(state: HistoryState, selfID: string): HistoryState {
  const { phase, messageList, newerCursor, hole } = state;
  // A list that is being read, or pages on to its newest end, gets all with its pages.
  if (phase !== 'ready' || newerCursor) return state;
  if (hole) return { ...state, hole: { ...hole } };
  let last = { seq: 0, clientMsgID: '' };
  for (const message of messageList) {
    // An own message that was numbered during the sync may stand behind others that are not listed yet.
    const mayFollowHole = message.sendID === selfID && last.seq > 0 && message.seq > last.seq + 1;
    if (message.seq > last.seq && !mayFollowHole) last = message;
  }
  return { ...state, hole: { after: last.clientMsgID } };
}

/** The hole could not be closed: until that is tried again, the list takes new messages at its end. */
export const leaveHole = (state: HistoryState): HistoryState =>
  state.hole ? { ...state, hole: { after: state.newerCursor || state.hole.after }, newerCursor: '' } : state;

// Changes

/** Moves the line above the first unread message, when there is one. */
export function moveUnread(state: HistoryState, unread: UnreadFacts, selfID: string): HistoryState {
  const unreadID = unreadDividerOf(state.messageList, unread, selfID);
  return unreadID && unreadID !== state.unreadID ? { ...state, unreadID } : state;
}

export function receive(state: HistoryState, message: ImMessage): HistoryState {
  // A list that ends earlier gets the message with its newer pages.
  if (state.newerCursor || !isListableMessage(message) || isListed(state, message.clientMsgID)) return state;
  return { ...state, messageList: normalizeMessageOrder([...state.messageList, message]) };
}

export function update(state: HistoryState, fields: MessageFields): HistoryState {
  const { messageList } = state;
  const message = messageList.find(({ clientMsgID }) => clientMsgID === fields.clientMsgID);
  if (!message) return state;
  const changed = { ...message, ...fields };
  const { attachedInfoElem } = fields;
  // Each receipt tells a part of who has read it.
  if (attachedInfoElem) changed.attachedInfoElem = { ...message.attachedInfoElem, ...attachedInfoElem };
  // Sorted by number only: one that is sent again keeps its place until it is acknowledged.
  return { ...state, messageList: sortAcknowledged(messageList.map((other) => (other === message ? changed : other))) };
}

export function remove(state: HistoryState, clientMsgID: string): HistoryState {
  const index = state.messageList.findIndex((message) => message.clientMsgID === clientMsgID);
  if (index < 0) return state;
  const next = state.messageList[index + 1]?.clientMsgID ?? '';
  return {
    ...state,
    messageList: state.messageList.filter((_, n) => n !== index),
    unreadID: state.unreadID === clientMsgID ? next : state.unreadID,
  };
}

/** Drops what the server has numbered up to `clearedSeq`, and with `isAll` what only this device has too. */
export function clear(state: HistoryState, clearedSeq: number, isAll: boolean): HistoryState {
  const messageList = state.messageList.filter(({ seq }) => seq > clearedSeq || (!(seq > 0) && !isAll));
  if (messageList.length === state.messageList.length) return state;
  const isKept = (clientMsgID: string) => messageList.some((message) => message.clientMsgID === clientMsgID);
  return {
    ...state,
    messageList,
    hasMoreOld: false,
    newerCursor: isKept(state.newerCursor) ? state.newerCursor : '',
    hole: state.hole && !isKept(state.hole.after) ? { after: '' } : state.hole,
  };
}
