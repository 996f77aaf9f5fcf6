import { createSingleFlight } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { readWatermark } from '@/diagnostics/readWatermark';
import type { ImMessage } from '@/im/types';
import { FIRST_PAGE_MAX, needsAnchoredUnread } from '@/messages/unreadDivider';
import { currentPushMark, getMessageShard, type MessageShard, useMessageStore } from '@/messages/useMessageStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { selfUserID } from '@/store/useUserStore';
import { fetchHasReadSeq, findFirstUnread } from './firstUnread';
import { createInflightSet } from './idempotency';
import { readAround, readNewer, readOlder, readStoredMessage } from './readHistory';

const PAGE_SIZE = 40;
const LOCATE_MAX_PAGES = 8;

const firstScreens = createInflightSet();
const olderPages = createInflightSet();
const newerPages = createSingleFlight();
const locates = createInflightSet();

export type HistoryPhase = 'loading' | 'failed' | 'ready';

export function historyPhaseOf(shard: MessageShard): HistoryPhase {
  const { messageList, initLoading, initFailed, unreadPending, hideCached } = shard;
  if (messageList.length > 0) return initLoading && (unreadPending || hideCached) ? 'loading' : 'ready';
  if (initLoading) return 'loading';
  return initFailed ? 'failed' : 'ready';
}

const firstPageSize = (unread: number) => Math.min(FIRST_PAGE_MAX, PAGE_SIZE + unread);

const warn = (what: string, conversationID: string, error: unknown) =>
  diagLog(`messages: ${what} conv=${conversationID.slice(-6)} ${describeError(error)}`, 'warn');

/** An empty answer proves nothing while the core is still finding out what there is. */
function mayBeEmpty(): boolean {
  const { state, firstSyncSettled } = useConnectionStore.getState();
  return state === 'connected' && firstSyncSettled;
}

/** Shows a chat with very many unread messages at the first of them; false when that cannot be done. */
async function showAroundFirstUnread(
  conversationID: string,
  { anchorGen, unreadPending }: MessageShard,
  readSeq: number | null,
): Promise<boolean> {
  if (!unreadPending) return false;
  const { count, selfID } = unreadPending;
  try {
    const first = await findFirstUnread(conversationID, { readSeq, count }, selfID);
    const window = first && (await readAround(conversationID, first));
    if (!window) return false;
    return useMessageStore.getState().applyWindow(conversationID, window, anchorGen, first.clientMsgID);
  } catch (error) {
    warn('锚定首条未读失败，回落常规首屏', conversationID, error);
    return false;
  }
}

/** The page does not wait for the read position: both are asked for at once. */
async function showNewestPage(
  conversationID: string,
  shard: MessageShard,
  readPosition: Promise<number | null>,
  least: number,
): Promise<void> {
  const { anchorGen, unreadPending } = shard;
  const { applyHistoryPage, markInitFailed } = useMessageStore.getState();
  const mark = currentPushMark();
  try {
    const newest = readOlder(conversationID, '', Math.max(firstPageSize(unreadPending?.count ?? 0), least));
    const [{ messageList, isEnd }, readSeq] = await Promise.all([newest, readPosition]);
    if (getMessageShard(conversationID).anchorGen !== anchorGen) return;
    if (messageList.length === 0 && !mayBeEmpty()) markInitFailed(conversationID);
    else applyHistoryPage(conversationID, messageList, isEnd, false, anchorGen, readSeq, mark);
  } catch (error) {
    warn('首屏失败', conversationID, error);
    if (getMessageShard(conversationID).anchorGen === anchorGen) markInitFailed(conversationID);
  }
}

/** Reads the same stretch of the history again. */
async function refreshWindow(conversationID: string, { messageList, newerCursor, anchorGen }: MessageShard) {
  const newest = await readStoredMessage(conversationID, newerCursor).catch(() => undefined);
  const older = newest && (await readOlder(conversationID, newerCursor, messageList.length).catch(() => undefined));
  if (!older) return showNewestMessages(conversationID);
  const window = { messageList: [...older.messageList, newest], hasMoreOld: !older.isEnd, hasMoreNew: true };
  useMessageStore.getState().applyWindow(conversationID, window, anchorGen);
}

/**
 * Loads what a chat shows when it opens. Whoever comes back to it from another page (`isReturn`) finds all the messages
 * that were there, and so the place where they were reading.
 */
