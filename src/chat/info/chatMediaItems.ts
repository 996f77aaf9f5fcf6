import { messageTextOf } from '@/chat/bubbles/RichText';
import { safeDownloadName } from '@/format/fileNames';
import { webLinksOf } from '@/format/findLinks';
import { IMSDK } from '@/im/imsdk';
import { CHAT_CONTENT_TYPES, type ImMessage, SEARCH_FROM_NEWEST } from '@/im/types';
import { expandCollected } from '@/messages/collectedMessage';
import type { ChatMediaKind } from './chatMediaKinds';

/** One message as the media browser lists it. */
export interface ChatMediaItem {
  /** of the message in this chat */
  id: string;
  /** when it came into this chat */
  sendTime: number;
  /** the message itself; in the saved chat what the user has saved */
  message: ImMessage;
  /** the name of a file, or a link */
  title: string;
}

const MEDIA_PAGE_SIZE = 50;
const MEDIA_MAX_PAGES = 6;

/** Nothing for a message that this kind of list does not hold; one for each link. */
export function mediaItemsOf(stored: ImMessage, { key, contentTypes }: ChatMediaKind): ChatMediaItem[] {
  const message = expandCollected(stored) ?? stored;
  const { clientMsgID: id, sendTime = 0 } = stored;
  if (!id || !contentTypes.some((type) => type === message.contentType)) return [];
  if (key === 'photosVideos') return [{ id, sendTime, message, title: '' }];
  if (key === 'files') {
    const { sourceUrl = '', fileName } = message.fileElem ?? {};
    return [{ id, sendTime, message, title: safeDownloadName(sourceUrl, fileName, '') }];
  }
  return [...new Set(webLinksOf(messageTextOf(message)))].map((title) => ({ id, sendTime, message, title }));
}

/** Where a page begins. By time, since the number of messages before it changes whenever one is deleted. */
export interface MediaPlace {
  /** in seconds */
  until: number;
  /** from 1, for more messages of one second than a page holds */
  pageIndex: number;
}

export const NEWEST_MEDIA: MediaPlace = { until: SEARCH_FROM_NEWEST, pageIndex: 1 };

function placeAfter({ until, pageIndex }: MediaPlace, oldest: number): MediaPlace {
  const next = Math.ceil(oldest / 1000);
  return next < until ? { until: next, pageIndex: 1 } : { until, pageIndex: pageIndex + 1 };
}

export interface MediaQuery {
  conversationID: string;
  kind: ChatMediaKind;
  /** the chat with oneself, where most messages are wrapped in another */
  isSaved: boolean;
}

interface MediaPage {
  items: ChatMediaItem[];
  next: MediaPlace;
  hasMore: boolean;
  /** older messages are still on their way to this device */
  isLacking: boolean;
}

/** The next items of a chat, the newest first, from what is on the device. */
export async function fetchMediaItems(query: MediaQuery, from: MediaPlace): Promise<MediaPage> {
  const { conversationID, kind, isSaved } = query;
  const maxPages = isSaved || kind.key === 'links' ? MEDIA_MAX_PAGES : 1;
  const page: MediaPage = { items: [], next: from, hasMore: true, isLacking: false };
  for (let read = 0; page.hasMore && read < maxPages && page.items.length < MEDIA_PAGE_SIZE; read += 1) {
    const { data } = await IMSDK.searchLocalMessages({
      conversationID,
      keywordList: [],
      messageTypeList: isSaved ? [...kind.contentTypes, CHAT_CONTENT_TYPES.custom] : [...kind.contentTypes],
      searchTimePosition: page.next.until,
      pageIndex: page.next.pageIndex,
      count: MEDIA_PAGE_SIZE,
    });
    const messages = data.searchResultItems.flatMap(({ messageList }) => messageList);
    // The messages of the second at which it begins may be there already.
    const found = messages.flatMap((message) => mediaItemsOf(message, kind));
    page.items = mergeMediaItems(page.items, found);
    page.next = placeAfter(page.next, messages.at(-1)?.sendTime ?? 0);
    page.hasMore = messages.length === MEDIA_PAGE_SIZE;
    page.isLacking = data.isLacking === true;
  }
  return page;
}

/** Both lists in one, the newest first; equal times keep their order. */
export function mergeMediaItems(items: readonly ChatMediaItem[], more: readonly ChatMediaItem[]): ChatMediaItem[] {
  const known = new Set(items.map(({ id }) => id));
  return [...items, ...more.filter(({ id }) => !known.has(id))].sort((a, b) => b.sendTime - a.sendTime);
}
