import { senderNicknameOf } from '@/format/names';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { renderMessageSummary, useSummaryContext } from '@/messages/summary';
import { useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { QuoteBlock } from './MessageCards';

interface QuoteBubbleProps {
  /** the reply */
  message: ImMessage;
  groupID?: string;
  onOpen?: (quoted: ImMessage, reply: ImMessage) => void;
}

/** What a reply answers, above its own text. */
export function QuoteBubble({ message, groupID, onOpen }: QuoteBubbleProps) {
  const quoted = message.quoteElem?.quoteMessage;
  const context = useSummaryContext();
  const user = useUserView(quoted?.sendID);
  const displayName = useDisplayName(quoted?.sendID, { groupID });
  const sender = !quoted?.sendID ? '' : user ? displayName : senderNicknameOf(quoted);
  const summary = quoted ? renderMessageSummary(quoted, context) : tMobile('quoteMsgNotInHistory');
  return <QuoteBlock sender={sender} summary={summary} onOpen={quoted && onOpen && (() => onOpen(quoted, message))} />;
}
