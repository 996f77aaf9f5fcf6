import { useRef } from 'react';
import type { ImConversation } from '@/im/types';
import { useScrollHost } from '@/ui/PullToRefresh';
import { ConversationRow } from './ConversationRow';
import './conversationList.css';
import { useSteadyOrder } from './steadyOrder';
import { useRowWindow } from './useRowWindow';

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
        <ConversationRow key={conversation.conversationID} conversation={conversation} />
      ))}
    </div>
  );
}
