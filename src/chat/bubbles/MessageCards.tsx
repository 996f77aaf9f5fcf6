import {
  Bookmark,
  ChevronRight,
  MapPin,
  MessagesSquare,
  PhoneIncoming,
  PhoneMissed,
  PhoneOutgoing,
  UserPlus,
} from 'lucide-react';
import { PersonAvatar } from '@/components/PersonAvatar';
import { toSingleLine } from '@/format/text';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { collectedOriginalOf } from '@/messages/customPayload';
import { locationNameOf } from '@/messages/locationName';
import { senderDisplayName } from '@/messages/senderName';
import { renderMessageSummary, useSummaryContext } from '@/messages/summary';
import { useDisplayName, useKnowing } from '@/store/displayNames';
import { Avatar } from '@/ui/Avatar';
import { CardShell } from './CardShell';
import {
  callRecordOf,
  contactCardOf,
  type GroupInviteData,
  mergedAbstractOf,
  mergedCountOf,
  mergedMessagesOf,
  mergeTitleOf,
  sendersOf,
} from './cardData';
import './messageCards.css';

/** A quoted message, as replies carry it and the reply bar shows it. */
export function QuoteBlock({ sender, summary, onOpen }: { sender: string; summary: string; onOpen?: () => void }) {
  const content = (
    <>
      {sender && <span className="vq-quote__name vq-cut">{sender}</span>}
      <span className="vq-cut2">{summary}</span>
    </>
  );
  if (!onOpen) {
    return (
      <span className="vq-quote" data-vq-role="quote-block">
        {content}
      </span>
    );
  }
  return (
    <button
      type="button"
      className="vq-quote"
      data-vq-role="quote-block"
      onClick={(event) => {
        event.stopPropagation();
        onOpen();
      }}
    >
      {content}
    </button>
  );
}

/** Somebody's contact; friends go by the name that the reader gave them. */
export function ContactCard({ message, onOpen }: { message: ImMessage; onOpen?: (userID: string) => void }) {
  const { userID, nickname, faceURL } = contactCardOf(message);
  const name = useDisplayName(userID, { copy: nickname });
  return (
    <CardShell vqRole="card-contact" onOpen={userID && onOpen ? () => onOpen(userID) : undefined}>
      <span className="vq-ccard__top">
        <PersonAvatar id={userID} name={name} copy={faceURL} size="md" />
        <span className="vq-ccard__main">
          <span className="vq-ccard__title vq-cut">{name}</span>
          <span>{tMobile('toolboxCard')}</span>
        </span>
      </span>
    </CardShell>
  );
}

interface GroupInviteCardViewProps extends Omit<GroupInviteData, 'token'> {
  onOpen?: () => void;
}

export function GroupInviteCardView({ groupName, faceURL, onOpen }: GroupInviteCardViewProps) {
  const name = groupName || tMobile('uirUnnamedGroup');
  return (
    <CardShell vqRole="card-group-invite" onOpen={onOpen}>
      <span className="vq-ccard__top">
        <Avatar isGroup id={name} name={name} src={faceURL} size="md" />
        <span className="vq-ccard__main">
          <span className="vq-ccard__title vq-cut">{name}</span>
          <span>{tMobile('uirGroupInviteCardLine')}</span>
        </span>
      </span>
      <span className="vq-ccard__foot">
        {tMobile('uirGroupInviteCardFooter')}
        <UserPlus className="vq-icon vq-icon--sm" />
      </span>
    </CardShell>
  );
}

const MERGE_CARD_MAX_LINES = 4;

/** Messages that were forwarded together. */
export function MergeCard({ message, onOpen }: { message: ImMessage; onOpen?: (message: ImMessage) => void }) {
  const context = useSummaryContext();
  const messages = mergedMessagesOf(message);
  const count = mergedCountOf(message);
  const shown = messages.slice(0, MERGE_CARD_MAX_LINES);
  useKnowing(sendersOf(shown));
  const lines =
    messages.length > 0
      ? shown.map((item) => `${senderDisplayName(item)}: ${renderMessageSummary(item, context)}`)
      : mergedAbstractOf(message).slice(0, MERGE_CARD_MAX_LINES);
  const title = mergeTitleOf(message);
  return (
    <CardShell vqRole="card-merge" label={title} onOpen={onOpen && (() => onOpen(message))}>
      <span className="vq-ccard__top">
        <MessagesSquare className="vq-icon" />
        <span className="vq-ccard__title vq-cut">{title}</span>
      </span>
      <span className="vq-ccard__lines vq-cut">{lines.map(toSingleLine).join('\n')}</span>
      <span className="vq-ccard__foot">
        {tMobile('uirChatMergeForwardOpen', { v1: count, count })}
        <ChevronRight className="vq-icon vq-icon--sm" />
      </span>
    </CardShell>
  );
}

/** A saved message that cannot be drawn as itself. */
export function CollectedCard({ message }: { message: ImMessage }) {
  const context = useSummaryContext();
  const original = collectedOriginalOf(message);
  const preview = renderMessageSummary(original ?? message, context);
  return (
    <CardShell vqRole="card-collected">
      <span className="vq-ccard__top">
        <Bookmark className="vq-icon" />
        <span className="vq-ccard__title vq-cut">{tMobile('uirCollectedItem')}</span>
      </span>
      <span className="vq-ccard__lines">
        {original && senderDisplayName(original)}
        <span className="vq-ccard__preview">{preview}</span>
      </span>
    </CardShell>
  );
}

const CALL_ICONS = { outgoing: PhoneOutgoing, incoming: PhoneIncoming, missed: PhoneMissed };

export function CallRecordView({ message, isSelf }: { message: ImMessage; isSelf: boolean }) {
  const { isVideo, direction, outcome } = callRecordOf(message, isSelf);
  const Icon = CALL_ICONS[direction];
  return (
    <span className="vq-record" data-vq-role="call-record" data-kind={direction}>
      <Icon className="vq-icon" />
      <span className="vq-record__main">
        <span>{tMobile(isVideo ? 'uirChatVideoCall' : 'uirChatVoiceCall')}</span>
        <span className="vq-record__sub vq-num">{outcome}</span>
      </span>
    </span>
  );
}

export function LocationRecord({ message }: { message: ImMessage }) {
  return (
    <span className="vq-record" data-vq-role="location">
      <MapPin className="vq-icon" />
      <span className="vq-cut2">{locationNameOf(message) || tMobile('uirChatLocation')}</span>
    </span>
  );
}
