import { businessApi, type RequestOptions } from '@/api/client';
import { newOperationID } from '@/base/ids';
import type { DepositOrder } from './depositOrders';

/* Amounts are whole numbers of the currency's smallest unit (`…Cents`, `…Minor`) or of 10^-8 coin (`…Units`). */

/** Limits that are missing or not above 0 do not exist. */
export interface WalletConfig {
  currency?: string;
  withdrawFeeRateBp?: number;
  feeRateDenominator?: number;
  withdrawMinCents?: number;
  transferMinCents?: number;
  transferMaxCents?: number;
  /** least and most of one share */
  packetMinCents?: number;
  packetMaxSingleCents?: number;
  packetMaxTotalCents?: number;
  packetMaxCount?: number;
  packetBlessingMaxLen?: number;
  transferRemarkMaxLen?: number;
}

export interface Bill {
  id: string;
  type: string;
  /** + in, - out */
  amountCents: number;
  balanceAfterCents?: number;
  createdAt: number;
  remark?: string;
}

export interface CoinNetworks {
  coin: string;
  networks: string[];
}

/** What an address is saved with. */
export interface PayoutDetails {
  coin: string;
  network: string;
  address: string;
  label: string;
}

/** A saved address for withdrawals; the whole address never comes back. */
export interface PayoutAccount {
  accountID: string;
  coin: string;
  network: string;
  label: string;
  addressHead: string;
  addressTail: string;
}

export interface WithdrawResult extends PaymentReply {
  withdrawID: string;
  amountCents: number;
  feeCents: number;
  actualCents: number;
  coin?: string;
  network?: string;
  payoutAddressTail?: string;
}

/** What became of a payment; one that was made under its key before is not made again. */
export interface PaymentReply {
  replayed?: boolean;
  /** when it was made before */
  paidAt?: number;
}

/** A payment that was made. */
export interface MadePayment {
  amountCents: number;
  paidAt: number;
}

export interface RedPacket {
  senderID: string;
  blessing: string;
  scene: 'group' | 'single';
  type: 'lucky' | 'equal';
  status: 'active' | 'finished' | 'expired';
  totalCount?: number;
  grabbedCount?: number;
  totalCents: number;
  grabbedCents: number;
  expireAt: number;
}

export interface PacketClaim {
  claimerID: string;
  nickname: string;
  faceURL: string;
  amountCents: number;
  claimedAt?: number;
}

export interface PacketState {
  packetID: string;
  status: RedPacket['status'];
  selfGrabbed: boolean;
}

export interface TransferRecord {
  transferID: string;
  fromUserID: string;
  toUserID: string;
  amountCents: number;
  remark: string;
  createdAt: number;
}

interface TransferFields {
  idempotencyKey: string;
  toUserID: string;
  amountCents: number;
}

interface PacketFields {
  idempotencyKey: string;
  /** exactly one of the two */
  groupID?: string;
  toUserID?: string;
  type: 'lucky' | 'equal';
  totalCents: number;
  count: number;
}

interface WithdrawFields {
  idempotencyKey: string;
  payoutAccountID: string;
  amountCents: number;
}

/** What the payment PIN is entered for; the ticket is good for exactly this. */
export type PayBinding =
  | ({ scene: 'transfer' } & TransferFields)
  | ({ scene: 'packet' } & PacketFields)
  | ({ scene: 'withdraw' } & WithdrawFields);

interface Paid {
  payTicket: string;
}

const post = async <T>(path: string, body: object = {}, options?: RequestOptions): Promise<T> =>
  (await businessApi.post<T>(`/wallet/${path}`, body, options)).data;

/** The server answers a payment under a key that it knows without paying again. */
export const makeIdempotencyKey = (prefix: 'pk' | 'tr' | 'wd' | 'dp') => `${prefix}-${newOperationID()}`;

