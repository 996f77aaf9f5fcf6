import { create } from 'zustand';
import { forgetReadWatermark } from '@/diagnostics/readWatermark';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { forgetUnreadCarryOver } from '@/store/conversationOrder';
import { localFailedPlaceholdersNotIn } from './localFailed';
import {
  isListableMessage,
  newMessagesOnly,
  normalizeMessageOrder,
  noteDeletedMessage,
  sortAcknowledged,
} from './messageOrder';
import { needsAnchoredUnread, type UnreadFacts, unreadDividerOf } from './unreadDivider';

const PUSH_LOG_MAX = 500;

/** The loaded stretch of one conversation. */
export interface MessageShard {
  /** the first screen of this visit is being loaded */
  initLoading: boolean;
  /** it could not be loaded, and nothing was there to show */
  initFailed: boolean;
  hasMoreOld: boolean;
  /** the list is a window that ends before the newest message */
  hasMoreNew: boolean;
  /** the message after which the next newer page begins */
  newerCursor: string;
  /** oldest first */
  messageList: ImMessage[];
  /** the visit that answers must belong to */
  anchorGen: number;
  latestRequestMark: number;
  /** what was unread when the chat was opened, until the first page places the divider */
  unreadPending?: { count: number; selfID: string };
  /** the first unread message; '' = no divider */
  unreadDividerID: string;
  /** the cached list lacks the newest message and waits for the first page */
  hideCached: boolean;
  /** what arrived by itself last, oldest first */
  pushLog: readonly { clientMsgID: string; mark: number }[];
}

interface MessageState {
  shards: Record<string, MessageShard>;
  /** the conversation on the chat screen; '' = none */
  activeConversationID: string;
  /** the message that was deleted last, listed or not */
  lastDeletedID: string;
  /** `left`: what its page held when another one covered it. It shows on until the first page is there. */
  openConversation(
    conversationID: string,
    options?: { unread?: number; selfID?: string; latestID?: string; left?: MessageShard },
  ): void;
  closeConversation(conversationID: string): void;
  /** A page that replaces the list or, with `older`, goes before it. False when it came too late. */
  applyHistoryPage(
    conversationID: string,
    page: ImMessage[],
    isEnd: boolean,
    older: boolean,
    generation: number,
    readSeq?: number | null,
    requestMark?: number,
  ): boolean;
  appendNewerPage(conversationID: string, page: ImMessage[], isEnd: boolean, generation: number): boolean;
  /** Shows a stretch from somewhere in the history; `unreadDividerID` when the first unread message lies in it. */
  applyWindow(conversationID: string, window: HistoryWindow, generation: number, unreadDividerID?: string): boolean;
  markInitFailed(conversationID: string): void;
  reanchorUnread(conversationID: string, clientMsgID: string): boolean;
  pushMessage(message: ImMessage): void;
  updateMessage(fields: MessageFields): void;
  removeMessage(clientMsgID: string): void;
  dropDeletedMessage(clientMsgID: string): void;
  /** Drops what the server has numbered up to `seq`, and with `isAll` what only this device has too. */
  clearConversation(conversationID: string, seq: number, isAll?: boolean): void;
}

export interface HistoryWindow extends Pick<MessageShard, 'messageList' | 'hasMoreOld' | 'hasMoreNew'> {}

type MessageFields = Partial<ImMessage> & Pick<ImMessage, 'clientMsgID'>;

const NEW_SHARD: MessageShard = {
  initLoading: true,
  initFailed: false,
  hasMoreOld: true,
  hasMoreNew: false,
  newerCursor: '',
  messageList: [],
  anchorGen: 0,
  latestRequestMark: 0,
  unreadDividerID: '',
  hideCached: false,
  pushLog: [],
};
const NO_CONVERSATION: MessageShard = { ...NEW_SHARD, initLoading: false, hasMoreOld: false };

let lastGeneration = 0;
let lastPushMark = 0;

/** Taken right before a page is asked for: what is pushed after it survives the page. */
export const currentPushMark = (): number => lastPushMark;

const holds = ({ messageList }: MessageShard, clientMsgID: string) =>
  messageList.some((message) => message.clientMsgID === clientMsgID);

const newestSeqOf = (list: readonly ImMessage[]) => list.reduce((newest, { seq = 0 }) => Math.max(newest, seq), 0);

function newerCursorOf(list: readonly ImMessage[]): string {
  const sent = list.filter(({ status, seq }) => status === MESSAGE_STATUS.sent && seq > 0);
  const newest = newestSeqOf(sent);
  return sent.find(({ seq }) => seq === newest)?.clientMsgID ?? '';
}

