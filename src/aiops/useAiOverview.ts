import { setAiPaused } from '@/api/aiOpsApi';
import { setAiReplyEnabled } from '@/api/managerApi';
import { useAnswer } from '@/components/useAnswer';
import { aiOverview } from '@/store/aiOverview';
import { queries, sendChange } from '@/store/queries';
import { isAiPermissionDenied, permitted } from './permitted';

/** The home of AI operations asks each time that it is shown. */
export function useAiOverview() {
  const { data, error, refetch } = useAnswer({ ...aiOverview, staleTime: 1000 });
  const isDenied = isAiPermissionDenied(error) || data?.isOperator === false;
  return { ...permitted({ data, error }, isDenied), refresh: refetch };
}

export const setAllPaused = (isPaused: boolean): Promise<void> =>
  sendChange(aiOverview.queryKey, { isPaused }, async () => {
    const { paused } = (await setAiPaused(isPaused)).data;
    queries.setQueryData(aiOverview.queryKey, (overview) => overview && { ...overview, paused });
  });

export const setAiReplySwitch = (enabled: boolean): Promise<void> =>
  sendChange(aiOverview.queryKey, { enabled }, async () => {
    await setAiReplyEnabled(enabled);
    queries.setQueryData(
      aiOverview.queryKey,
      (overview) => overview && { ...overview, aiReply: { ...overview.aiReply, enabled } },
    );
  });
