import { formatMoney } from '@/format/money';
import { t, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { PacketIcon, TransferIcon } from '@/ui/Icons';
import './financeCardBubble.css';
import { isPacketExpired, type PacketCard, parseFinanceCard, type TransferCard } from './financeCard';

function RedPacketCard({ card }: { card: PacketCard }) {
  const blessing = card.blessing || t('wallet.defaultBlessing');
  const status = isPacketExpired(card, Date.now()) ? t('wallet.packetExpiredTag') : '';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      className="vq-money"
      data-kind="packet"
      data-state={status ? 'muted' : undefined}
      role="group"
      aria-label={tMobile('finance.packetA11y', { blessing, status })}
    >
      <span className="vq-money__body">
        <span className="vq-money__seal">
          <PacketIcon className="vq-icon" />
        </span>
        <span className="vq-money__main">
          <span className="vq-money__title vq-cut">{blessing}</span>
          {status && <span className="vq-money__sub vq-cut">{status}</span>}
        </span>
      </span>
      <span className="vq-money__foot">{t('wallet.packetBrand')}</span>
    </div>
  );
}

function TransferCardView({ card, isSelf }: { card: TransferCard; isSelf: boolean }) {
  const amount = (card.amountCents > 0 && formatMoney(card.amountCents)) || '—';
  const remark = card.remark || t('wallet.transfer');
  const status = t(isSelf ? 'wallet.transferSent' : 'wallet.transferDeposited');
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      className="vq-money"
      data-kind="transfer"
      role="group"
      aria-label={tMobile('finance.transferA11y', { amount, remark, status })}
    >
      <span className="vq-money__body">
        <span className="vq-money__seal">
          <TransferIcon className="vq-icon" />
        </span>
        <span className="vq-money__main">
          <span className="vq-money__title vq-cut vq-num">{amount}</span>
          <span className="vq-money__sub vq-cut">{remark}</span>
        </span>
      </span>
      <span className="vq-money__foot">
        <span>{t('wallet.cardBrand')}</span>
        <span>{status}</span>
      </span>
    </div>
  );
}

/** Money among the messages, drawn with what the message says. */
export function FinanceCardBubble({ message, isSelf }: { message: ImMessage; isSelf: boolean }) {
  const card = parseFinanceCard(message);
  if (!card) return null;
  return card.kind === 'packet' ? <RedPacketCard card={card} /> : <TransferCardView card={card} isSelf={isSelf} />;
}
