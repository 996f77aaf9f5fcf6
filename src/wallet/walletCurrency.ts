import { useEffect } from 'react';
import { create } from 'zustand';
import { formatMoney } from '@/format/money';
import { getWalletConfig } from './walletApi';

const RETRY_AFTER_MS = 60_000;

interface WalletCurrency {
  code: string;
  /** until then amounts are written in US dollars */
  loaded: boolean;
}

export const useWalletCurrency = create<WalletCurrency>()(() => ({ code: 'USD', loaded: false }));

export const currentCurrencyCode = () => useWalletCurrency.getState().code;

let loading: Promise<void> | null = null;
let failedAt = Number.NEGATIVE_INFINITY;

async function load() {
  try {
    const config = await getWalletConfig();
    useWalletCurrency.setState({ code: config?.currency || 'USD', loaded: true });
  } catch (error) {
    failedAt = Date.now();
    console.warn('[wallet] currency not loaded', error);
  }
}

/** Also those who come later wait for the one request. */
export function reloadWalletCurrency(): Promise<void> {
  loading ??= load().finally(() => {
    loading = null;
  });
  return loading;
}

/** Never fails: whoever needs the currency for sure looks at `loaded` afterwards. */
export const ensureWalletCurrency = (): Promise<void> =>
  useWalletCurrency.getState().loaded ? Promise.resolve() : reloadWalletCurrency();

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
