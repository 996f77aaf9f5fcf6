import { useEffect } from 'react';
import { create } from 'zustand';
import { fetchAiOverview } from '@/api/aiOpsApi';
import { createFreshReads } from '@/base/singleFlight';
import {
  type GroupPumpConfig,
  type GroupPumpPatch,
  requestGroupPumpConfig,
  requestGroupPumpSwitch,
  requestGroupPumpTopic,
  requestSaveGroupPumpConfig,
} from './groupPumpApi';

interface GroupPumpState {
  loaded: boolean;
  config: GroupPumpConfig | null;
  /** null until it is known */
  roundsToday: number | null;
  /** all AI is paused */
  paused: boolean;
}

const NOTHING: GroupPumpState = { loaded: false, config: null, roundsToday: null, paused: false };

/** By group: information pages of several can lie on top of each other. */
const usePumpStore = create<Record<string, GroupPumpState>>()(() => ({}));

const pumpOf = (groupID: string): GroupPumpState => usePumpStore.getState()[groupID] ?? NOTHING;
const update = (groupID: string, change: Partial<GroupPumpState>) =>
  usePumpStore.setState({ [groupID]: { ...pumpOf(groupID), ...change } });

const { read, noteChange } = createFreshReads();

export async function loadGroupPump(groupID: string): Promise<void> {
  try {
    const { data } = await read(() => requestGroupPumpConfig(groupID));
    update(groupID, { config: data ?? null, loaded: Boolean(data) });
  } catch (error) {
    console.warn('[pump] config unavailable (not owner or network)', error);
    update(groupID, { config: null, loaded: false });
    return;
  }
  try {
    const { paused, groups } = await fetchAiOverview();
    const roundsToday = groups?.find((group) => group.groupID === groupID)?.roundsToday ?? 0;
    update(groupID, { paused: (paused?.state ?? 'none') !== 'none', roundsToday });
  } catch (error) {
    console.warn('[pump] overview bits failed', error);
  }
}

export function useGroupPump(groupID: string): GroupPumpState {
  useEffect(() => {
    if (groupID) void loadGroupPump(groupID);
  }, [groupID]);
  return usePumpStore((state) => state[groupID] ?? NOTHING);
}

function patchConfig(groupID: string, fields: Partial<GroupPumpConfig>): void {
  const { config } = pumpOf(groupID);
  if (config) update(groupID, { config: { ...config, ...fields } });
}

/** Shown at once, and taken back when it fails. */
export async function setGroupPumping(groupID: string, isPumping: boolean): Promise<void> {
  patchConfig(groupID, { isPumping });
  try {
    await requestGroupPumpSwitch(groupID, isPumping);
    noteChange();
  } catch (error) {
    patchConfig(groupID, { isPumping: !isPumping });
    throw error;
  }
}

export async function saveGroupPumpConfig(groupID: string, patch: GroupPumpPatch): Promise<void> {
  try {
    const { data } = await requestSaveGroupPumpConfig({ ...patch, groupID });
    noteChange();
    if (data) update(groupID, { config: data });
  } catch (error) {
    await loadGroupPump(groupID);
    throw error;
  }
}

export async function setGroupPumpTopic(groupID: string, pumpTopic: string): Promise<void> {
  await requestGroupPumpTopic(groupID, pumpTopic);
  noteChange();
  patchConfig(groupID, { pumpTopic });
}
