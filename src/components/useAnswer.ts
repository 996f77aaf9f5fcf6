import { type QueryKey, type UseQueryOptions, useQuery } from '@tanstack/react-query';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { queries } from '@/store/queries';

/** What the server answers, asked for whenever the page comes into view. */
export const useAnswer = <Answer, Shown, Key extends QueryKey>(query: UseQueryOptions<Answer, Error, Shown, Key>) =>
  useQuery({ ...query, enabled: usePageVisible() && query.enabled !== false }, queries);
