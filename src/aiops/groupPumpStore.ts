import { useEffect } from 'react';
import { create } from 'zustand';
import { fetchAiOverview } from '@/api/aiOpsApi';
import {
  type GroupPumpConfig,
  type GroupPumpPatch,
  requestGroupPumpConfig,
  requestGroupPumpSwitch,
  requestGroupPumpTopic,
  requestSaveGroupPumpConfig,
} from './groupPumpApi';

interface GroupPumpState {
  /** of the group that was shown last */
  groupID: string;
  loaded: boolean;
  config: GroupPumpConfig | null;
  /** null until it is known */
  roundsToday: number | null;
  /** all AI is paused */
  paused: boolean;
}

const NOTHING: GroupPumpState = { groupID: '', loaded: false, config: null, roundsToday: null, paused: false };

const usePumpStore = create<GroupPumpState>()(() => NOTHING);
const { getState, setState } = usePumpStore;

const isFor = (groupID: string) => getState().groupID === groupID;

export async function loadGroupPump(groupID: string): Promise<void> {
  if (!isFor(groupID)) setState({ ...NOTHING, groupID });
  try {
    const { data } = await requestGroupPumpConfig(groupID);
    if (!isFor(groupID)) return;
    setState({ config: data ?? null, loaded: Boolean(data) });
  } catch (error) {
    console.warn('[pump] config unavailable (not owner or network)', error);
    if (isFor(groupID)) setState({ config: null, loaded: false });
    return;
  }
  try {
    const { paused, groups } = await fetchAiOverview();
    if (!isFor(groupID)) return;
    const roundsToday = groups?.find((group) => group.groupID === groupID)?.roundsToday ?? 0;
    setState({ paused: (paused?.state ?? 'none') !== 'none', roundsToday });
  } catch (error) {
    console.warn('[pump] overview bits failed', error);
  }
}

export function useGroupPump(groupID: string): GroupPumpState {
  const state = usePumpStore();
  useEffect(() => {
    if (groupID) void loadGroupPump(groupID);
  }, [groupID]);
  return state.groupID === groupID ? state : NOTHING;
}

/** Shown at once, and taken back when it fails. */
export async function setGroupPumping(groupID: string, isPumping: boolean): Promise<void> {
  const { config } = getState();
  if (!config || !isFor(groupID)) return;
  setState({ config: { ...config, isPumping } });
  try {
    await requestGroupPumpSwitch(groupID, isPumping);
  } catch (error) {
    if (isFor(groupID)) setState({ config });
    throw error;
  }
}

export async function saveGroupPumpConfig(groupID: string, patch: GroupPumpPatch): Promise<void> {
  try {
    const { data } = await requestSaveGroupPumpConfig({ ...patch, groupID });
    if (data && isFor(groupID)) setState({ config: data });
  } catch (error) {
    await loadGroupPump(groupID);
    throw error;
  }
}

export async function setGroupPumpTopic(groupID: string, pumpTopic: string): Promise<void> {
  await requestGroupPumpTopic(groupID, pumpTopic);
  const { config } = getState();
  if (config && isFor(groupID)) setState({ config: { ...config, pumpTopic } });
}
