/*
 * Turns what the server pushes into database writes, updated conversations and events for the app.
 * Live messages are grouped by conversation: history cleared elsewhere is dropped first, then the
 * messages are stored and the state is merged. Messages that come without a conversation are only
 * told, not stored, and call signals among them are remembered by ID so that a repeat stays
 * silent. Receiving and holding share one list: while it is set, live messages collect there
 * instead of going to the app.
 */
import type { ConvState, ImEvents, MessageChange } from '@platform/wire';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import { type ImConversation, type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { mergeState } from './conversationState';
import type { Conversations } from './conversations';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import type { MessageRow } from './messageRows';
import type { MessageTables } from './messageTables';
import { isCallSignal } from './signals';

/**
 * Beyond this number the oldest IDs are forgotten, so that the set does not grow for as long as
 * the app runs.
 */
const REMEMBERED_SIGNALS = 500;

/**
 * A groupID decides alone; sender and recipient count only without one.
 */
const conversationIDOf = ({ groupID, sendID, recvID }: ImMessage) =>
  groupID ? groupConversationID(groupID) : pairConversationID(sendID, recvID);

export interface Incoming {
  /** Live messages that arrived together. */
  receive(events: ImEvents['message'][]): Promise<void>;
  conversationStates(states: ConvState[], held?: Set<string>): Promise<void>;
  /** Deletions and edits. */
  change(change: MessageChange, held?: Set<string>): Promise<void>;
  /** The peer has read this user's messages. */
  peerRead(read: ImEvents['read']): Promise<void>;
  /** Call signals and records that were missed, in one event: a cancelled call must not ring. */
  missedSignals(messages: ImMessage[]): void;
  /** While a sync runs the app drops live messages: they wait until the result is called. */
  holdMessages(): () => void;
}

interface IncomingParts {
  selfID: string;
  db: LocalDatabase;
  conversations: Conversations;
  tables: MessageTables;
  emit: CoreEnvironment['emit'];
}

export function createIncoming({ selfID, db, conversations, tables, emit }: IncomingParts): Incoming {
  // null lets live messages go straight to the app; a list means that a hold is running and
  // collects them.
  let waiting: ImMessage[] | null = null;
  const signalsTold = new Set<string>();

  /** The server repeats the signals of the last moments after a reconnect. */
  function untoldSignals(messages: ImMessage[]) {
    const untold = messages.filter(({ clientMsgID }) => !signalsTold.has(clientMsgID));
    for (const { clientMsgID } of untold) signalsTold.add(clientMsgID);
    // A Set is walked in the order of insertion, so the oldest IDs go first. With 498 remembered
    // and 5 new ones the size is 503: three are deleted, then the loop stops at 500.
    for (const clientMsgID of signalsTold) {
      if (signalsTold.size <= REMEMBERED_SIGNALS) break;
      signalsTold.delete(clientMsgID);
    }
    return untold;
  }

  function missedSignals(messages: ImMessage[]) {
    const untold = untoldSignals(messages).map(withConversationID);
    if (untold.length > 0) emit('onRecvOfflineNewMessages', untold);
  }

  const withConversationID = (message: ImMessage): ImMessage => ({
    ...message,
    conversationID: message.conversationID || conversationIDOf(message),
  });

  /** History before `minSeq` was cleared, here or elsewhere. */
  async function dropClearedHistory(state: Pick<ConvState, 'conversationID' | 'minSeq'>) {
    // A minSeq of 0 or 1 clears nothing, hence the floor of 1. If 1 is stored and 41 arrives, the
    // table is cleared with 40, the last seq before the new start. This compares with the state
    // from before the merge, so it has to run before the new state is stored.
    const local = conversations.get(state.conversationID);
    if (local && state.minSeq > Math.max(local.minSeq, 1)) await tables.clear(state.conversationID, state.minSeq - 1);
  }

  // Brings the rows up to date when the user has read further on another device. A state that is
  // not ahead of the local one changes nothing, so late or repeated states do no harm to the read
  // position here.
  async function markReadElsewhere(local: ImConversation | undefined, state: Omit<ConvState, 'latestMsg'>) {
    if (!local || state.hasReadSeq <= local.hasReadSeq) return;
    const unread = await db.list<MessageRow>('getUnreadMessage', state.conversationID, selfID);
    // With a hasReadSeq of 8, unread rows with the seqs 0, 5, 8 and 9 give those with 5 and 8. A
    // row with 0 has no seq yet and cannot be compared.
    const read = unread.filter(({ seq }) => seq > 0 && seq <= state.hasReadSeq).map(({ clientMsgID }) => clientMsgID);
    if (read.length > 0) {
      await db.run('markConversationMessageAsRead', state.conversationID, read, selfID);
    }
  }

  async function conversationStates(states: ConvState[], held?: Set<string>) {
    const next: ImConversation[] = [];
    for (const { latestMsg, ...state } of states) {
      await dropClearedHistory(state);
      // Looked up after the await above, because the conversation may have changed while the
      // history was cleared.
      const local = conversations.get(state.conversationID);
      await markReadElsewhere(local, state);
      next.push(mergeState(local, state, latestMsg));
    }
    await conversations.store(next, held);
  }

  return {
    conversationStates,
    missedSignals,
    // Tells the app before the collected writes have finished, and resolves once they have. If a
    // write fails, the promise rejects although the messages may already have been emitted.
    async receive(events) {
      const messages: ImMessage[] = [];
      const calls: ImMessage[] = [];
      // Holds what the app will be told. Its own order does not matter, as the list of arrival is
      // filtered through it at the end.
      const raised = new Set<ImMessage>();
      const chats = new Map<string, { messages: ImMessage[]; state: Omit<ConvState, 'latestMsg'> }>();
      for (const event of events) {
        const message = withConversationID(event.message);
        messages.push(message);
        if (event.conversation) {
          const { conversationID } = event.conversation;
          // Later events of a chat add to the same array but replace the state, so the state of
          // the last event counts.
          const chat = chats.get(conversationID);
          chat?.messages.push(message);
          chats.set(conversationID, { messages: chat?.messages ?? [message], state: event.conversation });
        } else if (isCallSignal(message)) calls.push(message);
        else raised.add(message);
      }

      // The database works in order: who reads it after these events finds what they tell.
      const writes: Promise<unknown>[] = [];
      const next: ImConversation[] = [];
      for (const [conversationID, chat] of chats) {
        await dropClearedHistory(chat.state);
        // The IDs that were added are known at once, while the writing itself goes on and is
        // awaited with the others at the end.
        const { added, written } = await tables.startStoring(conversationID, chat.messages);
        writes.push(written);
        // A message whose ID is not among the added ones is not announced again.
        for (const message of chat.messages) if (added.has(message.clientMsgID)) raised.add(message);
        next.push(mergeState(conversations.get(conversationID), chat.state, chat.messages.at(-1) ?? null));
      }
      writes.push(conversations.store(next));

      // During a hold call signals are not kept back with the messages: they go out at once as
      // missed ones, which must not ring.
      if (waiting) missedSignals(calls);
      else for (const signal of untoldSignals(calls)) raised.add(signal);
      // Restores the order of arrival across chats and calls, since the set was filled chat by
      // chat with the signals last.
      const live = messages.filter((message) => raised.has(message));
      if (waiting) waiting.push(...live);
      else if (live.length > 0) emit('OnRecvNewMessages', live);
      conversations.announceUnread();
      await Promise.all(writes);
    },
    async change({ conversationID, items, conversation }, held) {
      const deleted = items.filter(({ status }) => status === MESSAGE_STATUS.deleted).map(withConversationID);
      const edited = items.filter(({ status }) => status !== MESSAGE_STATUS.deleted);
      const deletedIDs = deleted.map(({ clientMsgID }) => clientMsgID);
      // Goes through the rows that are really there, so a deletion of something never stored
      // writes nothing. The row stays, marked as deleted and without its content.
      for (const { clientMsgID } of await tables.findMany(conversationID, deletedIDs)) {
        await tables.update(conversationID, clientMsgID, { status: MESSAGE_STATUS.deleted, content: '', ex: '' });
      }
      await tables.store(conversationID, edited);
      await conversationStates([conversation], held);
      // The events come after table and conversation are up to date, so an app that reads again on
      // hearing them finds the new state.
      for (const message of deleted) emit('OnMsgDeleted', message);
      if (edited.length > 0) emit('OnMessagesEdited', edited);
      conversations.announceUnread();
    },
    async peerRead({ conversationID, hasReadSeq, readTime }) {
      const local = conversations.get(conversationID);
      if (!local) return;
      // The same query as for reading elsewhere, but with the peer's ID instead of the own: it
      // gives this user's messages that the peer had not read.
      const unread = await db.list<MessageRow>('getUnreadMessage', conversationID, local.userID);
      const msgIDList = unread.filter(({ seq }) => seq > 0 && seq <= hasReadSeq).map((row) => row.clientMsgID);
      // A repeated receipt finds nothing left to mark and ends here without an event.
      if (msgIDList.length === 0) return;
      await db.run('markConversationMessageAsRead', conversationID, msgIDList, local.userID);
      emit('OnRecvC2CReadReceipt', { msgIDList, readTime });
    },
    holdMessages() {
      const held: ImMessage[] = [];
      waiting = held;
      // Emits all that was collected as one event. If another hold has begun since, `waiting` is
      // that one's list and stays in place. Call this once, as the list is not emptied.
      return () => {
        if (waiting === held) waiting = null;
        if (held.length > 0) emit('OnRecvNewMessages', held);
      };
    },
  };
}
