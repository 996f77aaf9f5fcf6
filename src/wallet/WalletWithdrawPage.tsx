import { ChevronRight } from 'lucide-react';
import { useRef, useState } from 'react';
import { useAnswer } from '@/components/useAnswer';
import { MONEY_INT_DIGITS } from '@/format/amountInput';
import { currencyOf } from '@/format/currencies';
import {
  checkWithdrawAmount,
  computeFee,
  formatMinorUnits,
  formatMoney,
  moneyIssueText,
  parseMoneyInput,
} from '@/format/money';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import { useReloadHold } from '@/store/reloadHold';
import { AmountField } from '@/ui/AmountField';
import { AsyncView } from '@/ui/AsyncView';
import { Button } from '@/ui/Button';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { ListSection } from '@/ui/ListSection';
import { ResultPage } from '@/ui/ResultPage';
import { Skeleton } from '@/ui/Skeleton';
import type { TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import { usePayee } from './usePayee';
import './wallet.css';
import { coinNetworkText } from './CoinNetworkPicker';
import { createPaymentForm } from './openPayments';
import { PayeeRow } from './PayeeRow';
import { submitWithdrawal } from './submitWithdrawal';
import { useMoneyCurrency } from './useMoneyCurrency';
import { WalletUnavailable } from './WalletEmpty';
import type { PayoutAccount, WithdrawResult } from './walletApi';
import { walletConfig } from './walletCurrency';
import { useWalletBalance } from './walletData';
import { WALLET_BARS } from './walletPaths';
import './walletWithdrawPage.css';

function PayeeSection({ payee, isGone, isBookEmpty, pick }: ReturnType<typeof usePayee>) {
  const t = useTexts();
  const chevron = <ChevronRight className="vq-icon vq-lrow__chevron" />;
  const note = isGone ? (
    <span className="vq-payeegone" data-testid="withdraw-address-gone">
      {t('uirWithdrawAddressGone')}
    </span>
  ) : (
    !payee && isBookEmpty && t('uirPayoutNoAddress')
  );
  return (
    <ListSection title={t('uirWithdrawToAddress')} note={note}>
      {payee ? (
        <PayeeRow account={payee} onClick={pick} end={chevron} testId="withdraw-address" />
      ) : (
        <button type="button" className="vq-lrow" data-size="lg" onClick={pick} data-testid="withdraw-address">
          <span className="vq-lrow__main vq-payeenone">{t('uirPayoutSelectAddress')}</span>
          <span className="vq-lrow__end">{chevron}</span>
        </button>
      )}
    </ListSection>
  );
}

function WithdrawDone({ result, currency }: { result: WithdrawResult; currency: string }) {
  const t = useTexts();
  const money = (cents: number) => formatMoney(cents, currency) ?? '—';
  const { coin, network = '', payoutAddressTail } = result;
  return (
    <div className="vq-warm vq-moneydone" data-testid="withdraw-result">
      <ResultPage
        tone="success"
        title={t('uirWithdrawSubmittedTitle')}
        notice={result.replayed === true && t('uirWithdrawReplayed')}
        description={t('uirWithdrawSubmittedHint')}
        primary={{ label: t('done'), onClick: popPage }}
      >
        <KeyValueRow label={t('walletWithdrawAmount')} value={money(result.amountCents)} tabular />
        <KeyValueRow label={t('walletFee')} value={money(result.feeCents)} tabular />
        <KeyValueRow label={t('walletActual')} value={money(result.actualCents)} tabular />
        {coin && <KeyValueRow label={t('uirDepositNetworkLabel')} value={coinNetworkText(coin, network)} />}
        {payoutAddressTail && <KeyValueRow label={t('uirWithdrawToAddress')} value={`…${payoutAddressTail}`} tabular />}
        <KeyValueRow label={t('uirWithdrawNo')} value={result.withdrawID} overflow="middle" copyable tabular />
      </ResultPage>
    </div>
  );
}

function WithdrawForm({ currency, onDone }: { currency: string; onDone: (result: WithdrawResult) => void }) {
  const t = useTexts();
  const field = useRef<TextFieldHandle>(null);
  const [typed, setTyped] = useState('');
  const { balance, errorKey, unavailable, refresh } = useWalletBalance();
  const { data: config, isPending } = useAnswer(walletConfig);
  const payeeState = usePayee();
  const [form] = useState(() => createPaymentForm('wd'));
  const [isSending, setIsSending] = useState(false);
  /** Perhaps withdrawn already, and no longer in the balance: who sends it again learns what became of it. */
  const [unansweredAmount, setUnansweredAmount] = useState<string>();
  const { busy, run } = useExclusive();
  // "Withdraw all" types nothing into the field
  useReloadHold(busy || typed !== '');

  const { payee } = payeeState;
  const available = balance?.available;
  const { symbol, decimals } = currencyOf(currency);
  const amount = parseMoneyInput(typed, currency);
  const fee = amount && computeFee(amount, config?.withdrawFeeRateBp, config?.feeRateDenominator);
  const isUnanswered = amount !== undefined && amount === unansweredAmount;
  const problem = isUnanswered ? undefined : checkWithdrawAmount(amount, config?.withdrawMinCents, available);
  const issue = problem && moneyIssueText(problem.issue, problem.limit, currency);
  const canSubmit = !errorKey && amount && !problem && payee;
  const estimated = t('uirWithdrawEstimated');

  const submit = (amountCents: string, account: PayoutAccount) =>
    run(async () => {
      const withdrawal = { amountCents, account, fee: fee || undefined, currency, form, onSending: setIsSending };
      const outcome = await submitWithdrawal(withdrawal);
      if (outcome === 'unanswered') setUnansweredAmount(amountCents);
      else if (outcome === 'addressGone') payeeState.drop();
      else if (outcome === 'paidBefore') void refresh();
      else if (outcome) onDone(outcome);
    });

  if (unavailable) return <WalletUnavailable />;
  return (
    <main className="vq-scroll vq-warm">
      <div className="vq-page__pad vq-moneyform" data-testid="wallet-withdraw">
        <div className="vq-avail">
          <span>{t('walletAvailable')}</span>
          {errorKey ? (
            <Button variant="text" size="sm" onClick={() => void refresh()} testId="withdraw-balance-error">
              {t('uirMoneyBalanceLoadFailed')}
            </Button>
          ) : available === undefined ? (
            <span className="vq-avail__wait">
              <Skeleton shape="text" />
            </span>
          ) : (
            <b data-testid="withdraw-available">{formatMoney(available, currency)}</b>
          )}
        </div>
        <AmountField
          ref={field}
          label={t('walletWithdrawAmount')}
          symbol={symbol}
          decimals={decimals}
          intDigits={MONEY_INT_DIGITS}
          placeholder={t('walletAmountHint')}
          error={issue && t(issue.key, issue.values)}
          action={{
            label: t('uirWithdrawAll'),
            onClick: available ? () => field.current?.setValue(formatMinorUnits(available, currency) ?? '') : undefined,
          }}
          onChange={setTyped}
          testId="withdraw-amount"
        />
        {fee ? (
          <ListSection inset="text" testId="withdraw-estimate">
            <div className="vq-sumrow">
              <KeyValueRow
                label={`${t('walletFee')}${estimated}`}
                value={formatMoney(fee.fee, currency) ?? '—'}
                tabular
              />
            </div>
            <div className="vq-sumrow" data-strong="true">
              <KeyValueRow
                label={`${t('walletActual')}${estimated}`}
                value={formatMoney(fee.actual, currency) ?? '—'}
                tabular
              />
            </div>
          </ListSection>
        ) : (
          amount && !isPending && <p className="vq-avail">{t('walletFeeInfoUnavailable')}</p>
        )}
        <PayeeSection {...payeeState} />
        <Button
          size="lg"
          block
          loading={isSending}
          onClick={canSubmit ? () => void submit(amount, payee) : undefined}
          testId="withdraw-submit"
        >
          {t('walletWithdrawSubmit')}
        </Button>
        {available !== undefined && available <= 0 && !isUnanswered && (
          <p className="vq-avail" data-testid="withdraw-no-balance">
            {t('uirWithdrawNoBalance')}
          </p>
        )}
      </div>
    </main>
  );
}

export default function WalletWithdrawPage() {
  const t = useTexts();
  const { status, currency, errorKey, unavailable, retry } = useMoneyCurrency();
  const [result, setResult] = useState<WithdrawResult>();
  useBarColors(WALLET_BARS);
  return (
    <>
      <TopBar back title={t('walletWithdraw')} />
      {unavailable ? (
        <WalletUnavailable />
      ) : result ? (
        <WithdrawDone result={result} currency={currency} />
      ) : status === 'data' ? (
        <WithdrawForm key={currency} currency={currency} onDone={setResult} />
      ) : (
        <main className="vq-scroll vq-warm">
          <AsyncView status={status} fill errorTitleKey={errorKey} onRetry={retry} />
        </main>
      )}
    </>
  );
}
