import { useEffect } from 'react';
import { create } from 'zustand';
import { createSingleFlight } from '@/base/singleFlight';
import { formatMoney } from '@/format/money';
import { getWalletConfig } from './walletApi';

const RETRY_AFTER_MS = 60_000;

interface WalletCurrency {
  code: string;
  /** until then amounts are written in US dollars */
  loaded: boolean;
}

export const useWalletCurrency = create<WalletCurrency>()(() => ({ code: 'USD', loaded: false }));

const currentCurrencyCode = () => useWalletCurrency.getState().code;

const once = createSingleFlight();
let failedAt = Number.NEGATIVE_INFINITY;

async function load(): Promise<string> {
  try {
    const code = (await getWalletConfig())?.currency || 'USD';
    useWalletCurrency.setState({ code, loaded: true });
    return code;
  } catch (error) {
    failedAt = Date.now();
    console.warn('[wallet] currency not loaded', error);
    throw error;
  }
}

export function knownWalletCurrency(): string | undefined {
  const { code, loaded } = useWalletCurrency.getState();
  return loaded ? code : undefined;
}

/** For whoever lets amounts be typed: fails rather than to take yen for dollars. */
export const requireWalletCurrency = async (): Promise<string> => knownWalletCurrency() ?? once('currency', load);

/** Never fails: what is only shown is then written in dollars. */
export const ensureWalletCurrency = async (): Promise<void> => void (await requireWalletCurrency().catch(() => {}));
export const reloadWalletCurrency = async (): Promise<void> => void (await once('currency', load).catch(() => {}));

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