export async function loadFirstScreen(conversationID: string, { isReturn = false } = {}): Promise<void> {
  if (!selfUserID() || !conversationID) return;
  const shard = getMessageShard(conversationID);
  // Each visit loads its own: what an earlier one still waits for is dropped when it comes.
  const visit = `${conversationID}:${shard.anchorGen}`;
  if (!firstScreens.begin(visit)) return;
  try {
    const { unreadPending, anchorGen } = shard;
    const readPosition = unreadPending ? readWatermark(conversationID, fetchHasReadSeq) : Promise.resolve(null);
    if (unreadPending && needsAnchoredUnread(unreadPending.count)) {
      const isStale = () => getMessageShard(conversationID).anchorGen !== anchorGen;
      const readSeq = await readPosition;
      if (isStale() || (await showAroundFirstUnread(conversationID, shard, readSeq)) || isStale()) return;
    }
    if (shard.hasMoreNew) return await refreshWindow(conversationID, shard);
    const least = isReturn ? shard.messageList.length + (unreadPending?.count ?? 0) : 0;
    await showNewestPage(conversationID, shard, readPosition, least);
  } finally {
    firstScreens.end(visit);
  }
}

const isListed = (conversationID: string, clientMsgID: string) =>
  getMessageShard(conversationID).messageList.some((message) => message.clientMsgID === clientMsgID);

/** True when a page was added. */
export async function loadOlderPage(conversationID: string): Promise<boolean> {
  const { hasMoreOld, messageList, anchorGen } = getMessageShard(conversationID);
  const oldest = messageList[0];
  if (!hasMoreOld || !oldest || !olderPages.begin(conversationID)) return false;
  try {
    const page = await readOlder(conversationID, oldest.clientMsgID, PAGE_SIZE);
    // Another stretch of the history may have taken its place.
    if (!isListed(conversationID, oldest.clientMsgID)) return false;
    const { applyHistoryPage } = useMessageStore.getState();
    return applyHistoryPage(conversationID, page.messageList, page.isEnd, true, anchorGen);
  } catch (error) {
    warn('翻页失败', conversationID, error);
    return false;
  } finally {
    olderPages.end(conversationID);
  }
}

async function readNewerPage(conversationID: string): Promise<boolean> {
  const { hasMoreNew, newerCursor, anchorGen } = getMessageShard(conversationID);
  if (!hasMoreNew || !newerCursor) return false;
  try {
    const { messageList, isEnd } = await readNewer(conversationID, newerCursor, PAGE_SIZE);
    if (getMessageShard(conversationID).newerCursor !== newerCursor) return false;
    return useMessageStore.getState().appendNewerPage(conversationID, messageList, isEnd, anchorGen);
  } catch (error) {
    warn('向新翻页失败', conversationID, error);
    return false;
  }
}

/** True when a page was added. Who wants to get to the end also waits for a page that the list has asked for. */
export const loadNewerPage = (conversationID: string): Promise<boolean> =>
  newerPages(conversationID, () => readNewerPage(conversationID));

/** Shows the newest messages, however far from them the list ends. */
export async function showNewestMessages(conversationID: string): Promise<void> {
  const { hasMoreNew, anchorGen } = getMessageShard(conversationID);
  if (!hasMoreNew) return;
  try {
    const { messageList, isEnd } = await readOlder(conversationID, '', PAGE_SIZE);
    const window = { messageList, hasMoreOld: !isEnd, hasMoreNew: true };
    useMessageStore.getState().applyWindow(conversationID, window, anchorGen);
    // What has come since then was not listed.
    await readNewerPage(conversationID);
  } catch (error) {
    warn('回到最新失败', conversationID, error);
  }
}

/** Whether the list begins so shortly after a message that paging back leads to it. */
function isShortlyBefore({ seq }: ImMessage, { messageList }: MessageShard): boolean {
  const oldest = messageList.find((listed) => listed.seq > 0)?.seq ?? 0;
  return seq < oldest && seq >= oldest - LOCATE_MAX_PAGES * PAGE_SIZE;
}

/** Brings a message into the list, with its neighbours; false when it is gone, or is being looked for already. */
export async function locateMessage(conversationID: string, clientMsgID: string): Promise<boolean> {
  if (!locates.begin(conversationID)) return false;
  const isFound = () => isListed(conversationID, clientMsgID);
  try {
    if (isFound()) return true;
    let stored = await readStoredMessage(conversationID, clientMsgID);
    // An old message may not be on this device before it is paged to.
    if (!stored || isShortlyBefore(stored, getMessageShard(conversationID))) {
      for (let pages = 0; pages < LOCATE_MAX_PAGES && (await loadOlderPage(conversationID)); pages += 1) {
        if (isFound()) return true;
      }
      stored ??= await readStoredMessage(conversationID, clientMsgID);
    }
    const { anchorGen } = getMessageShard(conversationID);
    const window = stored && (await readAround(conversationID, stored));
    if (window) useMessageStore.getState().applyWindow(conversationID, window, anchorGen);
    return isFound();
  } catch (error) {
    warn('定位消息失败', conversationID, error);
    return false;
  } finally {
    locates.end(conversationID);
  }
}
