import { type InfiniteData, keepPreviousData } from '@tanstack/react-query';
import { useState } from 'react';
import { type AiActivityPage, deleteAiActivity, listAiActivity } from '@/api/aiOpsApi';
import { serverNow } from '@/base/serverClock';
import { usePagedAnswer } from '@/components/useAnswer';
import { queries, sendChange } from '@/store/queries';
import { permitted } from './permitted';

export interface ActivityFilter {
  /** '' = all, in each of them */
  kind: string;
  aiUserID: string;
  groupID: string;
}

const ACTIVITY = ['ai', 'activity'];

/** What the operator's AI has said, newest first. */
export function useAiActivity(filter: ActivityFilter) {
  const { kind, ...whose } = filter;
  const { data, error, isPlaceholderData, more, refetch, loadMore } = usePagedAnswer({
    queryKey: [...ACTIVITY, filter],
    queryFn: async ({ pageParam: cursor }) =>
      (await listAiActivity({ ...whose, kinds: kind ? [kind] : [], cursor })).data,
    initialPageParam: '',
    getNextPageParam: ({ nextCursor }) => nextCursor || null,
    // the groups to choose from stay while another choice is loaded
    placeholderData: keepPreviousData,
  });
  const named = data?.pages[0]?.facets?.groups;
  const [groups, setGroups] = useState(named ?? []);
  // an answer may leave them out: then those of the one before stay
  if (named && named !== groups) setGroups(named);
  const { status, isDenied } = permitted({ data: isPlaceholderData ? undefined : data, error });
  return {
    items: status === 'data' && data ? data.pages.flatMap(({ items = [] }) => items) : [],
    groups,
    status,
    isDenied,
    more,
    refresh: refetch,
    loadMore,
  };
}

const markDeleted = (id: string, deletedAt: number) =>
  queries.setQueriesData<InfiniteData<AiActivityPage>>({ queryKey: ACTIVITY }, (list) => {
    const marked = ({ items = [], ...page }: AiActivityPage) => ({
      ...page,
      items: items.map((item) => (item.id === id ? { ...item, deletedAt } : item)),
    });
    return list && { ...list, pages: list.pages.map(marked) };
  });

/** Shown at once, and taken back when it fails. */
export const deleteAiActivityEntry = (id: string): Promise<void> =>
  sendChange([...ACTIVITY, id], 'delete', async () => {
    markDeleted(id, serverNow());
    try {
      await deleteAiActivity(id);
    } catch (error) {
      markDeleted(id, 0);
      throw error;
    }
  });
