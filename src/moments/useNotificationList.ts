import { useCallback, useEffect, useRef, useState } from 'react';
import { fetchMomentNotifyList, type MomentNotification } from '@/api/momentsApi';
import { serverNow } from '@/base/serverClock';
import { createGenerationCounter } from '@/base/singleFlight';
import { useMomentNotifyStore } from '@/store/useMomentNotifyStore';

interface NotificationList {
  phase: 'loading' | 'ready' | 'error';
  items: readonly MomentNotification[];
  /** the next page */
  more: 'idle' | 'loading' | 'error' | 'end';
  /** what is shown could not be refreshed */
  offline: boolean;
  cursorAt: number;
  cursorID: string;
}

const EMPTY: NotificationList = {
  phase: 'loading',
  items: [],
  more: 'idle',
  offline: false,
  cursorAt: 0,
  cursorID: '',
};

async function fetchPage(cursorAt?: number, cursorID?: string) {
  const {
    notifications,
    nextCursorAt = 0,
    nextCursorID = '',
    hasMore,
  } = (await fetchMomentNotifyList(cursorAt, cursorID)).data ?? {};
  const more: NotificationList['more'] = hasMore === true ? 'idle' : 'end';
  return { items: notifications ?? [], more, cursorAt: nextCursorAt, cursorID: nextCursorID };
}

/** What friends did with one's posts, as long as the page is open; the first look marks it as read. */
export function useNotificationList() {
  const [list, setList] = useState(EMPTY);
  const newSignalSeq = useMomentNotifyStore((state) => state.newSignalSeq);
  const isMarkedRead = useRef(false);
  const [refreshes] = useState(createGenerationCounter);

  const refresh = useCallback(async () => {
    const own = refreshes.bump();
    setList((now) => (now.phase === 'error' ? EMPTY : now));
    try {
      const page = await fetchPage();
      if (!refreshes.isCurrent(own)) return;
      setList({ ...page, phase: 'ready', offline: false });
      if (isMarkedRead.current) return;
      isMarkedRead.current = true;
      void useMomentNotifyStore.getState().markAllRead(page.items[0]?.createdAt ?? serverNow());
    } catch (error) {
      if (!refreshes.isCurrent(own)) return;
      console.warn('[moments-notify] refresh failed', error);
      setList((now) => (now.items.length > 0 ? { ...now, offline: true } : { ...now, phase: 'error' }));
    }
  }, [refreshes]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every signal of a new one is a reason
  useEffect(() => void refresh(), [refresh, newSignalSeq]);

  const loadMore = async () => {
    const { phase, more, cursorAt, cursorID } = list;
    if (phase !== 'ready' || more === 'loading' || more === 'end') return;
    /** A refresh has begun the list anew: this page would leave a gap. */
    const unlessStale = (change: (now: NotificationList) => Partial<NotificationList>) =>
      setList((now) => (now.cursorID === cursorID ? { ...now, ...change(now) } : now));
    unlessStale(() => ({ more: 'loading' }));
    try {
      const { items, ...facts } = await fetchPage(cursorAt, cursorID);
      unlessStale((now) => {
        const shown = new Set(now.items.map(({ id }) => id));
        return { ...facts, items: [...now.items, ...items.filter(({ id }) => !shown.has(id))] };
      });
    } catch (error) {
      console.warn('[moments-notify] loadMore failed', error);
      unlessStale(() => ({ more: 'error' }));
    }
  };
  return { list, refresh, loadMore };
}
