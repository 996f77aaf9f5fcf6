import { useCallback, useEffect, useState } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { useMessageStore } from '@/messages/useMessageStore';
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

  // What arrives while the page is open stands at its top, and what is deleted goes.
  useEffect(() => {
    const readNewest = async () => {
      try {
        const newest = await fetchMediaItems({ conversationID, kind, isSaved }, NEWEST_MEDIA);
        setPages((before) => ({ ...before, items: mergeMediaItems(before.items, newest.items) }));
      } catch (error) {
        diagLog(`chatMedia: reading what has arrived failed ${describeError(error)}`, 'warn');
      }
    };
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
  }, [conversationID, kind, isSaved]);

  const status = statusOf(pages);
  return { status, items, isLacking, paging, loadMore };
}
