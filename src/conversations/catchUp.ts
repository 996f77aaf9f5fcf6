/** Keeps the list of an open chat whole over lost connections, without moving a reader. */
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { latestMessageOf } from '@/im/latestMessage';
import { MESSAGE_STATUS } from '@/im/types';
import { type HistoryState, noteHole } from '@/messages/historyState';
import { type UnreadFacts, unreadDividerOf } from '@/messages/unreadDivider';
import { hearMessages, updateStoredMessage } from '@/messages/useMessageStore';
import { createLaterRetry } from '@/store/laterRetry';
import { isSyncBusy, onSynced, useConnectionStore } from '@/store/useConnectionStore';
import { findConversation, useConversationStore } from '@/store/useConversationStore';
import { selfUserID } from '@/store/useUserStore';
import type { History } from './history';

const UNSENT: readonly number[] = [MESSAGE_STATUS.sending, MESSAGE_STATUS.failed];
const CATCH_UP_DELAY_MS = 600;
const RETRY_AFTER_MS = 5000;

/** Whether the message behind which others are missing belongs to a history that was cleared on another device. */
async function isHoleCleared({ conversationID, messageList, hole }: HistoryState): Promise<boolean> {
  const last = messageList.find(({ clientMsgID }) => clientMsgID === hole?.after);
  const [conversation] = (await IMSDK.getMultipleConversation([conversationID])).data;
  return last !== undefined && (!conversation || last.seq < conversation.minSeq);
}

/** Reads on from where something may be missing. */
async function closeHole({ store, open, loadNewer }: History): Promise<void> {
  // What is only just being read may have been read too early.
  await open();
  if (store.getState().phase === 'failed') return;
  store.setState((state) => noteHole(state, selfUserID()));
  while (store.getState().hole?.after && (await loadNewer()));
  const { hole } = store.getState();
  if (!hole) return;
  // What a full storage did not take is not found either, but stays on the screen.
  if (hole.after && !(await isHoleCleared(store.getState()))) return;
  store.setState({ phase: 'kept', hole: { after: '' } });
  await open();
}

/**
 * Nobody on this page hears how it went on with what an earlier page left on its way, or with what was given up
 * here: it may have arrived all the same.
 */
async function refreshUnsent({ store }: History): Promise<void> {
  const statuses = () => new Map(store.getState().messageList.map(({ clientMsgID, status }) => [clientMsgID, status]));
  const before = statuses();
  const clientMsgIDList = [...before].flatMap(([id, status]) => (UNSENT.includes(status) ? id : []));
  if (clientMsgIDList.length === 0) return;
  const { conversationID } = store.getState();
  const { data } = await IMSDK.findMessageList([{ conversationID, clientMsgIDList }]);
  const now = statuses();
  for (const copy of data.findResultItems?.flatMap(({ messageList }) => messageList) ?? []) {
    const status = before.get(copy.clientMsgID);
    // One that is sent again meanwhile is ahead of its copy.
    if (copy.status !== status && now.get(copy.clientMsgID) === status) updateStoredMessage(copy);
  }
}

/** Nobody waits for the catching up. */
async function unattended(history: History, catchUp: () => Promise<void>): Promise<void> {
  try {
    await catchUp();
  } catch (error) {
    const { conversationID } = history.store.getState();
    diagLog(`messages: catching up failed conv=${conversationID.slice(-6)} ${describeError(error)}`, 'warn');
  }
}

const catchUpAfterSync = (history: History) =>
  unattended(history, async () => {
    const { store } = history;
    // After a full sync the server may know none of what is listed.
    if (useConnectionStore.getState().reinstall && !store.getState().newerCursor)
      store.setState({ hole: { after: '' } });
    await closeHole(history);
    await refreshUnsent(history);
  });

/** The chats list names the newest message of the conversation: reads on when the open chat lacks it. */
export const catchUpTo = (history: History, latestID: string): Promise<void> =>
  unattended(history, async () => {
    await refreshUnsent(history);
    const { messageList, hole } = history.store.getState();
    const isWhole = !hole && (messageList.at(-1)?.clientMsgID ?? '') === latestID;
    if (!isWhole && !messageList.some(({ status }) => status === MESSAGE_STATUS.sending)) await closeHole(history);
  });

/** The open chat hears of every change, and misses nothing, until the given function is called. */
export function keepCurrent(history: History): () => void {
  const { store, open, markUnread } = history;
  const { conversationID } = store.getState();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const later = createLaterRetry(RETRY_AFTER_MS, open);
  /** what a sync has found, until the first of it is listed */
  let missed: UnreadFacts | undefined;
  const stops = [
    store.subscribe(({ messageList }) => {
      if (!missed || !unreadDividerOf(messageList, missed, selfUserID())) return;
      const unread = missed;
      missed = undefined;
      // Whoever has written since then is not called away from that.
      if (messageList.at(-1)?.sendID !== selfUserID()) markUnread(unread);
    }),
    store.subscribe(({ phase, messageList }, before) => {
      // What is written meanwhile puts it off no further.
      if (phase === 'failed' && messageList !== before.messageList) return;
      if (phase === 'failed') later.plan();
      else later.stop();
    }),
    hearMessages(store),
    useConnectionStore.subscribe((now, before) => {
      if (now.state !== before.state) store.setState((state) => noteHole(state, selfUserID()));
      if (store.getState().phase === 'failed' && !isSyncBusy(now)) void open();
    }),
    onSynced(async () => {
      await catchUpAfterSync(history);
      missed = undefined;
    }),
    useConversationStore.subscribe((now, before) => {
      const conversation = findConversation(conversationID, now);
      if (conversation === findConversation(conversationID, before)) return;
      if (conversation?.unreadCount && useConnectionStore.getState().state === 'syncing') {
        // Whoever has left a chat open finds the line above what came while the phone was away.
        missed = { readSeq: conversation.hasReadSeq, count: conversation.unreadCount };
      }
      clearTimeout(timer);
      const latestID = latestMessageOf(conversation)?.clientMsgID ?? '';
      // The message itself normally arrives right after its conversation.
      timer = setTimeout(() => void catchUpTo(history, latestID), CATCH_UP_DELAY_MS);
    }),
  ];
  return () => {
    clearTimeout(timer);
    later.stop();
    for (const stop of stops) stop();
  };
}
