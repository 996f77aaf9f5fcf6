import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { getUserID } from '@/api/credentials';
import { IMSDK } from '@/im/imsdk';
import type { ImMessage } from '@/im/types';
import { customPayloadData, customTypeOf } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { dedupeByClientMsgID, latestMessageIDOf } from '@/messages/messageOrder';
import { getMessageShard, type MessageShard, selectMessageShard, useMessageStore } from '@/messages/useMessageStore';
import { takeUnreadCarryOver } from '@/store/conversationOrder';
import { useConnectionStore } from '@/store/useConnectionStore';
import { findConversation, useConversationStore } from '@/store/useConversationStore';
import { useSelfUserID } from '@/store/useUserStore';
import {
  type HistoryPhase,
  historyPhaseOf,
  loadFirstScreen,
  loadNewerPage,
  loadOlderPage,
  locateMessage,
  showNewestMessages,
} from './historyPaging';

// One card for each payment

function walletCardKey(message: ImMessage): string | undefined {
  const type = customTypeOf(message);
  const { packetID, transferID } = customPayloadData(message);
  const id = type === CUSTOM_MESSAGE_TYPE.RedPacket ? packetID : type === CUSTOM_MESSAGE_TYPE.Transfer && transferID;
  return typeof id === 'string' && id.trim() ? `${type}:${id}` : undefined;
}

function isEarlier(a: ImMessage, b: ImMessage): boolean {
  if (a.seq > 0 && b.seq > 0 && a.seq !== b.seq) return a.seq < b.seq;
  return a.sendTime === b.sendTime ? a.clientMsgID < b.clientMsgID : a.sendTime < b.sendTime;
}

/** A payment that was announced twice shows once, where it came first. */
function dedupeWalletCards(list: ImMessage[]): ImMessage[] {
  const earliest = new Map<string, ImMessage>();
  const keys = new Map<ImMessage, string>();
  for (const message of list) {
    const key = walletCardKey(message);
    if (!key) continue;
    keys.set(message, key);
    const known = earliest.get(key);
    if (!known || isEarlier(message, known)) earliest.set(key, message);
  }
  if (earliest.size === keys.size) return list;
  return list.filter((message) => {
    const key = keys.get(message);
    return !key || earliest.get(key) === message;
  });
}

/** A wait that people notice. */
const TOLD_AFTER_MS = 200;

export interface ConversationMessages {
  /** oldest first */
  items: ImMessage[];
  phase: HistoryPhase;
  /** the first screen of this visit is there, or could not be loaded */
  isOpened: boolean;
  hasMoreOld: boolean;
  loadingOld: boolean;
  /** the list ends before the newest message */
  hasMoreNew: boolean;
  /** the first unread message; '' = none */
  unreadDividerID: string;
  /** These three tell whether a page was added, or the message is listed. */
  loadOlder(): Promise<boolean>;
  loadNewer(): Promise<boolean>;
  locate(clientMsgID: string): Promise<boolean>;
  showNewest(): Promise<void>;
  retry(): Promise<void>;
}

function openConversation(conversationID: string, left: MessageShard | undefined): void {
  const conversation = findConversation(conversationID);
  useMessageStore.getState().openConversation(conversationID, {
    unread: takeUnreadCarryOver(conversationID, conversation?.unreadCount ?? 0),
    selfID: getUserID(),
    latestID: conversation ? latestMessageIDOf(conversation) : '',
    left,
  });
}

/** A chat that was opened by its address alone may not be in the list. */
async function fetchUnlisted(conversationID: string): Promise<void> {
  if (findConversation(conversationID)) return;
  const answer = await IMSDK.getMultipleConversation([conversationID]).catch(() => undefined);
  const conversation = answer?.data[0];
  if (conversation) useConversationStore.getState().keepConversation(conversation);
}

/** Opens a conversation while `active` and gives what its chat shows. */
export function useConversationMessages(
  conversationID: string,
  { active = true }: { active?: boolean } = {},
): ConversationMessages {
  const current = useMessageStore(selectMessageShard(conversationID));
  const selfID = useSelfUserID();
  const isConnected = useConnectionStore(({ state, firstSyncSettled }) => state === 'connected' && firstSyncSettled);
  const isOpen = active && conversationID !== '';
  /** what the list held when another page came over this one, which may show another stretch of the same chat */
  const left = useRef<MessageShard>(undefined);
  const shard = !isOpen && left.current && left.current.anchorGen !== current.anchorGen ? left.current : current;
  useEffect(() => {
    if (!isOpen) return;
    openConversation(conversationID, left.current);
    return () => {
      left.current = getMessageShard(conversationID);
      useMessageStore.getState().closeConversation(conversationID);
    };
  }, [conversationID, isOpen]);
  useEffect(() => {
    if (isOpen && selfID) void fetchUnlisted(conversationID);
  }, [conversationID, isOpen, selfID]);

  const [isOpened, setIsOpened] = useState(false);
  useEffect(() => {
    if (!isOpen || !selfID) return;
    void loadFirstScreen(conversationID, { isReturn: left.current !== undefined }).then(() => setIsOpened(true));
  }, [conversationID, isOpen, selfID]);

  const { initFailed, messageList } = shard;

  useEffect(() => {
    const isEmpty = getMessageShard(conversationID).messageList.length === 0;
    if (isOpen && isConnected && initFailed && isEmpty) void loadFirstScreen(conversationID);
  }, [conversationID, isOpen, isConnected, initFailed]);

  const [loadingOld, setLoadingOld] = useState(false);
  const loadOlder = useCallback(async () => {
    // Most pages are on the device and come at once: to tell of them would draw the whole chat twice more.
    const timer = setTimeout(() => setLoadingOld(true), TOLD_AFTER_MS);
    const isAdded = await loadOlderPage(conversationID);
    clearTimeout(timer);
    setLoadingOld(false);
    return isAdded;
  }, [conversationID]);
  const loadNewer = useCallback(() => loadNewerPage(conversationID), [conversationID]);
  const showNewest = useCallback(() => showNewestMessages(conversationID), [conversationID]);
  const retry = useCallback(() => loadFirstScreen(conversationID), [conversationID]);
  const locate = useCallback((clientMsgID: string) => locateMessage(conversationID, clientMsgID), [conversationID]);

  const items = useMemo(() => dedupeWalletCards(dedupeByClientMsgID(messageList)), [messageList]);
  const { hasMoreOld, hasMoreNew, unreadDividerID } = shard;
  const phase = historyPhaseOf(shard);
  const state = { items, phase, isOpened, hasMoreOld, loadingOld, hasMoreNew, unreadDividerID };
  return { ...state, loadOlder, loadNewer, locate, showNewest, retry };
}
