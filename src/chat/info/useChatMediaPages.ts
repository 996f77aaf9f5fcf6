import { useCallback, useEffect, useState } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { useMessageStore } from '@/messages/useMessageStore';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { useRetryOnReconnect } from '@/store/contactViews';
import type { AsyncStatus } from '@/ui/AsyncView';
import type { PagedStatus } from '@/ui/PagedFooter';
import {
  type ChatMediaItem,
  fetchMediaItems,
  type MediaPlace,
  type MediaQuery,
  mergeMediaItems,
  NEWEST_MEDIA,
} from './chatMediaItems';

/** How soon an empty page shows what the device has got since. */
const FOLLOW_MS = 2000;

interface MediaPages {
  items: ChatMediaItem[];
  next: MediaPlace;
  isLacking: boolean;
  paging: PagedStatus;
}

/** A list without items is only empty once the whole history was looked through. */
function statusOf({ items, paging }: MediaPages): AsyncStatus {
  if (items.length > 0) return 'data';
  if (paging === 'end') return 'empty';
  return paging === 'error' ? 'error' : 'loading';
}

/** The media of one kind in a chat, page after page. Another query needs another component. */
export function useChatMediaPages({ conversationID, kind, isSaved }: MediaQuery) {
  const [pages, setPages] = useState<MediaPages>({
    items: [],
    next: NEWEST_MEDIA,
    isLacking: false,
    paging: 'idle',
  });
  const { items, next, isLacking, paging } = pages;

  const loadMore = useCallback(async () => {
    setPages((before) => ({ ...before, paging: 'loading' }));
    try {
      const found = await fetchMediaItems({ conversationID, kind, isSaved }, next);
      setPages((before) => ({
        items: mergeMediaItems(before.items, found.items),
        next: found.next,
        isLacking: found.isLacking,
        paging: found.hasMore ? 'idle' : 'end',
      }));
    } catch (error) {
      diagLog(`chatMedia: ${next === NEWEST_MEDIA ? '首屏' : '翻页'}失败 ${describeError(error)}`, 'warn');
      setPages((before) => ({ ...before, paging: 'error' }));
    }
  }, [conversationID, kind, isSaved, next]);

  // The newest pages may hold nothing of the kind: it goes on by itself until there is something to see.
  const mustGoOn = items.length === 0 && paging === 'idle';
  useEffect(() => {
    if (mustGoOn) void loadMore();
  }, [mustGoOn, loadMore]);

  const readNewest = useCallback(async () => {
    try {
      const newest = await fetchMediaItems({ conversationID, kind, isSaved }, NEWEST_MEDIA);
      const { isLacking, hasMore } = newest;
      setPages((before) => {
        const items = mergeMediaItems(before.items, newest.items);
        const isFirst = before.items.length === 0 && items.length > 0;
        return isFirst
          ? { items, isLacking, next: newest.next, paging: hasMore ? 'idle' : 'end' }
          : { ...before, items, isLacking };
      });
    } catch (error) {
      diagLog(`chatMedia: reading what has arrived failed ${describeError(error)}`, 'warn');
    }
  }, [conversationID, kind, isSaved]);

  // What arrives while the page is open stands at its top, and what is deleted goes.
  useEffect(() => {
    const onActivity = () => void readNewest();
    window.addEventListener('vrelmoot:message-activity', onActivity);
    const stop = useMessageStore.subscribe(({ lastDeletedID }, before) => {
      if (lastDeletedID === before.lastDeletedID) return;
      setPages((shown) => ({ ...shown, items: shown.items.filter(({ id }) => id !== lastDeletedID) }));
    });
    return () => {
      window.removeEventListener('vrelmoot:message-activity', onActivity);
      stop();
    };
  }, [readNewest]);

  const status = statusOf(pages);
  // Nobody tells of what a new device, or one that was offline, fetches bit by bit.
  const isFollowing = usePageVisible() && status === 'empty';
  useEffect(() => {
    if (!isFollowing) return;
    const timer = setInterval(() => void readNewest(), FOLLOW_MS);
    return () => clearInterval(timer);
  }, [isFollowing, readNewest]);
  useRetryOnReconnect(status === 'error', loadMore);
  return { status, items, isLacking, paging, loadMore };
}
