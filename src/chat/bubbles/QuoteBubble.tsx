import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { isDeletedMessage } from '@/messages/messageOrder';
import { renderMessageSummary, useSummaryContext } from '@/messages/summary';
import { useMessageStore } from '@/messages/useMessageStore';
import { useDisplayName } from '@/store/displayNames';
import { QuoteBlock } from './MessageCards';
import { useQuotedNow } from './useQuotedNow';

interface QuoteBubbleProps {
  /** the reply */
  message: ImMessage;
  groupID?: string;
  onOpen?: (quoted: ImMessage, reply: ImMessage) => void;
}

/** What a reply answers, above its own text. */
export function QuoteBubble({ message, groupID, onOpen }: QuoteBubbleProps) {
  const quoted = useQuotedNow(message);
  const context = useSummaryContext();
  const name = useDisplayName(quoted?.sendID, { groupID, copy: quoted?.senderNickname });
  const isDeleted = useMessageStore(() => isDeletedMessage(quoted?.clientMsgID ?? ''));
  if (isDeleted) return <QuoteBlock sender="" summary={tMobile('uirChatQuoteMsgDeleted')} />;
  const summary = quoted ? renderMessageSummary(quoted, context) : tMobile('quoteMsgNotInHistory');
  return (
    <QuoteBlock
      sender={quoted?.sendID ? name : ''}
      summary={summary}
      onOpen={quoted && onOpen && (() => onOpen(quoted, message))}
    />
  );
}
