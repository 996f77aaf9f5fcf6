import { useEffect } from 'react';
import { create } from 'zustand';
import { fetchZombieSummary, invalidateZombieSummary, type ZombieSummary } from './zombieApi';

/** Whether the operator has any AI account at all; null until it is known. */
const useSummaryStore = create<{ summary: ZombieSummary | null }>()(() => ({ summary: null }));

async function refreshSummary(): Promise<void> {
  try {
    useSummaryStore.setState({ summary: await fetchZombieSummary() });
  } catch (error) {
    console.warn('[aiAccounts] summary failed', error);
    useSummaryStore.setState({ summary: { count: 0, canUse: false } });
  }
}

export function setAiAccountCount(count: number): void {
  invalidateZombieSummary();
  useSummaryStore.setState(({ summary }) => ({ summary: { count, canUse: summary?.canUse ?? true } }));
}

export function useAiAccountsSummary(enabled = true): ZombieSummary | null {
  const summary = useSummaryStore((state) => state.summary);
  useEffect(() => {
    if (enabled) void refreshSummary();
  }, [enabled]);
  return enabled ? summary : null;
}

export const needsAiAccountGuide = (enabled: boolean, summary: ZombieSummary | null): boolean =>
  enabled && summary?.count === 0;
