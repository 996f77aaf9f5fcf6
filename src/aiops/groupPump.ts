import { queryOptions } from '@tanstack/react-query';
import { useAnswer } from '@/components/useAnswer';
import { aiOverview } from '@/store/aiOverview';
import { queries, sendChange } from '@/store/queries';
import {
  type GroupPumpConfig,
  type GroupPumpPatch,
  requestGroupPumpConfig,
  requestGroupPumpSwitch,
  requestGroupPumpTopic,
  requestSaveGroupPumpConfig,
} from './groupPumpApi';
import { permitted } from './permitted';

const pumpOf = (groupID: string) =>
  queryOptions({
    queryKey: ['ai', 'pump', groupID],
    queryFn: async () => (await requestGroupPumpConfig(groupID)).data ?? null,
  });

/** How the operator's AI accounts liven up a group, for who may see it. */
export const useGroupPump = (groupID: string): GroupPumpConfig | null | undefined =>
  permitted(useAnswer(pumpOf(groupID))).data;

const changeConfig = (groupID: string, fields: Partial<GroupPumpConfig>) =>
  queries.setQueryData(pumpOf(groupID).queryKey, (config) => config && { ...config, ...fields });

export const setGroupPumping = (groupID: string, isPumping: boolean): Promise<void> =>
  sendChange(pumpOf(groupID).queryKey, { isPumping }, async () => {
    await requestGroupPumpSwitch(groupID, isPumping);
    changeConfig(groupID, { isPumping });
  });

export const saveGroupPumpConfig = (groupID: string, patch: GroupPumpPatch): Promise<void> =>
  sendChange(pumpOf(groupID).queryKey, patch, async () => {
    const { data } = await requestSaveGroupPumpConfig({ ...patch, groupID });
    changeConfig(groupID, data ?? patch);
  });

export const setGroupPumpTopic = (groupID: string, pumpTopic: string): Promise<void> =>
  sendChange(pumpOf(groupID).queryKey, { pumpTopic }, async () => {
    await requestGroupPumpTopic(groupID, pumpTopic);
    changeConfig(groupID, { pumpTopic });
  });

/** What has come of it today; nothing until it is known. */
export function useGroupRounds(groupID: string) {
  const { data } = useAnswer(aiOverview);
  if (!data) return undefined;
  const { paused, groups = [] } = data;
  const roundsToday = groups.find((group) => group.groupID === groupID)?.roundsToday ?? 0;
  return { isPaused: (paused?.state ?? 'none') !== 'none', roundsToday };
}
