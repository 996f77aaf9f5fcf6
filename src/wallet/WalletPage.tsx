import { ArrowDown, ArrowUp, LockKeyhole, ReceiptText } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import { currencyOf } from '@/format/currencies';
import { formatMoney } from '@/format/money';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import type { FixedPath } from '@/mobile/shell/frame/pagePaths';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from '@/ui/Button';
import { EntryRow } from '@/ui/EntryRow';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListSection } from '@/ui/ListSection';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { Skeleton } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import './walletPage.css';
import { WalletUnavailable } from './WalletEmpty';
import { useWalletCurrencyCode } from './walletCurrency';
import { type Balance, useWalletBalance } from './walletData';
import { WALLET_BARS, WALLET_PATHS } from './walletPaths';
import { wholeNumber } from './wholeNumber';

const FROZEN_KEY = 'vq.walletFrozen';

/** Whether money is frozen; before that is known, whether some was at the last visit: the rows below keep their place. */
function useHasFrozen(balance: Balance | undefined): boolean {
  const hasFrozen = balance ? balance.frozen > 0 : readLocal(FROZEN_KEY) === '1';
  useEffect(() => {
    if (hasFrozen) writeLocal(FROZEN_KEY, '1');
    else removeLocal(FROZEN_KEY);
  }, [hasFrozen]);
  return hasFrozen;
}

/** Two sets of rings, as on a banknote. */
const RINGS = [
  { cx: 262, cy: 44, radii: Array.from({ length: 11 }, (_, index) => 26 + index * 11) },
  { cx: 316, cy: 96, radii: Array.from({ length: 7 }, (_, index) => 10 + index * 9) },
];

function BalanceCard({ balance, currency }: { balance: Balance | undefined; currency: string }) {
  const t = useTexts();
  const { symbol } = currencyOf(currency);
  const available = (balance && formatMoney(balance.available, currency)) ?? '';
  const frozen = balance ? formatMoney(balance.frozen, currency) : '';
  const hasFrozen = useHasFrozen(balance);
  return (
    <section className="vq-balance" data-testid="wallet-balance-card">
      <svg className="vq-balance__rings" viewBox="0 0 358 168" preserveAspectRatio="xMaxYMid slice" aria-hidden="true">
        {RINGS.flatMap(({ cx, cy, radii }) => radii.map((r) => <circle key={`${cx} ${r}`} cx={cx} cy={cy} r={r} />))}
      </svg>
      <p className="vq-balance__label">{t('walletAvailable')}</p>
      {balance ? (
        <p className="vq-balance__amount vq-num" style={wholeNumber(available)} data-testid="wallet-balance">
          <span>{symbol}</span>
          <span>{available.replace(symbol, '')}</span>
        </p>
      ) : (
        <div className="vq-balance__loading" data-testid="wallet-balance-skeleton">
          <Skeleton shape="text" width={0.5} onBrand />
        </div>
      )}
      {hasFrozen && (
        <div className="vq-balance__frozen" data-testid="wallet-frozen">
          <span className="vq-num">{`${t('walletFrozen')}\u00a0 ${frozen}`}</span>
          <span>{t('uirWalletFrozenHint')}</span>
        </div>
      )}
    </section>
  );
}

/** Opens one page for a double tap, and the next only when this one is back on top. */
function useOpenOnce() {
  const { active } = usePageContext();
  const isOpen = useRef(false);
  useEffect(() => {
    if (active) isOpen.current = false;
  }, [active]);
  return (path: FixedPath) => {
    if (isOpen.current || !active) return;
    isOpen.current = true;
    pushPage(path);
  };
}

export default function WalletPage() {
  const t = useTexts();
  const currency = useWalletCurrencyCode();
  const { balance, errorKey, unavailable, refresh } = useWalletBalance();
  const open = useOpenOnce();
  useBarColors(WALLET_BARS);

  return (
    <>
      <TopBar back title={t('walletTitle')} />
      {unavailable ? (
        <WalletUnavailable />
      ) : (
        <PullToRefresh onRefresh={refresh} scrollerClassName="vq-warm">
          <div className="vq-page__pad">
            <BalanceCard balance={balance} currency={currency} />
            {errorKey && (
              <InlineNotice
                tone="danger"
                text={t(errorKey)}
                action={{ label: t('retry'), onPress: () => void refresh() }}
                testId="wallet-balance-error"
              />
            )}
            <div className="vq-two">
              <Button
                size="lg"
                block
                icon={<ArrowDown className="vq-icon vq-icon--sm" />}
                onClick={() => open(WALLET_PATHS.deposit)}
                testId="wallet-deposit"
              >
                {t('walletDeposit')}
              </Button>
              <Button
                variant="secondary"
                size="lg"
                block
                icon={<ArrowUp className="vq-icon vq-icon--sm" />}
                onClick={() => open(WALLET_PATHS.withdraw)}
                testId="wallet-withdraw"
              >
                {t('walletWithdraw')}
              </Button>
            </div>
            <ListSection testId="wallet-entries">
              <EntryRow
                icon={<ReceiptText className="vq-icon" />}
                label={t('walletBills')}
                onClick={() => open(WALLET_PATHS.bills)}
              />
              <EntryRow
                icon={<LockKeyhole className="vq-icon" />}
                label={t('payPwdTitle')}
                onClick={() => open(WALLET_PATHS.payPwd)}
              />
            </ListSection>
          </div>
        </PullToRefresh>
      )}
    </>
  );
}
