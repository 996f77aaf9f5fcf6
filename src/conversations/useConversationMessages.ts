import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { ImMessage } from '@/im/types';
import { customPayloadData, customTypeOf } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import type { HistoryState } from '@/messages/historyState';
import { dedupeByClientMsgID } from '@/messages/messageOrder';
import { showConversation } from '@/messages/useMessageStore';
import { findConversation } from '@/store/useConversationStore';
import { useSelfUserID } from '@/store/useUserStore';
import { keepCurrent } from './catchUp';
import { readUnlisted } from './conversationList';
import { createHistory, type History } from './history';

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

export interface ConversationMessages extends Omit<History, 'open'> {
  /** oldest first */
  items: ImMessage[];
  phase: HistoryState['phase'];
  /** the first screen of this visit is there, or could not be loaded */
  isOpened: boolean;
  hasMoreOld: boolean;
  loadingOld: boolean;
  /** the list ends before the newest message */
  hasMoreNew: boolean;
  /** the first unread message; '' = none */
  unreadDividerID: string;
  retry(): Promise<void>;
}

/** The history of a page: opened when the page is first looked at, and kept current until it closes. */
function useHistory(conversationID: string, isShown: boolean): History {
  const history = useMemo(() => createHistory(conversationID), [conversationID]);
  const selfID = useSelfUserID();
  const [isWanted, setIsWanted] = useState(isShown);
  if (isShown && !isWanted) setIsWanted(true);
  useEffect(() => {
    if (!isWanted || !selfID) return;
    void history.open();
    // A chat that was opened by its address alone may not be in the list.
    if (!findConversation(conversationID)) void readUnlisted(conversationID);
    return keepCurrent(history);
  }, [history, conversationID, isWanted, selfID]);
  useEffect(() => (isShown ? showConversation(conversationID) : undefined), [conversationID, isShown]);
  return history;
}

/** What the chat of a conversation shows; `active` while its page is looked at. */
export function useConversationMessages(
  conversationID: string,
  { active = true }: { active?: boolean } = {},
): ConversationMessages {
  const history = useHistory(conversationID, active);
  const current = useStore(history.store);
  /** Below another page the list rests as it was left: what is written there must not lead its reader away. */
  const shown = useRef(current);
  if (active || shown.current.conversationID !== conversationID) shown.current = current;
  const { phase, messageList, hasMoreOld, newerCursor, unreadID } = shown.current;

  const [loadingOld, setLoadingOld] = useState(false);
  const loadOlder = useCallback(async () => {
    // Most pages are on the device and come at once: to tell of them would draw the whole chat twice more.
    const timer = setTimeout(() => setLoadingOld(true), TOLD_AFTER_MS);
    const isAdded = await history.loadOlder();
    clearTimeout(timer);
    setLoadingOld(false);
    return isAdded;
  }, [history]);

  const items = useMemo(() => dedupeWalletCards(dedupeByClientMsgID(messageList)), [messageList]);
  return {
    ...history,
    items,
    phase,
    isOpened: phase === 'ready' || phase === 'failed',
    hasMoreOld,
    loadingOld,
    hasMoreNew: newerCursor !== '',
    unreadDividerID: unreadID,
    loadOlder,
    retry: history.open,
  };
}
