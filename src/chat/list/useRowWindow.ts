import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { readCssPx } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import type { ImConversation } from '@/im/types';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { createLateTaps, type RowAt } from './lateTaps';
import { shiftOfRows } from './steadyOrder';

/** rows that are drawn before and after those that can be seen */
const SPARE_ROWS = 6;

const ROW_BUTTON = '[data-testid="conversation-row"]';

interface RowRange {
  start: number;
  end: number;
}

/** The visible area, whose top lies `above` pixels below that of the list, and `top` below that of the window, once it is known. */
interface View {
  top: number;
  above: number;
  height: number;
}

const rowAtOf =
  (rows: readonly ImConversation[], { top, above }: View, rowHeight: number): RowAt =>
  (clientY) =>
    rows[Math.floor((clientY - top + above) / rowHeight)]?.conversationID;

function rangeOf({ above, height }: View, rowHeight: number, count: number): RowRange {
  const start = clamp(Math.floor(above / rowHeight) - SPARE_ROWS, 0, count);
  const end = Math.min(Math.ceil((above + height) / rowHeight) + SPARE_ROWS, count);
  return { start, end: Math.max(start, end) };
}

/** For a state: the same range again is no change. */
const unlessSame = (next: RowRange) => (current: RowRange) =>
  current.start === next.start && current.end === next.end ? current : next;

/** Which rows to draw. Away from the top the list scrolls along when rows come in above. */
export function useRowWindow(
  rows: ImConversation[],
  { list, scroller }: { list: RefObject<HTMLElement | null>; scroller: HTMLElement | null },
): RowRange & { rowHeight: number } {
  /** more in large type */
  const [rowHeight, setRowHeight] = useState(() => readCssPx('--vrel-size-list-row-conversation') ?? 72);
  /** Asked once: the answer lays out the whole page, the chat that is open over the list too. */
  const [screenHeight] = useState(() => window.innerHeight);
  const [range, setRange] = useState<RowRange>({ start: 0, end: Math.ceil(screenHeight / rowHeight) + 1 });
  const { active } = usePageContext();
  /** as last measured: measuring at every message would lay out the chat that is open over the list */
  const view = useRef<View>({ top: Number.NaN, above: 0, height: screenHeight });
  const drawn = useRef(rows);
  const [lateTaps] = useState(() => createLateTaps());

  useEffect(() => {
    if (!scroller) return;
    let frame = 0;
    const look = () => {
      frame = 0;
      if (!list.current || scroller.clientHeight === 0) return;
      const drawnHeight = list.current.firstElementChild?.getBoundingClientRect().height;
      if (drawnHeight) setRowHeight(drawnHeight);
      const { top } = scroller.getBoundingClientRect();
      if (top !== view.current.top) lateTaps.noteMove(rowAtOf(drawn.current, view.current, rowHeight));
      view.current = { top, above: top - list.current.getBoundingClientRect().top, height: scroller.clientHeight };
      setRange(unlessSame(rangeOf(view.current, rowHeight, drawn.current.length)));
    };
    const schedule = () => {
      frame ||= requestAnimationFrame(look);
    };
    let aimedAt: string | undefined;
    const onPress = ({ clientY, timeStamp }: PointerEvent) => {
      aimedAt = lateTaps.aimedAt(clientY, timeStamp);
    };
    const onClick = (event: MouseEvent) => {
      const tapped = event.target instanceof Element && event.target.closest(ROW_BUTTON);
      const aimed = aimedAt && scroller.querySelector(`[data-conversation-id="${CSS.escape(aimedAt)}"] ${ROW_BUTTON}`);
      // a key, like the click below, brings no place with it
      if (event.detail === 0 || !tapped || !(aimed instanceof HTMLElement) || tapped === aimed) return;
      event.stopPropagation();
      aimed.click();
    };
    const resizing = new ResizeObserver(schedule);
    resizing.observe(scroller);
    scroller.addEventListener('scroll', schedule, { passive: true });
    scroller.addEventListener('pointerdown', onPress, true);
    scroller.addEventListener('click', onClick, true);
    return () => {
      cancelAnimationFrame(frame);
      resizing.disconnect();
      scroller.removeEventListener('scroll', schedule);
      scroller.removeEventListener('pointerdown', onPress, true);
      scroller.removeEventListener('click', onClick, true);
    };
  }, [list, scroller, rowHeight, lateTaps]);

  useLayoutEffect(() => {
    const follow = () => {
      if (!scroller || drawn.current === rows) return;
      const { top, above, height } = view.current;
      lateTaps.noteMove(rowAtOf(drawn.current, view.current, rowHeight));
      const first = Math.floor(above / rowHeight);
      if (first > 0) {
        const inView = drawn.current.slice(first, first + Math.ceil(height / rowHeight));
        const shift = shiftOfRows(inView, first, rows) * rowHeight;
        // Setting it, even to what it is, would end a smooth scroll.
        if (shift !== 0) scroller.scrollTop += shift;
        view.current = { top, above: above + shift, height };
      }
      drawn.current = rows;
      setRange(unlessSame(rangeOf(view.current, rowHeight, rows.length)));
    };
    if (active) {
      follow();
      return;
    }
    const frame = requestAnimationFrame(follow);
    return () => cancelAnimationFrame(frame);
  }, [scroller, rowHeight, rows, active, lateTaps]);

  return { ...range, rowHeight };
}
