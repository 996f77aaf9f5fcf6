/*
 * Draws one saved payout address as a list row, with a tap area for choosing it and room for a
 * control behind it. The address is shown only in the form maskPayoutAddress gives it.
 */
import type { ReactNode } from 'react';
import { CoinArt } from '@/ui/CoinArt';
import '@/ui/listRow.css';
import { coinNetworkText } from './CoinNetworkPicker';
import './payeeRow.css';
import type { PayoutAccount } from './walletApi';
import { maskPayoutAddress } from './walletData';

interface PayeeRowProps {
  account: PayoutAccount;
  /**
   * Without it the main area is a plain div, so the row does not pose as a button where there is
   * nothing to choose.
   */
  onClick?: () => void;
  highlight?: boolean;
  /** after the tap area */
  end?: ReactNode;
  testId: string;
}

/** A saved address: coin, network, label, and the ends of the address. */
export function PayeeRow({ account, onClick, highlight, end, testId }: PayeeRowProps) {
  // Built once and placed in either the button or the div. The end slot stays outside of both,
  // because HTML does not allow a button within a button.
  const content = (
    <>
      <CoinArt code={account.coin} size={32} />
      <span className="vq-lrow__main">
        <span className="vq-lrow__line">
          <span className="vq-lrow__name vq-latin">{coinNetworkText(account.coin, account.network)}</span>
          {account.label && <span className="vq-payee__label vq-cut">{account.label}</span>}
        </span>
        <span className="vq-lrow__sub vq-payee__addr">{maskPayoutAddress(account)}</span>
      </span>
    </>
  );
  return (
    <div
      className="vq-lrow vq-lrow--split"
      data-size="lg"
      data-highlight={highlight ? 'true' : undefined}
      data-testid={testId}
    >
      {onClick ? (
        <button type="button" className="vq-lrow__hit" onClick={onClick} data-testid={`${testId}-main`}>
          {content}
        </button>
      ) : (
        <div className="vq-lrow__hit">{content}</div>
      )}
      {end}
    </div>
  );
}
