import { useEffect } from 'react';
import { create } from 'zustand';
import { fetchZombieSummary, invalidateZombieSummary, type ZombieSummary } from './zombieApi';

type AccountsSummary = Pick<ZombieSummary, 'count' | 'canUse'>;

/** Whether the operator has any AI account at all; null until it is known. */
const useSummaryStore = create<{ summary: AccountsSummary | null }>()(() => ({ summary: null }));

async function refreshSummary(): Promise<void> {
  try {
    const { count, canUse } = await fetchZombieSummary();
    useSummaryStore.setState({ summary: { count, canUse } });
  } catch (error) {
    console.warn('[aiAccounts] summary failed', error);
    useSummaryStore.setState({ summary: { count: 0, canUse: false } });
  }
}

export function setAiAccountCount(count: number): void {
  invalidateZombieSummary();
  useSummaryStore.setState(({ summary }) => ({ summary: { count, canUse: summary?.canUse ?? true } }));
}

export function useAiAccountsSummary(enabled = true): AccountsSummary | null {
  const summary = useSummaryStore((state) => state.summary);
  useEffect(() => {
    if (enabled) void refreshSummary();
  }, [enabled]);
  return enabled ? summary : null;
}

export const needsAiAccountGuide = (enabled: boolean, summary: AccountsSummary | null): boolean =>
  enabled && summary?.count === 0;
