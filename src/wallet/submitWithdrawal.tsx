/*
 * Leads a withdrawal from the question to an outcome that the form can act on. The sums are
 * confirmed first; only after a yes is an idempotency key taken and the payment authorized, and
 * the request goes out with the ticket that this yields. Errors from the payment end in a toast or
 * a notice, plus a short word for the caller where the form has to react.
 */
import { isUnanswered, readErrCode } from '@/api/errorText';
import { formatMoney } from '@/format/money';
import { tMobile } from '@/i18n/i18n';
import { rememberPayoutAccount } from '@/store/payoutMemory';
import { showConfirm, showToast } from '@/ui/feedback';
import { coinNetworkText } from './CoinNetworkPicker';
import { PaidBeforeError, type PaymentForm } from './openPayments';
import { payCancelled, runPayAuthorized } from './payAuthorized';
import { SumRows } from './SumRows';
import { tellPaidBefore } from './tellPaidBefore';
import { applyWithdraw, type PayoutAccount, type WithdrawResult } from './walletApi';
import { maskPayoutAddress } from './walletData';
import { WALLET_ERR, walletErrorKey } from './walletErrors';

interface Withdrawal {
  /** smallest units as a decimal text */
  amountCents: string;
  account: PayoutAccount;
  fee?: { fee: string; actual: string };
  currency: string;
  form: PaymentForm;
  /** while the request itself runs */
  onSending: (isSending: boolean) => void;
}

const moneyOf = ({ currency }: Withdrawal, cents: string) => formatMoney(cents, currency) ?? '—';

function confirmWithdrawal(withdrawal: Withdrawal) {
  const { amountCents, account, fee } = withdrawal;
  const estimated = tMobile('uirWithdrawEstimated');
  // Without a fee both estimate rows are left out, so the question shows the amount, the network
  // and the address alone.
  const estimate = fee
    ? [
        { label: tMobile('walletFee') + estimated, value: moneyOf(withdrawal, fee.fee) },
        { label: tMobile('walletActual') + estimated, value: moneyOf(withdrawal, fee.actual) },
      ]
    : [];
  const rows = [
    { label: tMobile('walletWithdrawAmount'), value: moneyOf(withdrawal, amountCents) },
    ...estimate,
    { label: tMobile('uirDepositNetworkLabel'), value: coinNetworkText(account.coin, account.network) },
    { label: tMobile('uirWithdrawToAddress'), value: maskPayoutAddress(account) },
  ];
  return showConfirm({
    title: tMobile('uirWithdrawConfirmTitle'),
    okText: tMobile('uirWithdrawConfirmBtn'),
    content: <SumRows rows={rows} />,
  });
}

async function pay(withdrawal: Withdrawal) {
  const { amountCents, account, form, onSending } = withdrawal;
  // One object feeds both the binding that is authorized and the request itself, so the two cannot
  // differ in key, account or amount.
  const fields = {
    idempotencyKey: await form.takeKey(),
    payoutAccountID: account.accountID,
    amountCents: Number(amountCents),
  };
  const spec = {
    binding: { scene: 'withdraw', ...fields } as const,
    title: tMobile('walletWithdraw'),
    amountText: moneyOf(withdrawal, amountCents),
    summary: `${coinNetworkText(account.coin, account.network)}  ${maskPayoutAddress(account)}`,
  };
  return runPayAuthorized(spec, async (payTicket) => {
    // Set only here, once the ticket is there, so the form does not count the time spent on
    // authorizing as sending; the finally resets it on failure too.
    onSending(true);
    try {
      return await form.pay(amountCents, () => applyWithdraw({ ...fields, payTicket }));
    } finally {
      onSending(false);
    }
  });
}

/** Asks, pays and tells what went wrong; null when the form simply stays. */
export async function submitWithdrawal(
  withdrawal: Withdrawal,
): Promise<WithdrawResult | 'addressGone' | 'paidBefore' | 'unanswered' | null> {
  if (!(await confirmWithdrawal(withdrawal))) return null;
  try {
    const result = await pay(withdrawal);
    // Cancelling the authorization comes back as a marker value and not as an error, hence no
    // toast.
    if (result === payCancelled) return null;
    // Reached only after a successful request, so an account that failed is not remembered.
    rememberPayoutAccount(withdrawal.account.accountID);
    return result;
  } catch (error) {
    console.warn('[withdraw] apply failed', readErrCode(error));
    if (error instanceof PaidBeforeError) {
      await tellPaidBefore('withdrawal', error, withdrawal.currency);
      return 'paidBefore';
    }
    // Without an answer the money may or may not have moved, so this gets a result of its own
    // instead of the null of a plain failure.
    if (isUnanswered(error)) {
      showToast(tMobile('finance.withdrawalPending'), 'error');
      return 'unanswered';
    }
    showToast(tMobile(walletErrorKey(error)), 'error');
    return readErrCode(error) === WALLET_ERR.payoutAccountNotFound ? 'addressGone' : null;
  }
}
