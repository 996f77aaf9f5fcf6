import { create, type StoreApi } from 'zustand';
import { forgetReadWatermark } from '@/diagnostics/readWatermark';
import type { ImMessage } from '@/im/types';
import { forgetUnreadCarryOver } from '@/store/conversationOrder';
import { clear, type HistoryState, type MessageFields, receive, remove, update } from './historyState';
import { noteDeletedMessage } from './messageOrder';

interface MessageState {
  /** the conversation on the chat screen; '' = none */
  activeConversationID: string;
  /** the message that was deleted last, listed or not */
  lastDeletedID: string;
}

export const useMessageStore = create<MessageState>()(() => ({ activeConversationID: '', lastDeletedID: '' }));

/** The chat is on the screen until the given function is called. */
export function showConversation(conversationID: string): () => void {
  useMessageStore.setState({ activeConversationID: conversationID });
  return () => {
    forgetUnreadCarryOver(conversationID);
    forgetReadWatermark(conversationID);
    if (useMessageStore.getState().activeConversationID === conversationID) {
      useMessageStore.setState({ activeConversationID: '' });
    }
  };
}

type OpenHistory = StoreApi<HistoryState>;

/** Those of all pages that show a chat, also of pages that lie below others. */
const openHistories = new Set<OpenHistory>();

/** The history hears of every change until the given function is called. */
export function hearMessages(history: OpenHistory): () => void {
  openHistories.add(history);
  return () => void openHistories.delete(history);
}

/** As an open chat lists it by now: it may have been sent or edited since it was chosen. */
export function asListedNow(chosen: ImMessage): ImMessage {
  for (const history of openHistories) {
    const listed = history.getState().messageList.find(({ clientMsgID }) => clientMsgID === chosen.clientMsgID);
    if (listed) return listed;
  }
  return chosen;
}

function tellAll(change: (state: HistoryState) => HistoryState): void {
  for (const history of openHistories) history.setState(change);
}

/** Lists a message wherever the conversation that it belongs to is open. */
export const pushStoredMessage = (message: ImMessage, belongsTo: (conversationID: string) => boolean): void =>
  tellAll((state) => (belongsTo(state.conversationID) ? receive(state, message) : state));

export const updateStoredMessage = (fields: MessageFields): void => tellAll((state) => update(state, fields));

export const removeStoredMessage = (clientMsgID: string): void => tellAll((state) => remove(state, clientMsgID));

/** The message is gone for good, from every list. */
export function dropDeletedStoredMessage(clientMsgID: string): void {
  if (!clientMsgID) return;
  noteDeletedMessage(clientMsgID);
  useMessageStore.setState({ lastDeletedID: clientMsgID });
  removeStoredMessage(clientMsgID);
}

/** Drops what the server has numbered up to `seq`, and with `isAll` what only this device has too. */
export const clearStoredConversation = (conversationID: string, seq: number, isAll = false): void =>
  tellAll((state) => (state.conversationID === conversationID ? clear(state, seq, isAll) : state));
