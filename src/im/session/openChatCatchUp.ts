import { readErrCode } from '@/api/errorText';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { MESSAGE_STATUS } from '@/im/types';
import { currentPushMark, getMessageShard, updateStoredMessage, useMessageStore } from '@/messages/useMessageStore';
import { selfUserID } from '@/store/useUserStore';

/** Keeps the open chat's list whole over lost connections, without moving a reader. */

const PAGE = 40;
const FIRST_PAGE = 20;
const NOT_FOUND = 1004;
const UNSENT: readonly number[] = [MESSAGE_STATUS.sending, MESSAGE_STATUS.failed];

interface ReadingPoint {
  conversationID: string;
  /** the newest listed message that the server knows; '' = there was none */
  clientMsgID: string;
}

/** Where the open chat's list ended when the connection came back, or when reading on failed. */
let beforeSync: ReadingPoint | null = null;
const running = new Set<string>();

const isOpen = (conversationID: string) => useMessageStore.getState().activeConversationID === conversationID;

function readingPointOf(conversationID: string): ReadingPoint {
  const selfID = selfUserID();
  let newest = { seq: 0, clientMsgID: '' };
  for (const { seq, clientMsgID, sendID } of getMessageShard(conversationID).messageList) {
    // An own message that was numbered during the sync may stand behind others that are not listed yet.
    const mayFollowHole = sendID === selfID && newest.seq > 0 && seq > newest.seq + 1;
    if (seq > newest.seq && !mayFollowHole) newest = { seq, clientMsgID };
  }
  return { conversationID, clientMsgID: newest.clientMsgID };
}

/** A sync begins: what arrives from now on may leave a hole behind the last listed message. */
export function noteOpenChat(): void {
  const conversationID = useMessageStore.getState().activeConversationID;
  // The point of an earlier sync that could not be caught up with still holds.
  if (!conversationID || beforeSync?.conversationID === conversationID) return;
  beforeSync = readingPointOf(conversationID);
}

/** The sync has ended: reads on from where the list had ended. With `isAnew` the server may know none of it. */
export async function catchUpOpenChat(isAnew = false): Promise<void> {
  // A chat that was opened during the sync may lack something too.
  noteOpenChat();
  if (isAnew && beforeSync) beforeSync.clientMsgID = '';
  const point = beforeSync;
  if (!point) return;
  const hasCaughtUp = !isOpen(point.conversationID) || (await readOnFrom(point));
  if (hasCaughtUp && beforeSync === point) beforeSync = null;
  await refreshUnsent(point.conversationID);
}

/**
 * Nobody on this page hears how it went on with what an earlier page left on its way, or with what was given up
 * here: it may have arrived all the same.
 */
async function refreshUnsent(conversationID: string): Promise<void> {
  const statuses = () =>
    new Map(getMessageShard(conversationID).messageList.map(({ clientMsgID, status }) => [clientMsgID, status]));
  const before = statuses();
  const clientMsgIDList = [...before].flatMap(([id, status]) => (UNSENT.includes(status) ? id : []));
  if (clientMsgIDList.length === 0) return;
  try {
    const { data } = await IMSDK.findMessageList([{ conversationID, clientMsgIDList }]);
    const now = statuses();
    for (const copy of data.findResultItems?.flatMap(({ messageList }) => messageList) ?? []) {
      const status = before.get(copy.clientMsgID);
      // One that is sent again meanwhile is ahead of its copy.
      if (copy.status !== status && now.get(copy.clientMsgID) === status) updateStoredMessage(copy);
    }
  } catch (error) {
    diagLog(`unsent messages not read: ${describeError(error)}`, 'warn');
  }
}

/** The conversation has changed: reads on when it has a newer message than its open list. */
export async function resyncActiveConversationIfStale(conversationID: string, latestID: string): Promise<void> {
  if (!isOpen(conversationID)) return;
  await refreshUnsent(conversationID);
  const { messageList } = getMessageShard(conversationID);
  if ((messageList.at(-1)?.clientMsgID ?? '') === latestID) return;
  if (messageList.some(({ status }) => status === MESSAGE_STATUS.sending)) return;
  await readOnFrom(readingPointOf(conversationID));
}

/** Whether this message belongs to a history that was cleared on another device. */
async function isCleared(conversationID: string, clientMsgID: string): Promise<boolean> {
  const { seq = 0 } =
    getMessageShard(conversationID).messageList.find((listed) => listed.clientMsgID === clientMsgID) ?? {};
  const [conversation] = (await IMSDK.getMultipleConversation([conversationID])).data;
  return !conversation || seq < conversation.minSeq;
}

/** True when nothing more can be missing. */
async function readOnFrom(point: ReadingPoint): Promise<boolean> {
  const { conversationID, clientMsgID } = point;
  const shard = getMessageShard(conversationID);
  // The chat is loading anyway, or pages on to its newest end by itself.
  if (shard.initLoading || shard.unreadPending || shard.hasMoreNew) return true;
  if (running.has(conversationID)) return false;
  running.add(conversationID);
  try {
    if (clientMsgID) await appendNewerPages(conversationID, clientMsgID, shard.anchorGen);
    else await replaceFirstPage(conversationID, shard.anchorGen);
    return true;
  } catch (error) {
    diagLog(`resyncActiveConversationIfStale(${conversationID}) failed: ${describeError(error)}`, 'warn');
    // The next sync reads on from the same point; until then the list takes new messages at its end again.
    beforeSync ??= point;
    useMessageStore.getState().appendNewerPage(conversationID, [], true, shard.anchorGen);
    return false;
  } finally {
    running.delete(conversationID);
  }
}

async function appendNewerPages(conversationID: string, newestID: string, generation: number): Promise<void> {
  let startClientMsgID = newestID;
  for (let isEnd = false; !isEnd; ) {
    const query = { conversationID, startClientMsgID, count: PAGE, viewType: 0 as const };
    const page = await IMSDK.getAdvancedHistoryMessageListReverse(query).catch(async (error: unknown) => {
      // What a full storage did not take stays on the screen.
      if (readErrCode(error) === NOT_FOUND && (await isCleared(conversationID, startClientMsgID))) return null;
      throw error;
    });
    if (!page) return replaceFirstPage(conversationID, generation);
    const { messageList } = page.data;
    const last = messageList.at(-1);
    isEnd = page.data.isEnd || !last;
    if (!useMessageStore.getState().appendNewerPage(conversationID, messageList, isEnd, generation)) return;
    startClientMsgID = last?.clientMsgID ?? '';
  }
}

async function replaceFirstPage(conversationID: string, generation: number): Promise<void> {
  const mark = currentPushMark();
  const query = { conversationID, startClientMsgID: '', count: FIRST_PAGE, viewType: 0 as const };
  const { messageList, isEnd } = (await IMSDK.getAdvancedHistoryMessageList(query)).data;
  if (!isOpen(conversationID)) return;
  useMessageStore.getState().applyHistoryPage(conversationID, messageList, isEnd, false, generation, undefined, mark);
}
