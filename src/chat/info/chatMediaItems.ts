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

interface FilteredPages<Raw, Kept> {
  /** from 1 */
  startPage: number;
  pageSize: number;
  /** as many pages are read at once to find a page of what is wanted */
  maxPages: number;
  fetchRaw: (page: number) => Promise<Raw[]>;
  /** what a message gives; nothing for one that is not wanted */
  keep: (raw: Raw) => Kept[];
}

interface FoundPages<Kept> {
  kept: Kept[];
  nextPage: number;
  hasMore: boolean;
}

async function fetchFilteredPages<Raw, Kept>(options: FilteredPages<Raw, Kept>): Promise<FoundPages<Kept>> {
  const { startPage, pageSize, maxPages, fetchRaw, keep } = options;
  const kept: Kept[] = [];
  let nextPage = startPage;
  while (nextPage < startPage + maxPages && kept.length < pageSize) {
    const raw = await fetchRaw(nextPage);
    nextPage += 1;
    kept.push(...raw.flatMap(keep));
    if (raw.length < pageSize) return { kept, nextPage, hasMore: false };
  }
  return { kept, nextPage, hasMore: true };
}

export interface MediaQuery {
  conversationID: string;
  kind: ChatMediaKind;
  /** the chat with oneself, where most messages are wrapped in another */
  isSaved: boolean;
}

/** The next items of a chat, the newest first, from what is on the device. */
export const fetchMediaItems = ({ conversationID, kind, isSaved }: MediaQuery, startPage: number) =>
  fetchFilteredPages({
    startPage,
    pageSize: MEDIA_PAGE_SIZE,
    maxPages: isSaved || kind.key === 'links' ? MEDIA_MAX_PAGES : 1,
    fetchRaw: async (pageIndex) => {
      const { data } = await IMSDK.searchLocalMessages({
        conversationID,
        keywordList: [],
        messageTypeList: isSaved ? [...kind.contentTypes, CHAT_CONTENT_TYPES.custom] : [...kind.contentTypes],
        searchTimePosition: SEARCH_FROM_NEWEST,
        pageIndex,
        count: MEDIA_PAGE_SIZE,
      });
      return data.searchResultItems.flatMap(({ messageList }) => messageList);
    },
    keep: (message) => mediaItemsOf(message, kind),
  });

/** Both lists in one, the newest first; equal times keep their order. */
export function mergeMediaItems(items: readonly ChatMediaItem[], more: readonly ChatMediaItem[]): ChatMediaItem[] {
  const known = new Set(items.map(({ id }) => id));
  return [...items, ...more.filter(({ id }) => !known.has(id))].sort((a, b) => b.sendTime - a.sendTime);
}
