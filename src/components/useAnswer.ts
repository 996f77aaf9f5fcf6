import {
  type InfiniteData,
  type QueryKey,
  type UseInfiniteQueryOptions,
  type UseQueryOptions,
  useInfiniteQuery,
  useQuery,
} from '@tanstack/react-query';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { queries } from '@/store/queries';
import type { PagedStatus } from '@/ui/PagedFooter';

/** What the server answers, asked for whenever the page comes into view. */
export const useAnswer = <Answer, Shown, Key extends QueryKey>(query: UseQueryOptions<Answer, Error, Shown, Key>) =>
  useQuery({ ...query, enabled: usePageVisible() && query.enabled !== false }, queries);

/**
 * The same for a list by pages, with what `PagedFooter` needs. All pages that are there are asked for again, one after
 * another: a change, a signal or a lost connection is a reason for that, a return to the page is none.
 */
export function usePagedAnswer<Page, Key extends QueryKey, Cursor>(
  query: UseInfiniteQueryOptions<Page, Error, InfiniteData<Page, Cursor>, Key, Cursor>,
) {
  // opened anew, the list begins with its first page
  const keeping = { staleTime: Number.POSITIVE_INFINITY, gcTime: 0 };
  const answer = useInfiniteQuery({ ...keeping, ...query, enabled: usePageVisible() }, queries);
  const { isFetching, isFetchNextPageError, hasNextPage, fetchNextPage } = answer;
  const settled: PagedStatus = hasNextPage ? 'idle' : 'end';
  const more: PagedStatus = isFetching ? 'loading' : isFetchNextPageError ? 'error' : settled;
  return { ...answer, more, loadMore: () => fetchNextPage({ cancelRefetch: false }) };
}
