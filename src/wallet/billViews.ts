import { formatMoney, toBigInt } from '@/format/money';
import type { Bill } from './walletApi';

const TYPE_KEYS: Readonly<Record<string, string>> = {
  transfer_in: 'uirWalletTxTransferIn',
  transfer_out: 'uirWalletTxTransferOut',
  packet_send: 'uirWalletTxPacketSend',
  packet_grab: 'uirWalletTxPacketGrab',
  packet_refund: 'uirWalletTxPacketRefund',
  withdraw_freeze: 'uirWalletTxWithdrawFreeze',
  withdraw_done: 'uirWalletTxWithdrawDone',
  withdraw_reject: 'uirWalletTxWithdrawReject',
  admin_adjust: 'uirWalletTxAdminAdjust',
  deposit_credit: 'uirWalletTxDepositCredit',
};

/** Coins with their amount or address would be cut in a row: the details have them. */
export const hasLongRemark = ({ type }: Bill) => type === 'withdraw_done' || type === 'deposit_credit';

interface BillView {
  typeKey: string;
  amount: string;
  /** the amount stands in a text of this key */
  amountKey?: string;
  tone?: 'income' | 'muted';
  balanceAfter?: string;
}

export function describeBill({ type, amountCents, balanceAfterCents }: Bill, currency: string): BillView {
  const typeKey = TYPE_KEYS[type];
  if (!typeKey) console.warn('[wallet-bills] unknown transaction type', type);
  const cents = toBigInt(amountCents);
  // that money had left the balance when it was put on hold
  if (type === 'withdraw_done') {
    const amount = cents === undefined ? undefined : formatMoney(cents < 0n ? -cents : cents, currency);
    const amountKey = amount && 'uirWalletBillTransferredOut';
    return { typeKey: 'uirWalletTxWithdrawDone', amount: amount ?? '—', amountKey, tone: 'muted' };
  }
  return {
    typeKey: typeKey ?? 'uirWalletTxUnknown',
    amount: formatMoney(cents, currency, { sign: true }) ?? '—',
    tone: cents !== undefined && cents >= 0n ? 'income' : undefined,
    balanceAfter: formatMoney(balanceAfterCents, currency),
  };
}
