import { createSingleFlight } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { formatMoney } from '@/format/money';
import { formatDateTime } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import { isLayerOpen, showConfirm } from '@/ui/feedback';
import { dropOpenPayment, type PaymentKind, readOpenPayments } from './openPaymentStore';
import { findPayment } from './walletApi';
import { requireWalletCurrency } from './walletCurrency';

const TEXT_KEYS: Record<PaymentKind, string> = {
  tr: 'finance.paidBefore.someTransfer',
  pk: 'finance.paidBefore.packet',
  wd: 'finance.paidBefore.withdrawal',
};

const kindOf = (key: string) => key.slice(0, 2) as PaymentKind;

async function tellPaid(key: string): Promise<void> {
  const paid = await findPayment(key);
  if (!paid) return; // it may still be on its way
  const amount = formatMoney(paid.amountCents, await requireWalletCurrency());
  if (isLayerOpen()) return;
  const isRead = await showConfirm({
    title: tMobile(TEXT_KEYS[kindOf(key)], { amount, time: formatDateTime(paid.paidAt) }),
    content: tMobile('finance.paidBefore.found'),
    cancelText: '',
    dismissible: false,
  });
  if (isRead) await dropOpenPayment(key);
}

const once = createSingleFlight();

/**
 * Asks what became of the payments whose answer was lost. Who has read that one went through may pay anew: it is
 * forgotten. While a form or the PIN sheet is open nothing is asked: they tell by themselves.
 */
export const settleLostPayments = () =>
  once('lost', async () => {
    try {
      for (const { key, amounts } of await readOpenPayments()) {
        if (amounts.length > 0 && !isLayerOpen()) await tellPaid(key);
      }
    } catch (error) {
      diagLog(`lost payments: not known yet - ${describeError(error)}`, 'warn');
    }
  });
