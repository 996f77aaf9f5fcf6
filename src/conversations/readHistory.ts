import { textOf } from '@/base/records';
import { IMSDK } from '@/im/imsdk';
import type { HistoryPage } from '@/im/sdkOperations';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import type { HistoryWindow } from '@/messages/historyState';
import { IMAGE_SEND_MAX, imageGroupIDOf } from '@/messages/messageMedia';
import { noteDeletedMessage } from '@/messages/messageOrder';
import { HISTORY_CONTEXT_COUNT } from '@/messages/unreadDivider';

/** One message as it is stored now; nothing when there is none. */
export async function readStoredMessage(conversationID: string, clientMsgID: string): Promise<ImMessage | undefined> {
  const { data } = await IMSDK.findMessageList([{ conversationID, clientMsgIDList: [clientMsgID] }]);
  return data.findResultItems
    ?.flatMap(({ messageList }) => messageList)
    .find((message) => message.clientMsgID === clientMsgID);
}

/** An answer holds a copy of what it quotes; only the message itself knows that it has been deleted since. */
async function noteDeletedQuotes(conversationID: string, messages: readonly ImMessage[]): Promise<void> {
  const clientMsgIDList = messages.flatMap(({ quoteElem }) => textOf(quoteElem?.quoteMessage?.clientMsgID) || []);
  if (clientMsgIDList.length === 0) return;
  const answer = await IMSDK.findMessageList([{ conversationID, clientMsgIDList }]).catch(() => undefined);
  for (const { clientMsgID, status } of answer?.data.findResultItems?.flatMap(({ messageList }) => messageList) ?? []) {
    if (status === MESSAGE_STATUS.deleted) noteDeletedMessage(clientMsgID);
  }
}

/** Reads a page on either side of the given message. */
async function readPage(
  side: 'older' | 'newer',
  conversationID: string,
  startClientMsgID: string,
  count: number,
): Promise<HistoryPage> {
  const query = { conversationID, startClientMsgID, count, viewType: 0 as const };
  const { data } = await (side === 'older'
    ? IMSDK.getAdvancedHistoryMessageList(query)
    : IMSDK.getAdvancedHistoryMessageListReverse(query));
  const { messageList, isEnd } = data;
  // Only from a message that the server has numbered one can read on: all unsent ones on the way there come together.
  const hasMore = !isEnd && messageList.length >= count;
  if (hasMore && !messageList.some(({ seq }) => seq > 0)) {
    return readPage(side, conversationID, startClientMsgID, count * 4);
  }
  await noteDeletedQuotes(conversationID, messageList);
  return data;
}

const readBefore = (conversationID: string, startClientMsgID: string, count: number) =>
  readPage('older', conversationID, startClientMsgID, count);

/**
 * The messages before the given one, or the newest for ''. Pictures that were sent together come together: were some
 * of them to follow with the next page, the row that shows them would become another one under the reader's eyes.
 */
export async function readOlder(conversationID: string, startClientMsgID: string, count: number): Promise<HistoryPage> {
  const page = await readBefore(conversationID, startClientMsgID, count);
  const [oldest] = page.messageList;
  const groupID = oldest && imageGroupIDOf(oldest);
  if (!groupID || page.isEnd) return page;
  const before = await readBefore(conversationID, oldest.clientMsgID, IMAGE_SEND_MAX - 1).catch(() => undefined);
  // Without them the page is still worth showing.
  if (!before) return page;
  const start = before.messageList.findLastIndex((message) => imageGroupIDOf(message) !== groupID) + 1;
  const messageList = [...before.messageList.slice(start), ...page.messageList];
  return { messageList, isEnd: before.isEnd && start === 0 };
}

/** The messages after the given one. */
export const readNewer = (conversationID: string, startClientMsgID: string, count: number) =>
  readPage('newer', conversationID, startClientMsgID, count);

/** A message with its neighbours; nothing when it is gone. Fails when none of them can be read. */
export async function readAround(conversationID: string, message: ImMessage): Promise<HistoryWindow | undefined> {
  const { clientMsgID } = message;
  const unread: HistoryPage = { messageList: [], isEnd: false };
  const [older, copy, newer] = await Promise.all([
    readOlder(conversationID, clientMsgID, HISTORY_CONTEXT_COUNT).catch(() => unread),
    readStoredMessage(conversationID, clientMsgID).catch(() => message),
    readNewer(conversationID, clientMsgID, HISTORY_CONTEXT_COUNT).catch(() => unread),
  ]);
  if (!copy || copy.status === MESSAGE_STATUS.deleted) return undefined;
  if (older.messageList.length + newer.messageList.length === 0) {
    if (older === unread || newer === unread) throw new Error('no neighbour can be read');
    return undefined;
  }
  const messageList = [...older.messageList, copy, ...newer.messageList];
  return { messageList, hasMoreOld: !older.isEnd, hasMoreNew: !newer.isEnd };
}
