import { serverNow } from '@/base/serverClock';
import type { ImMessage } from '@/im/types';
import { readOlder } from './readHistory';
import { findLocalMessage } from './sendPrepared';

const PAGE_COUNT = 100;
const PAGES_MAX = 10;
const CLOCKS_DIFFER_MS = 60_000;

/**
 * What stands in the chat of messages that an earlier page has built. A database that was filled anew doesn't know what the
 * one before it had sent, so the chat is read back to their time.
 */
export async function findLeftMessages(
  conversationID: string,
  clientMsgIDs: string[],
  builtAt: number,
): Promise<(ImMessage | undefined)[]> {
  const find = () => Promise.all(clientMsgIDs.map((id) => findLocalMessage(conversationID, id)));
  const since = builtAt + serverNow() - Date.now() - CLOCKS_DIFFER_MS;
  let found = await find();
  let start = '';
  for (let pages = 0; pages < PAGES_MAX && !found.every(Boolean); pages += 1) {
    const page = await readOlder(conversationID, start, PAGE_COUNT).catch(() => undefined);
    found = await find();
    const [oldest] = page?.messageList ?? [];
    if (!oldest || page?.isEnd || oldest.sendTime < since) break;
    start = oldest.clientMsgID;
  }
  return found;
}