/** Messages that arrived while a page was on its way and are newer than all it holds. */
function pushedAfterMark({ pushLog, messageList }: MessageShard, list: readonly ImMessage[], mark: number) {
  const pushed = new Set(pushLog.flatMap((entry) => (entry.mark > mark ? entry.clientMsgID : [])));
  if (pushed.size === 0) return [];
  const ceiling = newestSeqOf(list);
  const isNewer = ({ clientMsgID, seq = 0 }: ImMessage) => pushed.has(clientMsgID) && (seq === 0 || seq > ceiling);
  return newMessagesOnly(list, messageList.filter(isNewer));
}

function firstPageList(conversationID: string, shard: MessageShard, page: ImMessage[], mark: number): ImMessage[] {
  const listed = page.filter(isListableMessage);
  listed.push(...localFailedPlaceholdersNotIn(conversationID, listed));
  return [...listed, ...pushedAfterMark(shard, listed, mark)];
}

export const useMessageStore = create<MessageState>()((set, get) => {
  const write = (conversationID: string, fields: Partial<MessageShard>) =>
    set(({ shards }) => ({
      shards: { ...shards, [conversationID]: { ...(shards[conversationID] ?? NEW_SHARD), ...fields } },
    }));

  /** The shard that an answer may still change. */
  const shardOfVisit = (conversationID: string, generation: number) => {
    const shard = get().shards[conversationID];
    return shard?.anchorGen === generation ? shard : undefined;
  };

  const writeActive = (change: (shard: MessageShard) => Partial<MessageShard> | undefined) => {
    const { activeConversationID, shards } = get();
    const shard = shards[activeConversationID];
    const fields = shard && change(shard);
    if (fields) write(activeConversationID, fields);
  };

  return {
    shards: {},
    activeConversationID: '',
    lastDeletedID: '',

    openConversation: (conversationID, { unread = 0, selfID = '', latestID = '', left } = {}) => {
      lastGeneration += 1;
      const known = get().shards[conversationID];
      // Another page may have shown another stretch of the same chat meanwhile.
      const isOther = left !== undefined && known?.anchorGen !== left.anchorGen;
      const shard = isOther ? { ...left, messageList: left.messageList.filter(isListableMessage) } : known;
      const count = Math.max(0, Math.floor(unread) || 0);
      const isStale = Boolean(latestID && shard?.messageList.length && !holds(shard, latestID));
      const isKept = left !== undefined && !needsAnchoredUnread(count);
      write(conversationID, {
        ...shard,
        hasMoreNew: isKept && shard?.hasMoreNew === true,
        anchorGen: lastGeneration,
        latestRequestMark: lastPushMark,
        unreadPending: count > 0 ? { count, selfID } : undefined,
        unreadDividerID: '',
        hideCached: isStale && !isKept,
        ...((count > 0 || isStale) && !isKept ? { initLoading: true, initFailed: false } : {}),
      });
      set({ activeConversationID: conversationID });
    },

    closeConversation: (conversationID) => {
      forgetUnreadCarryOver(conversationID);
      forgetReadWatermark(conversationID);
      if (get().shards[conversationID]?.unreadDividerID) write(conversationID, { unreadDividerID: '' });
      if (get().activeConversationID === conversationID) set({ activeConversationID: '' });
    },

    applyHistoryPage: (conversationID, page, isEnd, older, generation, readSeq = null, requestMark) => {
      const shard = shardOfVisit(conversationID, generation);
      // A window stays until it has been read to its end.
      if (!shard || (!older && shard.hasMoreNew)) return false;
      const messageList = normalizeMessageOrder(
        older
          ? [...newMessagesOnly(shard.messageList, page).filter(isListableMessage), ...shard.messageList]
          : firstPageList(conversationID, shard, page, requestMark ?? shard.latestRequestMark),
      );
      const fields: Partial<MessageShard> = { initLoading: false, initFailed: false, hasMoreOld: !isEnd, messageList };
      if (!older) fields.hideCached = false;
      if (!older && shard.unreadPending) {
        const { count, selfID } = shard.unreadPending;
        fields.unreadPending = undefined;
        fields.unreadDividerID = unreadDividerOf(messageList, { readSeq, count }, selfID);
      }
      write(conversationID, fields);
      return true;
    },

    appendNewerPage: (conversationID, page, isEnd, generation) => {
      const shard = shardOfVisit(conversationID, generation);
      if (!shard) return false;
      const incoming = newMessagesOnly(shard.messageList, page).filter(isListableMessage);
      write(conversationID, {
        hasMoreNew: !isEnd && incoming.length > 0,
        newerCursor: newerCursorOf(page) || shard.newerCursor,
        messageList: normalizeMessageOrder([...shard.messageList, ...incoming]),
      });
      return true;
    },

    applyWindow: (conversationID, { messageList, ...ends }, generation, unreadDividerID) => {
      const shard = shardOfVisit(conversationID, generation);
      if (!shard) return false;
      write(conversationID, {
        ...ends,
        initLoading: false,
        initFailed: false,
        hideCached: false,
        unreadPending: undefined,
        unreadDividerID: unreadDividerID ?? shard.unreadDividerID,
        newerCursor: newerCursorOf(messageList),
        messageList: normalizeMessageOrder(messageList.filter(isListableMessage)),
      });
      return true;
    },

    markInitFailed: (conversationID) => {
      const { initLoading, messageList } = get().shards[conversationID] ?? NEW_SHARD;
      if (messageList.length === 0) write(conversationID, { initLoading: false, initFailed: true });
      else if (initLoading) write(conversationID, { initLoading: false, unreadPending: undefined, hideCached: false });
    },

    reanchorUnread: (conversationID, clientMsgID) => {
      const shard = get().shards[conversationID];
      if (!shard || !clientMsgID || !holds(shard, clientMsgID)) return false;
      write(conversationID, { unreadDividerID: clientMsgID });
      return true;
    },

    pushMessage: (message) =>
      writeActive((shard) => {
        const { clientMsgID } = message;
        // A window that ends earlier gets the message with its newer pages.
        if (shard.hasMoreNew || !isListableMessage(message) || holds(shard, clientMsgID)) return undefined;
        lastPushMark += 1;
        return {
          messageList: normalizeMessageOrder([...shard.messageList, message]),
          pushLog: [...shard.pushLog, { clientMsgID, mark: lastPushMark }].slice(-PUSH_LOG_MAX),
        };
      }),

    updateMessage: (fields) =>
      writeActive(({ messageList }) => {
        const index = messageList.findIndex(({ clientMsgID }) => clientMsgID === fields.clientMsgID);
        const message = messageList[index];
        // Sorted by number only: one that is sent again keeps its place until it is acknowledged.
        return message && { messageList: sortAcknowledged(messageList.with(index, { ...message, ...fields })) };
      }),

    removeMessage: (clientMsgID) =>
      writeActive((shard) =>
        holds(shard, clientMsgID)
          ? { messageList: shard.messageList.filter((message) => message.clientMsgID !== clientMsgID) }
          : undefined,
      ),

    dropDeletedMessage: (clientMsgID) => {
      if (!clientMsgID) return;
      noteDeletedMessage(clientMsgID);
      set({ lastDeletedID: clientMsgID });
      for (const [conversationID, { messageList, unreadDividerID }] of Object.entries(get().shards)) {
        const index = messageList.findIndex((message) => message.clientMsgID === clientMsgID);
        if (index < 0) continue;
        write(conversationID, {
          messageList: messageList.toSpliced(index, 1),
          unreadDividerID:
            unreadDividerID === clientMsgID ? (messageList[index + 1]?.clientMsgID ?? '') : unreadDividerID,
        });
      }
    },

    clearConversation: (conversationID, clearedSeq, isAll = false) => {
      const shard = get().shards[conversationID];
      if (!shard) return;
      const messageList = shard.messageList.filter(({ seq }) => seq > clearedSeq || (seq === 0 && !isAll));
      if (messageList.length === shard.messageList.length) return;
      const hasMoreNew = shard.hasMoreNew && messageList.some(({ seq }) => seq > 0);
      write(conversationID, { initLoading: false, hasMoreOld: false, hasMoreNew, messageList });
    },
  };
});

