import { History, Wallet } from 'lucide-react';
import { useRef, useState } from 'react';
import { CRYPTO_DECIMALS, DEPOSIT_INT_DIGITS } from '@/format/currencies';
import { formatMomentAge } from '@/format/dayLabels';
import { exceedsLimit, formatCryptoAmount, formatMoney, parseCryptoAmount } from '@/format/money';
import { t as text, tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { AmountField } from '@/ui/AmountField';
import { AsyncView } from '@/ui/AsyncView';
import { Button } from '@/ui/Button';
import { IconButton } from '@/ui/IconButton';
import { InlineNotice } from '@/ui/InlineNotice';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { ListSection } from '@/ui/ListSection';
import { Skeleton, SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { useDepositChannels } from './useDepositChannels';
import './wallet.css';
import { CoinNetworkPicker } from './CoinNetworkPicker';
import { DepositAddress } from './DepositAddress';
import { DepositDone, DepositPayView } from './DepositPayView';
import { type DepositInput, type DepositState, hasEstimate, quoteMatches } from './depositMachine';
import { DEPOSIT_STATUS, type DepositChannel, type DepositOrder, isValidAmountUnits } from './depositOrders';
import { useDepositFlow } from './useDepositFlow';
import { WalletEmpty, WalletUnavailable } from './WalletEmpty';
import { WALLET_BARS, WALLET_PATHS } from './walletPaths';

function amountError(units: string | undefined, channel: DepositChannel | undefined): string | undefined {
  if (units && !isValidAmountUnits(units)) return text('wallet.depositAmountTooLarge');
  if (!units || !channel) return undefined;
  const { minUnits, maxUnits, coin } = channel;
  if (exceedsLimit(minUnits, units)) {
    return tMobile('errCodeWalletDepositBelowMin', { v1: formatCryptoAmount(minUnits, coin) });
  }
  if (maxUnits > 0 && exceedsLimit(units, maxUnits)) {
    return tMobile('errCodeWalletDepositAboveMax', { v1: formatCryptoAmount(maxUnits, coin) });
  }
  return undefined;
}

function Estimate({ state, input }: { state: DepositState; input: DepositInput }) {
  const t = useTexts();
  const { quote, phase, debouncing } = state;
  const isWaiting = !quote && (phase === 'quoting' || debouncing);
  const shown = quoteMatches(quote, input) && hasEstimate(quote) ? quote : undefined;
  const price = shown?.priceSource && t('uirDepositPriceLine', { v1: shown.priceSource });
  const age = shown?.priceStale && shown.priceFetchedAt ? ` · ${formatMomentAge(shown.priceFetchedAt)}` : '';
  return (
    <ListSection
      inset="text"
      testId="deposit-estimate"
      note={
        <>
          {price && <span className="vq-depositnote">{price + age}</span>}
          <span className="vq-depositnote">{t('uirDepositEstimateOnly')}</span>
        </>
      }
    >
      {isWaiting ? (
        <div className="vq-kv">
          <span className="vq-kv__label">{t('uirDepositEstimate')}</span>
          <span className="vq-depositwait">
            <Skeleton shape="text" />
          </span>
        </div>
      ) : shown ? (
        <div className="vq-sumrow" data-strong="true">
          <KeyValueRow
            label={t('uirDepositEstimate')}
            value={formatMoney(shown.estMinor, shown.currency) ?? '—'}
            tabular
          />
        </div>
      ) : (
        <p className="vq-kv">{t('uirDepositRateUnavailable')}</p>
      )}
    </ListSection>
  );
}

interface DepositFormProps {
  offer: ReturnType<typeof useDepositChannels>;
  onOrder: (order: DepositOrder, address: string) => void;
}

function DepositForm({ offer, onOrder }: DepositFormProps) {
  const t = useTexts();
  const { coins, coin, channels, channel } = offer;
  const [typed, setTyped] = useState('');
  const units = parseCryptoAmount(typed);
  const error = amountError(units, channel);
  const isReady = Boolean(channel && units && !error);
  const input: DepositInput = { coin, network: channel?.network ?? '', amountUnits: units, isReady };
  const flow = useDepositFlow({ channel, input, refetchChannels: offer.refetch, onOrder });
  const minimumOf = ({ minUnits }: DepositChannel) =>
    t('uirDepositLimitMinOnly', { v1: formatCryptoAmount(minUnits, coin) });

  return (
    <div className="vq-page__pad vq-moneyform" data-testid="deposit-form">
      <CoinNetworkPicker
        coins={coins}
        coin={coin}
        onCoin={offer.chooseCoin}
        networks={channels.map((option) => ({ value: option.network, hint: minimumOf(option) }))}
        network={channel?.network ?? ''}
        onNetwork={offer.chooseNetwork}
      />
      {channel && (
        <>
          <InlineNotice tone="warning" text={t('uirDepositNetworkWarning')} />
          <DepositAddress coin={coin} network={channel.network} address={channel.address} />
          <p className="vq-depositlimits">
            {channel.maxUnits > 0
              ? t('uirDepositLimitRange', {
                  v1: formatCryptoAmount(channel.minUnits, coin),
                  v2: formatCryptoAmount(channel.maxUnits, coin),
                })
              : minimumOf(channel)}
          </p>
          <AmountField
            label={t('uirDepositAmountLabel')}
            unit={coin}
            decimals={CRYPTO_DECIMALS}
            intDigits={DEPOSIT_INT_DIGITS}
            defaultValue={typed}
            error={error}
            onChange={setTyped}
            testId="deposit-amount"
          />
          {units && !error && <Estimate state={flow.state} input={input} />}
          <InlineNotice text={flow.submitError} testId="deposit-submit-error" />
          <Button
            size="lg"
            block
            loading={flow.busy}
            disabled={!flow.canSubmit && !flow.busy}
            onClick={flow.create}
            testId="deposit-submit"
          >
            {t('uirDepositCreateBtn')}
          </Button>
        </>
      )}
    </div>
  );
}

/** From choosing a coin to a deposit that is under review. */
export default function WalletDepositPage() {
  const t = useTexts();
  const offer = useDepositChannels();
  const { status } = offer;
  const [payment, setPayment] = useState<{ order: DepositOrder; address: string }>();
  const [done, setDone] = useState<DepositOrder>();
  const scroller = useRef<HTMLElement>(null);
  useBarColors(WALLET_BARS);

  const takeOrder = (order: DepositOrder, address: string) => {
    // what exactly to send stands at the top, and the form was scrolled to its button
    scroller.current?.scrollTo(0, 0);
    if (order.status === DEPOSIT_STATUS.awaitingPayment) setPayment({ order, address });
    else setDone(order);
  };
  const history = (
    <IconButton label={t('uirDepositRecords')} onClick={() => pushPage(WALLET_PATHS.depositOrders)}>
      <History className="vq-icon" />
    </IconButton>
  );
  return (
    <>
      <TopBar back title={t('walletDeposit')} right={!payment && !done && history} />
      {done ? (
        <DepositDone order={done} />
      ) : status === 'unavailable' ? (
        <WalletUnavailable />
      ) : status === 'noChannel' ? (
        <WalletEmpty icon={<Wallet className="vq-icon" />} textKey="uirDepositNoChannel" testId="deposit-no-channel" />
      ) : (
        <main
          ref={scroller}
          className="vq-scroll vq-warm"
          data-testid={payment ? 'deposit-pay-page' : 'wallet-deposit'}
        >
          {payment ? (
            <DepositPayView {...payment} onSubmitted={setDone} onRenew={() => setPayment(undefined)} />
          ) : status === 'ready' ? (
            <DepositForm offer={offer} onOrder={takeOrder} />
          ) : (
            <AsyncView
              status={status}
              fill
              skeleton={<SkeletonList variant="contactSub" count={3} card />}
              errorTitleKey={offer.errorKey}
              onRetry={offer.refetch}
            />
          )}
        </main>
      )}
    </>
  );
}
