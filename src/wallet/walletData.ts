import { queryOptions } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import { onPageVisible } from '@/base/appLifecycle';
import { fieldsOf } from '@/base/records';
import { createGenerationCounter } from '@/base/singleFlight';
import { useLatest } from '@/base/useLatest';
import { subscribeWalletSignal, type WalletSignal } from '@/im/session/businessSignals';
import { useRetryOnReconnect } from '@/store/contactViews';
import { useSelfInfo } from '@/store/entityViews';
import { askAgain } from '@/store/queries';
import { selfUserID } from '@/store/useUserStore';
import {
  type Bill,
  type CoinNetworks,
  getPayoutAccounts,
  getWalletBalance,
  getWalletConfig,
  getWalletTransactions,
  type PayoutAccount,
  type WalletConfig,
} from './walletApi';
import { ensureWalletCurrency } from './walletCurrency';
import { isWalletUnavailable, walletErrorKey } from './walletErrors';

export interface Balance {
  available: number;
  frozen: number;
}

/** A balance without one of its numbers is none: better an error than a wrong amount. */
class BalanceFieldMissingError extends Error {
  override name = 'BalanceFieldMissingError';
}

function centsIn(data: unknown, field: string): number {
  const value = fieldsOf(data)[field];
  if (typeof value === 'number' && Number.isSafeInteger(value)) return value;
  throw new BalanceFieldMissingError(`balance field invalid: ${field}`);
}

export const parseAvailableCents = (data: unknown) => centsIn(data, 'availableCents');

const parseBalance = (data: unknown): Balance => ({
  available: parseAvailableCents(data),
  frozen: centsIn(data, 'frozenCents'),
});

// Whatever has moved money may have changed all that is shown of the wallet; a lost connection is a reason of its own.
subscribeWalletSignal(({ kind }) => {
  if (kind !== 'missed') askAgain(['wallet']);
});

/** Without them a form only checks how an amount is written. */
export const moneyLimits = queryOptions({
  queryKey: ['wallet', 'limits'],
  queryFn: async (): Promise<WalletConfig> => fieldsOf(await getWalletConfig()),
  staleTime: 300_000,
});

/** The last balance of each user who was signed in, so that the wallet opens with a number. */
const lastBalances = new Map<string, Balance>();

async function fetchWalletBalance(): Promise<Balance> {
  const userID = selfUserID();
  const balance = parseBalance(await getWalletBalance());
  lastBalances.set(userID, balance);
  return balance;
}

/** Calls the latest handler whenever money of this user has moved, on any device. */
export function useWalletSignal(handler: (signal: WalletSignal) => void): void {
  const latest = useLatest(handler);
  useEffect(() => subscribeWalletSignal((signal) => latest.current(signal)), []);
}

interface BalanceView {
  balance: Balance | undefined;
  /** key of the text for the last load, when it failed */
  errorKey: string | null;
  /** the wallet is not open to this user */
  unavailable: boolean;
}

/** The balance as the server has it: read again after every change and whenever the app comes back into view. */
export function useWalletBalance() {
  const { userID = '' } = useSelfInfo();
  const [view, setView] = useState<BalanceView>(() => ({
    balance: lastBalances.get(userID),
    errorKey: null,
    unavailable: false,
  }));
  const [requests] = useState(createGenerationCounter);

  const refresh = useCallback(async () => {
    const request = requests.bump();
    setView((shown) => ({ ...shown, errorKey: null }));
    await ensureWalletCurrency();
    try {
      const balance = await fetchWalletBalance();
      if (requests.isCurrent(request)) setView({ balance, errorKey: null, unavailable: false });
    } catch (error) {
      if (!requests.isCurrent(request)) return;
      console.warn('[wallet] balance failed', error);
      if (isWalletUnavailable(error)) {
        lastBalances.delete(selfUserID());
        setView({ balance: undefined, errorKey: null, unavailable: true });
      } else {
        setView((shown) => ({ ...shown, errorKey: walletErrorKey(error) }));
      }
    }
  }, [requests]);

  useEffect(() => {
    setView({ balance: lastBalances.get(userID), errorKey: null, unavailable: false });
    void refresh();
    return onPageVisible(() => void refresh());
  }, [userID, refresh]);
  useWalletSignal(() => void refresh());
  useRetryOnReconnect(view.errorKey !== null, refresh);

  return { ...view, refresh };
}

export interface WalletPage<Item> {
  total: number;
  list: Item[];
}

const listOf = <Item>(value: unknown): Item[] => (Array.isArray(value) ? value : []);
const countOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? Math.trunc(value) : 0);

export function readWalletPage<Item>(data: unknown): WalletPage<Item> {
  const { total, list } = fieldsOf(data);
  return { total: countOf(total), list: listOf(list) };
}

export const fetchWalletTransactions = async (pageNumber: number, showNumber: number) =>
  readWalletPage<Bill>(await getWalletTransactions(pageNumber, showNumber));

export interface PayoutBook {
  list: PayoutAccount[];
  /** how many addresses it may hold, 0 = any number */
  max: number;
  coinNetworks: CoinNetworks[];
}

export async function fetchPayoutBook(): Promise<PayoutBook> {
  const { list, max, coinNetworks } = fieldsOf(await getPayoutAccounts());
  return { list: listOf(list), max: countOf(max), coinNetworks: listOf(coinNetworks) };
}

export const maskPayoutAddress = ({ addressHead, addressTail }: PayoutAccount) => `${addressHead}…${addressTail}`;
