import { queryOptions } from '@tanstack/react-query';
import { useEffect } from 'react';
import { create } from 'zustand';
import { fieldsOf } from '@/base/records';
import { formatMoney } from '@/format/money';
import { askNow } from '@/store/queries';
import { getWalletConfig, type WalletConfig } from './walletApi';

/** The currency, and limits without which a form only checks how an amount is written. */
export const walletConfig = queryOptions({
  queryKey: ['wallet', 'config'],
  queryFn: async (): Promise<WalletConfig> => fieldsOf(await getWalletConfig()),
  staleTime: 300_000,
});

const RETRY_AFTER_MS = 60_000;

interface WalletCurrency {
  code: string;
  /** until then amounts are written in US dollars */
  loaded: boolean;
}

export const useWalletCurrency = create<WalletCurrency>()(() => ({ code: 'USD', loaded: false }));

const currentCurrencyCode = () => useWalletCurrency.getState().code;

let failedAt = Number.NEGATIVE_INFINITY;

async function load(): Promise<string> {
  try {
    const code = (await askNow({ ...walletConfig, staleTime: 0 })).currency || 'USD';
    useWalletCurrency.setState({ code, loaded: true });
    return code;
  } catch (error) {
    failedAt = Date.now();
    throw error;
  }
}

export function knownWalletCurrency(): string | undefined {
  const { code, loaded } = useWalletCurrency.getState();
  return loaded ? code : undefined;
}

/** For whoever lets amounts be typed: fails rather than to take yen for dollars. */
export const requireWalletCurrency = async (): Promise<string> => knownWalletCurrency() ?? load();

/** Never fails: what is only shown is then written in dollars. */
export const ensureWalletCurrency = async (): Promise<void> => void (await requireWalletCurrency().catch(() => {}));
export const reloadWalletCurrency = async (): Promise<void> => void (await load().catch(() => {}));

/** The currency to write amounts in; whoever shows money first has it loaded. */
export function useWalletCurrencyCode(): string {
  useEffect(() => {
    if (Date.now() - failedAt >= RETRY_AFTER_MS) void ensureWalletCurrency();
  }, []);
  return useWalletCurrency((state) => state.code);
}

/** An amount of a message or a packet, in the wallet's currency. */
export function formatWalletCents(amount: number, options?: { sign?: boolean }): string {
  const cents = Number.isFinite(amount) ? Math.trunc(amount) : 0;
  return formatMoney(cents, currentCurrencyCode(), options) ?? '—';
}