export const getWalletBalance = () => post<unknown>('balance');
export const getWalletConfig = () => post<WalletConfig | undefined>('config');
export const getWalletTransactions = (pageNumber: number, showNumber: number) =>
  post<unknown>('transactions', { pageNumber, showNumber });

/** Fails when this person cannot be paid. */
export const checkPayee = (toUserID: string) => post<unknown>('payee/check', { toUserID });

/** What was paid under a key; absent as long as nothing was. */
export const findPayment = async (idempotencyKey: string) =>
  (await post<{ payment?: MadePayment } | undefined>('payment', { idempotencyKey }, { isRepeatable: true }))?.payment;

export const walletTransfer = (transfer: TransferFields & Paid & { remark: string }) =>
  post<PaymentReply | undefined>('transfer', transfer);
export const getTransferStates = (transferIDs: string[]) =>
  post<{ states?: unknown[] } | undefined>('transfer/states', { transferIDs });

export const sendRedPacket = (packet: PacketFields & Paid & { blessing: string }) =>
  post<PaymentReply | undefined>('packet/send', packet);
export const grabRedPacket = (packetID: string) =>
  post<{ amountCents?: number } | undefined>('packet/grab', { packetID }, { isRepeatable: true });
export const getRedPacketStates = (packetIDs: string[]) =>
  post<{ states?: Partial<PacketState>[] } | undefined>('packet/states', { packetIDs });
export const getRedPacketDetail = (packetID: string) =>
  post<{ packet: RedPacket; senderNickname?: string; claims?: PacketClaim[]; selfAmountCents?: number }>(
    'packet/detail',
    { packetID },
  );

export const getDepositChannels = () => post<unknown>('deposit/channels');
export const getDepositQuote = (wanted: { coin: string; network: string; amountUnits: number }) =>
  post<unknown>('deposit/quote', wanted);
export const createDepositOrder = (order: {
  channelID: string;
  amountUnits: number;
  quoteID: string;
  idempotencyKey: string;
}) => post<DepositOrder & { serverTime?: number }>('deposit/order', order);
export const submitDepositTx = (orderID: string, txHash: string) =>
  post<DepositOrder & { serverTime?: number }>('deposit/order/tx', { orderID, txHash });
export const getDepositOrders = (pageNumber: number, showNumber: number) =>
  post<{ total?: number; list?: DepositOrder[]; serverTime?: number }>('deposit/orders', { pageNumber, showNumber });
export const getDepositOrderDetail = (orderID: string) =>
  post<{ order: DepositOrder; serverTime?: number }>('deposit/order/detail', { orderID });

export const getPayoutAccounts = () => post<unknown>('payout/accounts');
export const addPayoutAccount = (account: PayoutDetails) =>
  post<{ account: PayoutAccount; existed?: boolean }>('payout/account/add', account);
export const removePayoutAccount = (accountID: string) =>
  post<unknown>('payout/account/remove', { accountID }, { isRepeatable: true });
export const applyWithdraw = (withdrawal: WithdrawFields & Paid) => post<WithdrawResult>('withdraw/apply', withdrawal);

export const getPayPwdStatus = () => post<unknown>('paypwd/status');
/** Fails as `setPayPwd` and `resetPayPwd` would. In all three `loginPassword` is as at sign-in, never as it is typed. */
export const checkPayLogin = (loginPassword: string) => post<unknown>('paypwd/login', { loginPassword });
export const setPayPwd = (secrets: { loginPassword: string; password: string }) => post<unknown>('paypwd/set', secrets);
export const resetPayPwd = (secrets: { loginPassword: string; newPassword: string }) =>
  post<unknown>('paypwd/reset', secrets);
export const changePayPwd = (secrets: { oldPassword: string; newPassword: string }) =>
  post<unknown>('paypwd/change', secrets);
export const verifyPayPwd = (binding: PayBinding & { password: string }) =>
  post<{ payTicket?: unknown } | undefined>('paypwd/verify', binding);
