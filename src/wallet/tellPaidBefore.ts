import { formatMoney } from '@/format/money';
import { formatDateTime } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import { showConfirm } from '@/ui/feedback';
import type { PaidBeforeError } from './openPayments';

const TEXT_KEYS = {
  transfer: 'finance.paidBefore.transfer',
  packet: 'finance.paidBefore.packet',
  withdrawal: 'finance.paidBefore.withdrawal',
} as const;

/** An earlier payment, of which no answer had come, went through; whoever wants another one goes on with the form. */
export function tellPaidBefore(
  kind: keyof typeof TEXT_KEYS,
  { amounts, paidAt }: PaidBeforeError,
  currency: string,
  payee = '',
): Promise<boolean> {
  const amount = amounts.map((cents) => formatMoney(cents, currency)).join(' / ');
  return showConfirm({
    title: tMobile(TEXT_KEYS[kind], { amount, payee, time: formatDateTime(paidAt) }),
    content: tMobile('finance.paidBefore.note'),
    cancelText: '',
  });
}
