import { businessApi } from '@/api/client';

/** In which the AI begins nothing; the same minute twice = none. */
export interface QuietHours {
  quietStartMinute: number;
  quietEndMinute: number;
  /** in which all hours of the AI are meant, as "Asia/Shanghai" */
  timeZone?: string;
}

/** How the AI accounts of an operator liven up one group. */
export interface GroupPumpConfig extends QuietHours {
  groupID: string;
  isPumping: boolean;
  /** '' = nothing in particular */
  pumpTopic: string;
  pumpMode: string;
  activeWindowPreset: string;
  /** minutes of the day, of a window of one's own */
  activeWindowStart: number;
  activeWindowEnd: number;
  maxDailyTriggers: number;
  maxDailyTriggersLimit: number;
  language: string;
  /** the operator's AI accounts in the group */
  inGroup: number;
}

export type GroupPumpPatch = Partial<
  Pick<
    GroupPumpConfig,
    'pumpMode' | 'activeWindowPreset' | 'activeWindowStart' | 'activeWindowEnd' | 'maxDailyTriggers' | 'language'
  >
>;

export const requestGroupPumpConfig = (groupID: string) =>
  businessApi.post<GroupPumpConfig | null>('/manager/group/pump_config/get', { groupID });

export const requestSaveGroupPumpConfig = (config: GroupPumpPatch & { groupID: string }) =>
  businessApi.post<GroupPumpConfig | null>('/manager/group/pump_config/set', config, { isRepeatable: true });

export const requestGroupPumpSwitch = (groupID: string, isPumping: boolean) =>
  businessApi.post<unknown>('/manager/group/pump_switch', { groupID, isPumping }, { isRepeatable: true });

export const requestGroupPumpTopic = (groupID: string, pumpTopic: string) =>
  businessApi.post<unknown>('/manager/group/pump_topic', { groupID, pumpTopic }, { isRepeatable: true });
