import { queryOptions } from '@tanstack/react-query';
import { fieldsOf } from '@/base/records';
import { createGenerationCounter } from '@/base/singleFlight';
import { useAnswer } from '@/components/useAnswer';
import { subscribeWalletSignal } from '@/im/session/businessSignals';
import { askAgain, askNow, queries, sendChange } from '@/store/queries';
import { askPatiently } from './askPatiently';
import {
  addPayoutAccount,
  type Bill,
  type CoinNetworks,
  getPayoutAccounts,
  getWalletBalance,
  getWalletTransactions,
  type PayoutAccount,
  type PayoutDetails,
  removePayoutAccount,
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

const parseBalance = (data: unknown): Balance => ({
  available: centsIn(data, 'availableCents'),
  frozen: centsIn(data, 'frozenCents'),
});

// Whatever has moved money may have changed all that is shown of the wallet; a lost connection is a reason of its own.
subscribeWalletSignal(({ kind }) => {
  if (kind !== 'missed') askAgain(['wallet']);
});

const balanceLoads = createGenerationCounter();

const walletBalance = queryOptions({
  queryKey: ['wallet', 'balance'],
  queryFn: async (): Promise<Balance> => {
    const load = balanceLoads.bump();
    await ensureWalletCurrency();
    return parseBalance(await askPatiently(getWalletBalance, () => balanceLoads.isCurrent(load)));
  },
});

/** What may be spent as of now. */
export const askAvailableCents = async () => (await askNow({ ...walletBalance, staleTime: 0 })).available;

/** The balance as the server has it. */
export function useWalletBalance() {
  const { data, error, isFetching, refetch } = useAnswer(walletBalance);
  /** the wallet is not open to this user */
  const unavailable = isWalletUnavailable(error);
  return {
    balance: unavailable ? undefined : data,
    errorKey: error && !unavailable && !isFetching ? walletErrorKey(error) : undefined,
    unavailable,
    refresh: refetch,
  };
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

/** The saved addresses for withdrawals. */
export const payoutBook = queryOptions({
  queryKey: ['wallet', 'payoutBook'],
  queryFn: async (): Promise<PayoutBook> => {
    const { list, max, coinNetworks } = fieldsOf(await getPayoutAccounts());
    return { list: listOf(list), max: countOf(max), coinNetworks: listOf(coinNetworks) };
  },
});

const changePayoutList = (edit: (list: PayoutAccount[]) => PayoutAccount[]) =>
  queries.setQueryData(payoutBook.queryKey, (book) => book && { ...book, list: edit(book.list) });

export const savePayoutAccount = (details: PayoutDetails) =>
  sendChange(payoutBook.queryKey, details, async () => {
    const saved = await addPayoutAccount(details);
    const isSaved = ({ accountID }: PayoutAccount) => accountID === saved.account.accountID;
    // one that existed may come from another device, or from a save whose answer was lost
    changePayoutList((list) => (list.some(isSaved) ? list : [saved.account, ...list]));
    return saved;
  });

/** The server has it no more. */
export const forgetPayoutAccount = (accountID: string) =>
  void changePayoutList((list) => list.filter((account) => account.accountID !== accountID));

export const deletePayoutAccount = (accountID: string) =>
  sendChange(payoutBook.queryKey, accountID, async () => {
    await removePayoutAccount(accountID);
    forgetPayoutAccount(accountID);
  });

export const maskPayoutAddress = ({ addressHead, addressTail }: PayoutAccount) => `${addressHead}…${addressTail}`;
