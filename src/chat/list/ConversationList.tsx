import { useLayoutEffect, useRef, useState } from 'react';
import { readCssPx } from '@/base/cssValues';
import type { ImConversation } from '@/im/types';
import { useScrollHost } from '@/ui/PullToRefresh';
import { ConversationRow } from './ConversationRow';
import './conversationList.css';
import { shiftOfRows, useSteadyOrder } from './steadyOrder';

/** rows that are drawn before and after those that can be seen */
const SPARE_ROWS = 6;

interface RowRange {
  start: number;
  end: number;
}

/** The rows to draw of a list whose top lies `above` pixels over the visible area. */
function visibleRows(above: number, visibleHeight: number, rowHeight: number, count: number): RowRange {
  const start = Math.min(Math.max(Math.floor(above / rowHeight) - SPARE_ROWS, 0), count);
  const end = Math.min(Math.ceil((above + visibleHeight) / rowHeight) + SPARE_ROWS, count);
  return { start, end: Math.max(start, end) };
}

/** All chats; only those near the visible area are in the document. */
export function ConversationList({ conversations }: { conversations: ImConversation[] }) {
  const scroller = useScrollHost();
  const list = useRef<HTMLDivElement>(null);
  /** more in large type */
  const [rowHeight, setRowHeight] = useState(() => readCssPx('--vrel-size-list-row-conversation') ?? 72);
  const [range, setRange] = useState<RowRange>(() => ({
    start: 0,
    end: Math.ceil(window.innerHeight / rowHeight) + 1,
  }));
  const rows = useSteadyOrder(conversations, scroller);
  const drawn = useRef(rows);

  useLayoutEffect(() => {
    if (!scroller) return;
    const aboveView = () =>
      scroller.getBoundingClientRect().top - (list.current?.getBoundingClientRect().top ?? Number.POSITIVE_INFINITY);
    const look = () => {
      if (!list.current || scroller.clientHeight === 0) return;
      const drawnHeight = list.current.firstElementChild?.getBoundingClientRect().height;
      if (drawnHeight) setRowHeight(drawnHeight);
      const next = visibleRows(aboveView(), scroller.clientHeight, rowHeight, rows.length);
      setRange((current) => (current.start === next.start && current.end === next.end ? current : next));
    };

    // At the top new messages push the others down; further below what is being read stays.
    const first = Math.floor(aboveView() / rowHeight);
    if (drawn.current !== rows && first > 0) {
      const inView = drawn.current.slice(first, first + Math.ceil(scroller.clientHeight / rowHeight));
      const shift = shiftOfRows(inView, first, rows);
      // Setting it, even to what it is, would end a smooth scroll.
      if (shift !== 0) scroller.scrollTop += shift * rowHeight;
    }
    drawn.current = rows;
    look();

    let frame = 0;
    const schedule = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        look();
      });
    };
    const resizing = new ResizeObserver(schedule);
    resizing.observe(scroller);
    scroller.addEventListener('scroll', schedule, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      resizing.disconnect();
      scroller.removeEventListener('scroll', schedule);
    };
  }, [scroller, rowHeight, rows]);

  return (
    <div
      ref={list}
      className="vq-clist"
      style={{ height: rows.length * rowHeight, paddingTop: Math.min(range.start, rows.length) * rowHeight }}
    >
      {rows.slice(range.start, range.end).map((conversation) => (
        <ConversationRow key={conversation.conversationID} conversation={conversation} />
      ))}
    </div>
  );
}
