import { useRef } from 'react';
import type { ImConversation } from '@/im/types';
import { ErrorBoundary } from '@/ui/ErrorBoundary';
import { useScrollHost } from '@/ui/PullToRefresh';
import { ConversationRow } from './ConversationRow';
import './conversationList.css';
import { useSteadyOrder } from './steadyOrder';
import { useRowWindow } from './useRowWindow';

/** No message is this text: the row says that its newest one cannot be read. */
const UNREADABLE = '?';

/** A row whose newest message cannot be drawn still leads to its chat. */
const SafeRow = ({ conversation }: { conversation: ImConversation }) => (
  <ErrorBoundary
    of={conversation}
    fallback={<ConversationRow conversation={{ ...conversation, latestMsg: UNREADABLE }} />}
  >
    <ConversationRow conversation={conversation} />
  </ErrorBoundary>
);

/** All chats; only those near the visible area are in the document. */
export function ConversationList({ conversations }: { conversations: ImConversation[] }) {
  const scroller = useScrollHost();
  const list = useRef<HTMLDivElement>(null);
  const rows = useSteadyOrder(conversations, scroller);
  const { start, end, rowHeight } = useRowWindow(rows, { list, scroller });
  return (
    <div
      ref={list}
      className="vq-clist"
      style={{ height: rows.length * rowHeight, paddingTop: Math.min(start, rows.length) * rowHeight }}
    >
      {rows.slice(start, end).map((conversation) => (
        <SafeRow key={conversation.conversationID} conversation={conversation} />
      ))}
    </div>
  );
}
