import { fieldsOf } from '@/base/records';
import { sendChange } from '@/store/queries';
import {
  type CoinNetworks,
  createDepositOrder,
  getDepositChannels,
  getDepositOrderDetail,
  getDepositOrders,
  getDepositQuote,
  submitDepositTx,
} from './walletApi';
import { ensureWalletCurrency } from './walletCurrency';
import { readWalletPage, type WalletPage } from './walletData';

export const TX_HASH_MAX = 128;

export interface DepositChannel {
  channelID: string;
  coin: string;
  network: string;
  address: string;
  minUnits: number;
  /** 0 = no maximum */
  maxUnits: number;
}

/** An estimate: what counts is the rate when the deposit is reviewed. */
export interface DepositQuote {
  quoteID?: string;
  coin: string;
  network: string;
  amountUnits: number;
  estMinor?: number;
  currency?: string;
  priceUsdE8?: number;
  fxE8?: number;
  priceSource?: string;
  priceStale?: boolean;
  priceFetchedAt?: number;
  expiresAt?: number;
}

export const DEPOSIT_STATUS = { pending: 1, credited: 2, rejected: 3, awaitingPayment: 4 } as const;

export interface DepositOrder {
  orderID: string;
  orderNo: string;
  channelID: string;
  coin: string;
  network: string;
  /** exactly this is to be sent */
  amountUnits: number;
  status: number;
  /** both by the clock of this device */
  payDeadlineAt?: number;
  submitDeadlineAt?: number;
  createdAt: number;
  creditedMinor?: number;
  estMinor?: number;
  currency?: string;
  reviewRemark?: string;
  /** the server knew the request already and created nothing new */
  replayed?: boolean;
}

/** Puts the deadlines on the clock of this device: the two may differ by minutes. */
export function byOwnClock<Order extends Pick<DepositOrder, 'payDeadlineAt' | 'submitDeadlineAt'>>(
  order: Order,
  serverTime: unknown,
  now: number,
): Order {
  if (typeof serverTime !== 'number' || !Number.isFinite(serverTime) || serverTime <= 0) return order;
  const shift = (deadline: number | undefined) => (deadline && deadline > 0 ? deadline + now - serverTime : deadline);
  return { ...order, payDeadlineAt: shift(order.payDeadlineAt), submitDeadlineAt: shift(order.submitDeadlineAt) };
}

// Rules

type DepositPhase = 'pending' | 'credited' | 'rejected' | 'awaitingPayment' | 'expired';

export function depositOrderPhase({ status, submitDeadlineAt = 0 }: DepositOrder, now: number): DepositPhase {
  if (status === DEPOSIT_STATUS.awaitingPayment) return now > submitDeadlineAt ? 'expired' : 'awaitingPayment';
  if (status === DEPOSIT_STATUS.credited) return 'credited';
  return status === DEPOSIT_STATUS.rejected ? 'rejected' : 'pending';
}

/** "late": the time to pay is over, but a payment that was made can still be named. */
export function depositPayWindow(order: DepositOrder, now: number): 'paying' | 'late' | 'closed' {
  if (depositOrderPhase(order, now) !== 'awaitingPayment') return 'closed';
  return now > (order.payDeadlineAt ?? 0) ? 'late' : 'paying';
}

export const remainingMs = (deadline: number | undefined, now: number) => Math.max(0, (deadline ?? 0) - now);

export function isValidTxHash(text: string): boolean {
  const { length } = text.trim();
  return length > 0 && length <= TX_HASH_MAX;
}

/** Whether an amount of 10^-8 coin can be sent as a number without losing digits. */
export const isValidAmountUnits = (text: string) => /^[1-9]\d*$/.test(text) && Number.isSafeInteger(Number(text));

class DepositAmountOutOfRangeError extends Error {
  override name = 'DepositAmountOutOfRangeError';
}

export function toDepositUnitsNumber(text: string): number {
  if (!isValidAmountUnits(text)) throw new DepositAmountOutOfRangeError('deposit amount out of range');
  return Number(text);
}

// Requests

export interface DepositOffer {
  list: DepositChannel[];
  /** the coins in the order in which they are offered */
  coinNetworks: CoinNetworks[];
}

export async function fetchDepositChannels(): Promise<DepositOffer> {
  await ensureWalletCurrency();
  const { list, coinNetworks } = fieldsOf(await getDepositChannels());
  return {
    list: Array.isArray(list) ? list : [],
    coinNetworks: Array.isArray(coinNetworks) ? coinNetworks : [],
  };
}

interface WantedDeposit {
  coin: string;
  network: string;
  amountUnits: string;
}

export const fetchDepositQuote = async ({ coin, network, amountUnits }: WantedDeposit) =>
  (await getDepositQuote({ coin, network, amountUnits: toDepositUnitsNumber(amountUnits) })) as DepositQuote;

/** Whatever becomes of the request, the history is asked for again. */
const changeOrders = <Reply>(of: string, wish: unknown, send: () => Promise<Reply>) =>
  sendChange(['wallet', 'deposit-orders', of], wish, send);

interface NewOrder {
  channelID: string;
  amountUnits: string;
  /** '' = without an estimate */
  quoteID: string;
  idempotencyKey: string;
}

export async function placeDepositOrder({ amountUnits, ...order }: NewOrder): Promise<DepositOrder> {
  const wanted = { ...order, amountUnits: toDepositUnitsNumber(amountUnits) };
  const placed = await changeOrders(order.idempotencyKey, wanted, () => createDepositOrder(wanted));
  return byOwnClock(placed, placed.serverTime, Date.now());
}

export async function submitDepositHash({ orderID, txHash }: { orderID: string; txHash: string }) {
  const order = await changeOrders(orderID, txHash, () => submitDepositTx(orderID, txHash));
  return byOwnClock<DepositOrder>(order, order.serverTime, Date.now());
}

export async function fetchDepositOrder(orderID: string): Promise<DepositOrder> {
  const { order, serverTime } = await getDepositOrderDetail(orderID);
  return byOwnClock(order, serverTime, Date.now());
}

export async function fetchDepositOrders(pageNumber: number, showNumber: number): Promise<WalletPage<DepositOrder>> {
  await ensureWalletCurrency();
  const data = await getDepositOrders(pageNumber, showNumber);
  const now = Date.now();
  const { total, list } = readWalletPage<DepositOrder>(data);
  return { total, list: list.map((order) => byOwnClock(order, data.serverTime, now)) };
}
