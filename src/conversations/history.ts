import { createStore, type StoreApi } from 'zustand';
import { createSingleFlight, createTurns } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { readWatermark } from '@/diagnostics/readWatermark';
import type { ImMessage } from '@/im/types';
import {
  addNewer,
  addOlder,
  type HistoryState,
  isListed,
  leaveHole,
  moveUnread,
  newHistory,
  showNewest,
  showWindow,
} from '@/messages/historyState';
import { imageGroupIDOf } from '@/messages/messageMedia';
import { isListableMessage, latestMessageIDOf } from '@/messages/messageOrder';
import { FIRST_PAGE_MAX, needsAnchoredUnread, type UnreadFacts } from '@/messages/unreadDivider';
import { takeUnreadCarryOver } from '@/store/conversationOrder';
import { useConnectionStore } from '@/store/useConnectionStore';
import { findConversation } from '@/store/useConversationStore';
import { selfUserID } from '@/store/useUserStore';
import { fetchHasReadSeq, findFirstUnread } from './firstUnread';
import { readAround, readNewer, readOlder, readStoredMessage } from './readHistory';

const PAGE_SIZE = 40;
const LOCATE_MAX_PAGES = 8;

/** `failed`: what is stored cannot be read just now. */
export type LocateOutcome = 'found' | 'missing' | 'failed';

/** The messages of a conversation as one page shows them. None of its functions fails. */
export interface History {
  store: StoreApi<HistoryState>;
  /** Loads what the chat begins with, unless that is there. */
  open(): Promise<void>;
  /** Shows the newest messages, however far from them the list ends. */
  showNewest(): Promise<void>;
  /** These two tell whether a page was added. */
  loadOlder(): Promise<boolean>;
  /** Reads on to the newest message, also from where some are missing. */
  loadNewer(): Promise<boolean>;
  /** Brings a message into the list, with its neighbours. */
  locate(clientMsgID: string): Promise<LocateOutcome>;
  /** Moves the line above the first unread message. */
  markUnread(unread: UnreadFacts): void;
}

/** The newest messages of each chat as it was left. */
const lastLists = new Map<string, ImMessage[]>();

/** As many as are read first when a chat is opened, with all pictures that were sent together. */
function firstPageOf(messageList: ImMessage[]): ImMessage[] {
  const start = Math.max(0, messageList.length - PAGE_SIZE);
  const oldest = messageList[start];
  const groupID = oldest && imageGroupIDOf(oldest);
  if (!groupID) return messageList.slice(start);
  const before = messageList.slice(0, start);
  return messageList.slice(before.findLastIndex((message) => imageGroupIDOf(message) !== groupID) + 1);
}

/** A chat with nothing new begins with what it listed last. */
function lastListOf(conversationID: string): ImMessage[] {
  const conversation = findConversation(conversationID);
  if (!conversation || conversation.unreadCount > 0) return [];
  const { minSeq } = conversation;
  const list = (lastLists.get(conversationID) ?? []).filter(
    (message) => isListableMessage(message) && !(message.seq > 0 && message.seq < minSeq),
  );
  const latestID = latestMessageIDOf(conversation);
  return list.some(({ clientMsgID }) => clientMsgID === latestID) ? list : [];
}

/** An empty answer proves nothing while the core is still finding out what there is. */
function mayBeEmpty(): boolean {
  const { state, firstSyncSettled } = useConnectionStore.getState();
  return state === 'connected' && firstSyncSettled;
}

/** Whether the list begins so shortly after a message that paging back leads to it. */
function isShortlyBefore({ seq }: ImMessage, { messageList }: HistoryState): boolean {
  const oldest = messageList.find((listed) => listed.seq > 0)?.seq ?? 0;
  return seq < oldest && seq >= oldest - LOCATE_MAX_PAGES * PAGE_SIZE;
}

