import { isUnanswered, readErrCode } from '@/api/errorText';
import { raceWithDefault } from '@/base/timers';
import { formatMoney } from '@/format/money';
import { tMobile } from '@/i18n/i18n';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { holdReload } from '@/store/reloadHold';
import { showConfirm, showToast } from '@/ui/feedback';
import { settleLostPayments } from './lostPayments';
import { openMoneyForm } from './MoneyForm';
import { buildPayBinding, type MoneyRequest, type MoneySubmission } from './moneyRules';
import { createPaymentForm, PaidBeforeError, type PaymentForm } from './openPayments';
import { payCancelled, runPayAuthorized } from './payAuthorized';
import { SumRows } from './SumRows';
import { tellPaidBefore } from './tellPaidBefore';
import { checkPayee, sendRedPacket, walletTransfer } from './walletApi';
import { requireWalletCurrency } from './walletCurrency';
import { walletErrorKey } from './walletErrors';

const TEXT_KEYS = {
  packet: {
    title: 'uirPacketConfirmTitle',
    ok: 'uirPacketConfirmBtn',
    sent: 'walletPacketSendSuccess',
    replayed: 'uirPacketReplayed',
  },
  transfer: {
    title: 'uirTransferConfirmTitle',
    ok: 'uirTransferConfirmBtn',
    sent: 'walletTransferSuccess',
    replayed: 'uirTransferReplayed',
  },
} as const;

const paymentFormFor = ({ mode, scene, groupID, peer }: MoneyRequest) =>
  createPaymentForm(mode === 'packet' ? 'pk' : 'tr', scene === 'group' ? groupID : peer?.userID);

const countRow = (submission: MoneySubmission) => ({
  label: tMobile('uirConfirmPacketCount'),
  value: `${submission.count}`,
});

function confirmSend({ mode, scene, peer }: MoneyRequest, submission: MoneySubmission, amountText: string) {
  const amount = { label: tMobile('uirConfirmAmount'), value: amountText };
  const isGroupPacket = mode === 'packet' && scene === 'group';
  const payee = tMobile('uirTransferToPerson', { v1: peer?.nickname ?? '' });
  return showConfirm({
    title: tMobile(TEXT_KEYS[mode].title),
    okText: tMobile(TEXT_KEYS[mode].ok),
    content: (
      <SumRows
        rows={isGroupPacket ? [amount, countRow(submission)] : [amount]}
        lines={mode === 'transfer' ? [payee, submission.text].filter(Boolean) : []}
      />
    ),
  });
}

function summaryOf({ mode, scene, peer }: MoneyRequest, submission: MoneySubmission): string | undefined {
  if (mode === 'transfer') return tMobile('uirTransferToPerson', { v1: peer?.nickname ?? '' });
  if (scene === 'single') return undefined;
  const { label, value } = countRow(submission);
  return `${label}  ${value}`;
}

/** Asks for the PIN, pays, and gives whether the server had done that before. */
async function pay(request: MoneyRequest, form: PaymentForm, submission: MoneySubmission, amountText: string) {
  const binding = buildPayBinding(request, await form.takeKey(), submission);
  const spec = {
    binding,
    title: tMobile(TEXT_KEYS[request.mode].title),
    amountText,
    summary: summaryOf(request, submission),
  };
  return runPayAuthorized(spec, async (payTicket) => {
    const reply = await form.pay(submission.amountCents, () => {
      const { scene, ...payment } = binding;
      return 'totalCents' in payment
        ? sendRedPacket({ ...payment, payTicket, blessing: submission.text })
        : walletTransfer({ ...payment, payTicket, remark: submission.text });
    });
    return { replayed: reply?.replayed === true };
  });
}

/** Fails for whoever cannot be paid. Without an answer the payment itself will tell. */
async function requirePayee({ scene, peer }: MoneyRequest): Promise<void> {
  if (scene === 'group' || !peer) return;
  try {
    await checkPayee(peer.userID);
  } catch (error) {
    if (!isUnanswered(error)) throw error;
  }
}

/** False when the person gave up, or went on to another page. */
async function sendMoney(request: MoneyRequest, payee: Promise<void>, isStillOnTop: () => boolean): Promise<boolean> {
  const form = paymentFormFor(request);
  let submission: MoneySubmission | null = null;
  let unansweredAmount: string | undefined;
  while (isStillOnTop()) {
    submission = await openMoneyForm(request, submission, unansweredAmount);
    if (!submission) return false;
    const { currency } = submission;
    // a refusal that came meanwhile spares the PIN
    await raceWithDefault(payee, 0, undefined);
    if ((await requireWalletCurrency()) !== currency) {
      // what was typed meant something else
      submission = { ...submission, amountCents: '' };
      continue;
    }
    const amountText = formatMoney(submission.amountCents, currency) ?? '';
    if (!(await confirmSend(request, submission, amountText))) continue;
    const { sent, replayed } = TEXT_KEYS[request.mode];
    try {
      const result = await pay(request, form, submission, amountText);
      if (result === payCancelled) continue;
      showToast(tMobile(result.replayed ? replayed : sent), 'success');
      return true;
    } catch (error) {
      console.error('[money] not sent', request.mode, readErrCode(error) ?? '-');
      if (isUnanswered(error)) unansweredAmount = submission.amountCents;
      if (error instanceof PaidBeforeError) await tellPaidBefore(request.mode, error, currency, request.peer?.nickname);
      else showToast(tMobile(isUnanswered(error) ? 'uirMoneyResultPending' : walletErrorKey(error)), 'error');
    }
  }
  return false;
}

/** On a slow line the form doesn't wait for the answer: by then the person would be typing something else. */
const PAYEE_WAIT_MS = 300;

let isRunning = false;

/** From the amount to the result; one at a time, however often the entry is tapped. Gives whether money was sent. */
export async function runMoneySend(request: MoneyRequest): Promise<boolean> {
  const isStillOnTop = noteTopPage();
  const payee = requirePayee(request);
  let release = () => {};
  try {
    // without the currency, or for somebody who takes no money, nobody has to type an amount
    await raceWithDefault(Promise.all([requireWalletCurrency(), payee]), PAYEE_WAIT_MS, undefined);
    if (isRunning || !isStillOnTop()) return false;
    isRunning = true;
    const releaseReload = holdReload();
    release = () => {
      releaseReload();
      isRunning = false;
    };
    return await sendMoney(request, payee, isStillOnTop);
  } catch (error) {
    if (isStillOnTop()) showToast(tMobile(walletErrorKey(error)), 'error');
    return false;
  } finally {
    release();
    // whoever leaves the form without an answer
    void settleLostPayments();
  }
}
