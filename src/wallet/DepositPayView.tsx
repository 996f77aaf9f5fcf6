import { queryOptions } from '@tanstack/react-query';
import { Clock, Copy } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { useLatest } from '@/base/useLatest';
import { useAnswer } from '@/components/useAnswer';
import { formatCountdown } from '@/format/duration';
import { formatCryptoAmount, formatCryptoUnits } from '@/format/money';
import { formatDateTime } from '@/format/time';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import { useReloadHold } from '@/store/reloadHold';
import { Button } from '@/ui/Button';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { InlineNotice } from '@/ui/InlineNotice';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { ResultPage } from '@/ui/ResultPage';
import { TextField } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { copyWithToast } from '@/ui/copyWithToast';
import { CoinNetworkBadge, coinNetworkText } from './CoinNetworkPicker';
import { DepositAddress } from './DepositAddress';
import {
  DEPOSIT_STATUS,
  type DepositOrder,
  depositPayWindow,
  fetchDepositOrder,
  isValidTxHash,
  remainingMs,
  submitDepositHash,
  TX_HASH_MAX,
} from './depositOrders';
import './depositPayView.css';
import { reasonText } from './reviewReasons';
import { WALLET_ERR, walletErrorKey } from './walletErrors';
import { wholeNumber } from './wholeNumber';

type PayWindow = ReturnType<typeof depositPayWindow>;

function useEverySecond(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return now;
}

function DeadlineNotice({ order, now, window }: { order: DepositOrder; now: number; window: PayWindow }) {
  const t = useTexts();
  if (window === 'closed') return <InlineNotice tone="danger" text={t('uirDepositPayClosed')} />;
  if (window === 'late') {
    const submitBy = t('uirDepositSubmitBefore', { v1: formatDateTime(order.submitDeadlineAt) });
    return <InlineNotice tone="warning" text={`${t('uirDepositPayLate')} · ${submitBy}`} />;
  }
  const left = formatCountdown(remainingMs(order.payDeadlineAt, now));
  return (
    <InlineNotice
      tone="warning"
      icon={<Clock className="vq-icon" />}
      text={t('uirDepositPayCountdown', { v1: left })}
      isCountdown
    />
  );
}

function ExactAmount({ order: { coin, network, amountUnits } }: { order: DepositOrder }) {
  const t = useTexts();
  const amount = formatCryptoUnits(amountUnits) ?? '—';
  return (
    <section className="vq-payable" data-testid="deposit-pay-amount">
      <h2>{t('uirDepositPayTitle')}</h2>
      <p className="vq-payable__label">
        {t('uirDepositPayableLabel')}
        <CoinNetworkBadge coin={coin} network={network} />
      </p>
      <p className="vq-payable__amount" style={wholeNumber(amount)} data-testid="deposit-pay-amount-value">
        {amount} <span>{coin}</span>
      </p>
      <Button
        variant="secondary"
        size="sm"
        icon={<Copy className="vq-icon vq-icon--xs" />}
        onClick={() => void copyWithToast(amount, 'uirDepositAmountCopied')}
        testId="deposit-pay-copy-amount"
      >
        {t('uirDepositCopyAmount')}
      </Button>
      <p className="vq-payable__note">{t('uirDepositPayExactNote')}</p>
    </section>
  );
}

export function NewDepositButton({ onClick }: { onClick: () => void }) {
  const t = useTexts();
  return (
    <Button variant="secondary" size="lg" block onClick={onClick} testId="deposit-renew">
      {t('finance.newDeposit')}
    </Button>
  );
}

const orderNow = (order: DepositOrder) =>
  queryOptions({
    queryKey: ['wallet', 'deposit-order', order.orderID],
    queryFn: () => fetchDepositOrder(order.orderID),
    initialData: order,
    // it may have changed before this page could hear of it
    staleTime: 0,
    gcTime: 0,
  });

/** Whoever pays with the phone may hand in the hash there. */
function useSubmittedElsewhere(order: DepositOrder, onSubmitted: (order: DepositOrder) => void): void {
  const { data: latest = order } = useAnswer(orderNow(order));
  const tell = useLatest(onSubmitted);
  useEffect(() => {
    if (latest.status !== DEPOSIT_STATUS.awaitingPayment) tell.current(latest);
  }, [latest]);
}

