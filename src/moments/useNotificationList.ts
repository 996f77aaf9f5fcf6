import { useEffect } from 'react';
import { fetchMomentNotifyList } from '@/api/momentsApi';
import { serverNow } from '@/base/serverClock';
import { useLatest } from '@/base/useLatest';
import { usePagedAnswer } from '@/components/useAnswer';
import { askAgain } from '@/store/queries';
import { useMomentNotifyStore } from '@/store/useMomentNotifyStore';

const NOTIFICATIONS = ['momentNotifications'];
const FIRST = { at: 0, id: '' };

useMomentNotifyStore.subscribe(({ newSignalSeq }, before) => {
  if (newSignalSeq !== before.newSignalSeq) askAgain(NOTIFICATIONS);
});

/** What friends did with one's posts, as long as the page is open; the first look marks it as read. */
export function useNotificationList() {
  const { data, isPending, isRefetchError, more, refetch, loadMore } = usePagedAnswer({
    queryKey: NOTIFICATIONS,
    queryFn: async ({ pageParam: { at, id } }) => (await fetchMomentNotifyList(at, id)).data ?? {},
    initialPageParam: FIRST,
    getNextPageParam: ({ hasMore, nextCursorAt = 0, nextCursorID = '' }) =>
      hasMore === true ? { at: nextCursorAt, id: nextCursorID } : null,
  });
  const items = data?.pages.flatMap(({ notifications = [] }) => notifications);

  const newest = useLatest(items?.[0]?.createdAt);
  const isSeen = data !== undefined;
  useEffect(() => {
    if (isSeen) void useMomentNotifyStore.getState().markAllRead(newest.current ?? serverNow());
  }, [isSeen]);
  return { items, isPending, isOffline: isRefetchError, more, refresh: refetch, loadMore };
}