export function createHistory(conversationID: string): History {
  const store = createStore<HistoryState>(() => newHistory(conversationID, lastListOf(conversationID)));
  const once = createSingleFlight();
  const inTurn = createTurns();
  /** until the line above them stands */
  let unreadAtOpening: number | undefined;

  store.subscribe(({ phase, newerCursor, messageList }) => {
    if (phase === 'ready' && !newerCursor) lastLists.set(conversationID, firstPageOf(messageList));
  });

  const warn = (what: string, error: unknown) =>
    diagLog(`messages: ${what} conv=${conversationID.slice(-6)} ${describeError(error)}`, 'warn');

  /** Changes the list by an answer. False when none came, or when the list went elsewhere while it was on its way. */
  async function apply<T>(
    what: string,
    asked: Promise<T>,
    change: (state: HistoryState, answer: T) => HistoryState,
  ): Promise<boolean> {
    const { stretch } = store.getState();
    try {
      const answer = await asked;
      if (store.getState().stretch !== stretch) return false;
      store.setState((state) => change(state, answer));
      return true;
    } catch (error) {
      warn(what, error);
      return false;
    }
  }

  const isReady = () => store.getState().phase === 'ready';

  /** Shows a chat with very many unread messages at the first of them, when that is found. */
  async function openAtFirstUnread(unread: UnreadFacts): Promise<void> {
    const first = findFirstUnread(conversationID, unread, selfUserID());
    const found = first.then(
      async (message) => message && { message, window: await readAround(conversationID, message) },
    );
    await apply('锚定首条未读失败', found, (state, answer) =>
      answer?.window ? showWindow(state, answer.window, answer.message.clientMsgID) : state,
    );
  }

  /** The page does not wait for the read position: both are asked for at once. */
  async function openAtNewest(readPosition: Promise<number | null>, count: number): Promise<void> {
    const { messageList: before } = store.getState();
    const page = readOlder(conversationID, '', Math.min(FIRST_PAGE_MAX, PAGE_SIZE + count));
    await apply('首屏失败', Promise.all([page, readPosition]), (state, [newest, readSeq]) =>
      newest.messageList.length > 0 || mayBeEmpty()
        ? moveUnread(showNewest(state, newest, before), { readSeq, count }, selfUserID())
        : state,
    );
    if (isReady()) return;
    // A list that was whole before still is one; what was written into a chat that cannot be loaded is none.
    store.setState(({ phase, messageList }) => ({
      phase: phase === 'kept' && messageList.length > 0 ? 'ready' : 'failed',
    }));
  }

  async function openOnce(): Promise<void> {
    if (isReady()) return;
    unreadAtOpening ??= takeUnreadCarryOver(conversationID, findConversation(conversationID)?.unreadCount ?? 0);
    const count = unreadAtOpening;
    const readPosition = count > 0 ? readWatermark(conversationID, fetchHasReadSeq) : Promise.resolve(null);
    if (needsAnchoredUnread(count)) await openAtFirstUnread({ readSeq: await readPosition, count });
    if (!isReady()) await openAtNewest(readPosition, count);
    if (isReady()) unreadAtOpening = 0;
    await readLeftOut();
  }

  const open = () => once('open', openOnce);

  async function readBack(): Promise<boolean> {
    const { phase, hasMoreOld, messageList } = store.getState();
    // The newest messages come first: read later they would take the place of all that its reader has paged to.
    if (phase === 'failed') {
      await open();
      return isReady();
    }
    const [oldest] = messageList;
    if (!hasMoreOld || !oldest) return false;
    return apply('翻页失败', readOlder(conversationID, oldest.clientMsgID, PAGE_SIZE), addOlder);
  }
  const loadOlder = () => once('older', readBack);

  async function readOn(): Promise<boolean> {
    const { newerCursor, hole } = store.getState();
    const start = newerCursor || hole?.after;
    if (!start) return false;
    const asked = readNewer(conversationID, start, PAGE_SIZE);
    const isAdded = await apply('向新翻页失败', asked, (state, page) => addNewer(state, page, hole));
    if (!isAdded) store.setState(leaveHole);
    else if (newerCursor) await readLeftOut();
    return isAdded;
  }

  /** What arrived while a list was on its way to its newest end may be missing: once it is there, that follows. */
  async function readLeftOut(): Promise<void> {
    if (!store.getState().newerCursor) await readOn();
  }

  async function find(clientMsgID: string): Promise<LocateOutcome> {
    const isFound = () => isListed(store.getState(), clientMsgID);
    if (isFound()) return 'found';
    try {
      let stored = await readStoredMessage(conversationID, clientMsgID);
      // An old message may not be on this device before it is paged to.
      if (!stored || isShortlyBefore(stored, store.getState())) {
        for (let pages = 0; pages < LOCATE_MAX_PAGES && (await loadOlder()); pages += 1) if (isFound()) return 'found';
        stored ??= await readStoredMessage(conversationID, clientMsgID);
      }
      const window = stored && (await readAround(conversationID, stored));
      if (!window) return 'missing';
      // It says by itself where it belongs, wherever the list has gone meanwhile.
      store.setState((state) => showWindow(state, window));
      await readLeftOut();
      return isFound() ? 'found' : 'missing';
    } catch (error) {
      warn('定位消息失败', error);
      return 'failed';
    }
  }

  return {
    store,
    open,
    async showNewest() {
      const { newerCursor, messageList: before } = store.getState();
      if (!newerCursor) return;
      // The line above the first unread message needs all of them.
      const unreadCount = findConversation(conversationID)?.unreadCount ?? 0;
      const page = readOlder(conversationID, '', Math.min(FIRST_PAGE_MAX, PAGE_SIZE + unreadCount));
      await apply('回到最新失败', page, (state, newest) => showNewest(state, newest, before));
      await readLeftOut();
    },
    loadOlder,
    // Who wants to get to the end also waits for a page that the list has asked for.
    loadNewer: () => once('newer', readOn),
    locate: (clientMsgID) => inTurn('locate', clientMsgID, () => find(clientMsgID)),
    markUnread: (unread) => store.setState((state) => moveUnread(state, unread, selfUserID())),
  };
}
