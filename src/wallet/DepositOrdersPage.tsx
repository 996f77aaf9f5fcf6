import { ChevronRight } from 'lucide-react';
import { serverNow } from '@/base/serverClock';
import { formatCryptoAmount, formatMoney } from '@/format/money';
import { formatDateTime } from '@/format/time';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { StatusTag } from '@/ui/StatusTag';
import { useRedrawAt } from '@/ui/useRedrawAt';
import { useTexts } from '@/ui/useTexts';
import { coinNetworkText } from './CoinNetworkPicker';
import './depositOrdersPage.css';
import { type DepositOrder, depositOrderPhase, fetchDepositOrders } from './depositOrders';
import { PagedWalletPage } from './PagedWalletPage';
import { reasonText } from './reviewReasons';

const TAGS = {
  pending: { labelKey: 'uirDepositStatusPending', tone: 'warning' },
  credited: { labelKey: 'uirDepositStatusCredited', tone: 'success' },
  rejected: { labelKey: 'uirDepositStatusRejected', tone: 'danger' },
  awaitingPayment: { labelKey: 'uirDepositStatusAwaiting', tone: 'warning' },
  expired: { labelKey: 'uirDepositStatusExpired', tone: 'neutral' },
} as const;

function OrderRow({ order }: { order: DepositOrder }) {
  const t = useTexts();
  const { coin, network, currency, creditedMinor, estMinor, reviewRemark } = order;
  const now = Date.now();
  const phase = depositOrderPhase(order, now);
  // its deadline is by the clock of this device
  useRedrawAt(phase === 'awaitingPayment' ? (order.submitDeadlineAt ?? 0) + serverNow() - now : undefined);
  if (order.status < 1 || order.status > 4) console.warn('[deposit-orders] unknown status', order.status);
  const isPayable = phase === 'awaitingPayment';
  const { labelKey, tone } = TAGS[phase];
  const credited = formatMoney(creditedMinor, currency);
  const content = (
    <>
      <span className="vq-order__line">
        <span className="vq-order__amount">{formatCryptoAmount(order.amountUnits, coin) ?? '—'}</span>
        <StatusTag tone={tone} label={t(labelKey)} />
      </span>
      <span className="vq-latin vq-num vq-cut">
        {`${coinNetworkText(coin, network)} · ${formatDateTime(order.createdAt)}`}
      </span>
      <span className="vq-order__line">
        <span className="vq-cut">
          <span>{t(credited ? 'uirDepositCreditedAmount' : 'uirDepositEstimate')}</span>{' '}
          <span className="vq-order__value vq-num">{credited ?? formatMoney(estMinor, currency) ?? '—'}</span>
        </span>
        {isPayable && <ChevronRight className="vq-icon vq-lrow__chevron" />}
      </span>
      {phase === 'rejected' && reviewRemark && (
        <span>
          {t('uirDepositRejectReason')} <span className="vq-order__value">{reasonText(reviewRemark, t)}</span>
        </span>
      )}
    </>
  );
  const shared = { className: 'vq-order', 'data-phase': phase, 'data-testid': 'deposit-order-row' };
  return isPayable ? (
    <button
      type="button"
      onClick={() => pushPage(`/wallet/deposit/pay/${encodeURIComponent(order.orderID)}`)}
      {...shared}
    >
      {content}
    </button>
  ) : (
    <div {...shared}>{content}</div>
  );
}

const keyOf = (order: DepositOrder) => order.orderID;
const renderOrder = (order: DepositOrder) => <OrderRow order={order} />;

export default function DepositOrdersPage() {
  return (
    <PagedWalletPage
      titleKey="uirDepositRecords"
      emptyKey="uirDepositNoRecords"
      name="deposit-orders"
      emptyTestId="deposit-orders-empty"
      fetchPage={fetchDepositOrders}
      keyOf={keyOf}
      renderRow={renderOrder}
      rowHeight={92}
    />
  );
}