export const selectMessageShard =
  (conversationID: string) =>
  ({ shards }: Pick<MessageState, 'shards'>): MessageShard =>
    conversationID ? (shards[conversationID] ?? NEW_SHARD) : NO_CONVERSATION;

export const getMessageShard = (conversationID: string): MessageShard =>
  selectMessageShard(conversationID)(useMessageStore.getState());

/** These four change the open chat only. */
export const pushStoredMessage = (message: ImMessage): void => useMessageStore.getState().pushMessage(message);
export const updateStoredMessage = (fields: MessageFields): void => useMessageStore.getState().updateMessage(fields);
export const removeStoredMessage = (clientMsgID: string): void => useMessageStore.getState().removeMessage(clientMsgID);
/** The message is gone for good, from every list. */
export const dropDeletedStoredMessage = (clientMsgID: string): void =>
  useMessageStore.getState().dropDeletedMessage(clientMsgID);
export const clearStoredConversation = (conversationID: string, seq: number, isAll?: boolean): void =>
  useMessageStore.getState().clearConversation(conversationID, seq, isAll);

/** Moves the divider of a loaded chat to what is unread now. */
export function reanchorUnreadFromWatermark(conversationID: string, unread: UnreadFacts, selfUserID: string): boolean {
  const { shards, reanchorUnread } = useMessageStore.getState();
  const shard = shards[conversationID];
  if (!shard || shard.initLoading || shard.unreadPending) return false;
  const dividerID = unreadDividerOf(shard.messageList, unread, selfUserID);
  return dividerID !== '' && dividerID !== shard.unreadDividerID && reanchorUnread(conversationID, dividerID);
}
