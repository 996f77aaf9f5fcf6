/*
 * Draws a chat message that carries money as a card in the conversation. FinanceCardBubble parses
 * the message and picks the view by card kind: a red packet becomes a button that can be opened, a
 * transfer a plain labelled group. The parsed card mainly says which packet or transfer is meant;
 * the status, and for a transfer the amount and remark, come from the state hooks. Both views hand
 * their texts to CardBody for the common layout.
 */
import type { ReactNode } from 'react';
import { t, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { PacketIcon, TransferIcon } from '@/ui/Icons';
import './financeCardBubble.css';
import { type PacketCard, parseFinanceCard, type TransferCard } from './financeCard';
import { usePacketView } from './packetStates';
import { useTransferCardState } from './transferStates';
import { formatWalletCents, useWalletCurrencyCode } from './walletCurrency';

function CardBody({ icon, title, sub }: { icon: ReactNode; title: ReactNode; sub: string }) {
  return (
    <span className="vq-money__body">
      <span className="vq-money__seal">{icon}</span>
      <span className="vq-money__main">
        <span className="vq-money__title vq-cut">{title}</span>
        <span className="vq-money__sub vq-cut">{sub}</span>
      </span>
    </span>
  );
}

function RedPacketCard({ card, onOpen }: { card: PacketCard; onOpen?: () => void }) {
  const view = usePacketView(card);
  // An empty blessing falls back to the default text too, as || takes over for '' as well as for
  // undefined.
  const blessing = card.blessing || t('wallet.defaultBlessing');
  const status = t(view.labelKey);
  return (
    <button
      type="button"
      className="vq-money"
      data-kind="packet"
      data-status={view.status}
      data-state={view.status === 'open' ? undefined : 'muted'}
      aria-label={tMobile('finance.packetA11y', { blessing, status })}
      // the menu of the message takes its place
      onContextMenu={(event) => event.preventDefault()}
      onClick={onOpen}
    >
      <CardBody icon={<PacketIcon className="vq-icon" />} title={blessing} sub={status} />
      <span className="vq-money__foot">{t('wallet.packetBrand')}</span>
    </button>
  );
}

function TransferCardView({ card, isSender }: { card: TransferCard; isSender: boolean }) {
  // The hook is told which side is looking, so the state can differ for the sender and the
  // receiver of the same transfer.
  const state = useTransferCardState(card.transferID, isSender);
  // Only an unknown amount shows the dash. An amount of 0 is still formatted, because the test is
  // for undefined and not for any falsy value.
  const amount = state.amountCents === undefined ? '—' : formatWalletCents(state.amountCents);
  const remark = state.remark || t('wallet.transfer');
  const status = t(state.labelKey);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      className="vq-money"
      data-kind="transfer"
      data-phase={state.phase}
      role="group"
      aria-label={tMobile('finance.transferA11y', { amount, remark, status })}
    >
      <CardBody
        icon={<TransferIcon className="vq-icon" />}
        title={<span className="vq-num">{amount}</span>}
        sub={remark}
      />
      <span className="vq-money__foot">
        <span className="vq-cut2">{t('wallet.cardBrand')}</span>
        <span className="vq-cut2">{status}</span>
      </span>
    </div>
  );
}

interface FinanceCardBubbleProps {
  message: ImMessage;
  isSelf: boolean;
  onOpenPacket?: (message: ImMessage) => void;
}

/** Money among the messages: drawn with what the server knows, never with what the message says. */
export function FinanceCardBubble({ message, isSelf, onOpenPacket }: FinanceCardBubbleProps) {
  // The returned code is not used here. The call has to stay above the early return, since React
  // needs the same hooks in the same order on each render.
  useWalletCurrencyCode();
  const card = parseFinanceCard(message);
  // A message that holds no finance card draws nothing. Further down, a missing onOpenPacket
  // leaves onClick undefined, so the packet then does nothing on a tap.
  if (!card) return null;
  return card.kind === 'packet' ? (
    <RedPacketCard card={card} onOpen={onOpenPacket && (() => onOpenPacket(message))} />
  ) : (
    <TransferCardView card={card} isSender={isSelf} />
  );
}
