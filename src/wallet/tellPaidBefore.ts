import { formatMoney } from '@/format/money';
import { tMobile } from '@/i18n/i18n';
import { showConfirm } from '@/ui/feedback';
import type { PaidBeforeError } from './openPayments';

/** An earlier payment, of which no answer had come, went through: nothing else was paid. */
export const tellPaidBefore = ({ amounts }: PaidBeforeError, currency: string, textKey: string): Promise<boolean> =>
  showConfirm({
    title: amounts.map((amount) => formatMoney(amount, currency)).join(' / '),
    content: tMobile(textKey),
    cancelText: '',
  });
