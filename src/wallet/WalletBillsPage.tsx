import { useCallback } from 'react';
import { formatDateTime } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { copyWithToast } from '@/ui/copyWithToast';
import { closeFormSheet, showFormSheet } from '@/ui/feedback';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { useTexts } from '@/ui/useTexts';
import './walletBillsPage.css';
import { describeBill, hasLongRemark } from './billViews';
import { PagedWalletPage } from './PagedWalletPage';
import { reasonText } from './reviewReasons';
import type { Bill } from './walletApi';
import { useWalletCurrencyCode } from './walletCurrency';
import { fetchWalletTransactions } from './walletData';
import { wholeNumber } from './wholeNumber';

function useBillView(bill: Bill, currency: string) {
  const t = useTexts();
  const { typeKey, amount, amountKey, ...view } = describeBill(bill, currency);
  return {
    ...view,
    type: t(typeKey),
    amount: amountKey ? t(amountKey, { v1: amount }) : amount,
    remark: reasonText(bill.remark, t),
  };
}

function BillDetail({ bill, currency }: { bill: Bill; currency: string }) {
  const t = useTexts();
  const { type, amount, tone, balanceAfter, remark } = useBillView(bill, currency);
  return (
    <div className="vq-fsheet vq-bill" data-testid="bill-detail">
      <div className="vq-bill__head">
        <p className="vq-bill__amount" style={wholeNumber(amount)} data-tone={tone} data-testid="bill-detail-amount">
          {amount}
        </p>
        <p>{type}</p>
      </div>
      <div className="vq-bill__rows">
        <KeyValueRow label={t('uirWalletBillTime')} value={formatDateTime(bill.createdAt)} tabular />
        <KeyValueRow label={t('uirWalletBillOrderNo')} value={bill.id} tabular />
        {balanceAfter && <KeyValueRow label={t('uirWalletBillBalanceAfter')} value={balanceAfter} tabular />}
        {remark && <KeyValueRow label={t('uirWalletBillRemark')} value={remark} />}
      </div>
      <div className="vq-two">
        <Button
          variant="secondary"
          size="lg"
          block
          onClick={() => void copyWithToast(bill.id, 'uirWalletCopied')}
          testId="bill-copy"
        >
          {t('uirWalletCopyOrderNo')}
        </Button>
        <Button size="lg" block onClick={() => closeFormSheet()} testId="bill-close">
          {t('uirClose')}
        </Button>
      </div>
    </div>
  );
}

const openDetail = (bill: Bill, currency: string) =>
  showFormSheet({
    title: tMobile('uirWalletBillDetailTitle'),
    content: <BillDetail bill={bill} currency={currency} />,
  });

function BillRow({ bill, currency }: { bill: Bill; currency: string }) {
  const { type, amount, tone, remark } = useBillView(bill, currency);
  const hasRemark = remark && !hasLongRemark(bill);
  return (
    <button
      type="button"
      className="vq-lrow vq-billrow"
      data-size="md"
      onClick={() => openDetail(bill, currency)}
      data-testid="bill-row"
    >
      <span className="vq-lrow__main">
        <span className="vq-lrow__title">
          <span className="vq-cut">{hasRemark ? `${type} · ${remark}` : type}</span>
        </span>
        <span className="vq-lrow__sub vq-num">{formatDateTime(bill.createdAt)}</span>
      </span>
      <span className="vq-billrow__amount vq-num" data-tone={tone} data-testid="bill-amount">
        {amount}
      </span>
    </button>
  );
}

const keyOf = (bill: Bill) => bill.id;

export default function WalletBillsPage() {
  const currency = useWalletCurrencyCode();
  const renderBill = useCallback((bill: Bill) => <BillRow bill={bill} currency={currency} />, [currency]);
  return (
    <PagedWalletPage
      titleKey="walletBills"
      emptyKey="walletNoBills"
      name="wallet-bills"
      emptyTestId="bills-empty"
      fetchPage={fetchWalletTransactions}
      keyOf={keyOf}
      renderRow={renderBill}
      rowHeight={60}
    />
  );
}
