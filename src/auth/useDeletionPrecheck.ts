/*
 * Asks the server whether the account can be deleted and turns the query's flags into one of three
 * phases, with a way to ask again.
 */
import { queryOptions } from '@tanstack/react-query';
import { useAnswer } from '@/components/useAnswer';
import { precheckAccountDeletion } from './accountApi';
import { type DeletionPrecheck, normalizeDeletionPrecheck } from './accountDeletion';

export type PrecheckState = { phase: 'loading' } | { phase: 'error' } | { phase: 'ready'; result: DeletionPrecheck };

const precheck = queryOptions({
  queryKey: ['deletion', 'precheck'],
  // Normalized within the query, so what is cached already has the shape the callers get.
  queryFn: async () => normalizeDeletionPrecheck(await precheckAccountDeletion()),
  staleTime: 0,
});

/** What stands in the way of a deletion. Somebody decides by it, so an older answer counts for nothing. */
export function useDeletionPrecheck(enabled: boolean): { state: PrecheckState; reload: () => unknown } {
  const { data, isFetching, isError, refetch } = useAnswer({ ...precheck, enabled });
  // Tested before the data, so that a result from an earlier request is not shown while a new one
  // is under way.
  if (isFetching) return { state: { phase: 'loading' }, reload: refetch };
  if (isError) return { state: { phase: 'error' }, reload: refetch };
  // Neither fetching nor failed, yet without data, as when the query is not enabled: this counts
  // as loading.
  return { state: data ? { phase: 'ready', result: data } : { phase: 'loading' }, reload: refetch };
}