interface DepositPayViewProps {
  order: DepositOrder;
  address: string;
  /** receives the order as it is after its hash was handed in */
  onSubmitted: (order: DepositOrder) => void;
  /** for whoever is too late */
  onRenew: () => void;
}

/**
 * What exactly to send, where to and until when; then the proof of it. After that time the same amount may belong to
 * somebody else's deposit: nobody is told to send it any more.
 */
export function DepositPayView({ order, address, onSubmitted, onRenew }: DepositPayViewProps) {
  const t = useTexts();
  const now = useEverySecond();
  const [hash, setHash] = useState('');
  const [error, setError] = useState('');
  const [isExpired, setIsExpired] = useState(false);
  const { busy, run } = useExclusive();
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const { orderID, coin, network } = order;
  useSubmittedElsewhere(order, onSubmitted);
  const window = isExpired ? 'closed' : depositPayWindow(order, now);
  // the hash is copied in another app
  useReloadHold(window !== 'closed');

  const submit = () =>
    run(async () => {
      setError('');
      try {
        const submitted = await submitDepositHash({ orderID, txHash: hash.trim() });
        if (isShown.current) onSubmitted(submitted);
      } catch (failure) {
        if (readErrCode(failure) === WALLET_ERR.depositReservationExpired) setIsExpired(true);
        setError(t(walletErrorKey(failure)));
      }
    });

  return (
    <div className="vq-page__pad vq-moneyform" data-testid="deposit-pay">
      {window === 'paying' && <ExactAmount order={order} />}
      <DeadlineNotice order={order} now={now} window={window} />
      {window === 'paying' && <DepositAddress coin={coin} network={network} address={address} />}
      {window !== 'closed' && (
        <>
          <FieldFrame band={<FieldFeedback text={t('uirDepositTxHashHint')} />}>
            <TextField
              kind="id"
              label={t('uirDepositTxHashLabel')}
              maxLength={TX_HASH_MAX}
              counter={false}
              autoComplete="off"
              onChange={setHash}
              testId="deposit-hash"
            />
          </FieldFrame>
          <InlineNotice text={error} testId="deposit-submit-error" />
          <Button
            size="lg"
            block
            loading={busy}
            disabled={!isValidTxHash(hash)}
            onClick={() => void submit()}
            testId="deposit-submit"
          >
            {t('uirDepositSubmitTx')}
          </Button>
        </>
      )}
      {window !== 'paying' && <NewDepositButton onClick={onRenew} />}
    </div>
  );
}

/** Those that are known already, by status. */
const OUTCOMES: Partial<Record<number, { tone: 'success' | 'danger'; titleKey: string }>> = {
  [DEPOSIT_STATUS.credited]: { tone: 'success', titleKey: 'uirDepositStatusCredited' },
  [DEPOSIT_STATUS.rejected]: { tone: 'danger', titleKey: 'uirDepositStatusRejected' },
};

/** What became of a deposit after its hash was handed in: as a rule the rest is up to the review. */
export function DepositDone({ order }: { order: DepositOrder }) {
  const t = useTexts();
  const { coin, network, amountUnits, status, reviewRemark } = order;
  const outcome = OUTCOMES[status];
  return (
    <div className="vq-warm vq-moneydone" data-testid="deposit-result">
      <ResultPage
        tone={outcome?.tone ?? 'success'}
        title={t(outcome?.titleKey ?? 'uirDepositSubmittedTitle')}
        notice={order.replayed === true && t('uirDepositReplayed')}
        description={outcome ? reasonText(reviewRemark, t) : t('uirDepositSubmittedHint')}
        primary={{ label: t('done'), onClick: popPage }}
      >
        <KeyValueRow label={t('uirDepositNetworkLabel')} value={coinNetworkText(coin, network)} />
        <KeyValueRow label={t('uirDepositPayableLabel')} value={formatCryptoAmount(amountUnits, coin) ?? '—'} tabular />
        <KeyValueRow label={t('uirDepositNo')} value={order.orderNo} overflow="middle" copyable tabular />
      </ResultPage>
    </div>
  );
}
