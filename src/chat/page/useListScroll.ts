import { startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isIos } from '@/base/runtime';
import { growthBelow, type HeldRow, heldRowsOf } from './heldRows';
import {
  growNewer,
  growOlder,
  isAtTail,
  isFollowing,
  knownRowHeight,
  type ListFacts,
  type ListState,
  moveTo,
  openList,
  receiveMessages,
  rememberRowHeight,
  rest,
  returnToBottom,
  showAround,
} from './listState';

const NEAR_BOTTOM_PX = 48;
/** The list grows while one of its ends is nearer than this. */
const EDGE_PX = 800;
const REST_AFTER_MS = 140;
/** The unread divider comes to stand this far down the visible area. */
const UNREAD_PLACE = 0.1;

export interface ListScrollOptions extends ListFacts {
  conversationID: string;
  /** the first unread message; '' = none */
  unreadID: string;
  hasMoreOld: boolean;
  /** These two tell whether a page was added. */
  onLoadOld: () => Promise<boolean>;
  onLoadNewer: () => Promise<boolean>;
}

/** What has been done for the list as it was drawn last. */
interface Placed {
  bottomCalls: number;
  unreadID: string;
  /** a message that has to come into the middle */
  target: string;
  /** where the list stood before rows were taken away */
  offset?: number;
}

/** Asks for one page at a time; after one that brought nothing, only once the reader has moved on. */
function createPageRequest(load: () => Promise<boolean>) {
  let isOpen = true;
  return {
    ask(): void {
      if (!isOpen) return;
      isOpen = false;
      void load().then((isAdded) => {
        isOpen = isAdded;
      });
    },
    allow: () => {
      isOpen = true;
    },
  };
}

/**
 * Moves and fills the message list. It is scrolled from its newest end: offset 0 shows the newest message, and what
 * is added above moves nothing. Everything else that changes below the reader's row is made up for before it is seen.
 */
export function useListScroll(options: ListScrollOptions) {
  const { conversationID, messages, hasMoreNew, unreadID } = options;
  const [stored, setState] = useState(() =>
    openList(options, { height: window.innerHeight, rowHeight: knownRowHeight(conversationID), unreadID }),
  );
  let state = stored;
  if (messages !== stored.messages || hasMoreNew !== stored.hasMoreNew) {
    state = receiveMessages(stored, options);
    setState(state);
  }

  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const unreadDivider = useRef<HTMLDivElement>(null);
  const latest = useRef({ state, options });
  /** as the last scroll event found it */
  const offset = useRef(0);
  const held = useRef<HeldRow[]>([]);
  const placed = useRef<Placed>({ bottomCalls: 0, unreadID: '', target: '' });
  const scheduleLook = useRef(() => {});

  /** Before the new rows are seen. At the newest end nothing has to be measured: the list stays there by itself. */
  useLayoutEffect(() => {
    const [view, rows] = [scroller.current, content.current];
    const before = latest.current.state;
    latest.current = { state, options };
    const { target } = placed.current;
    if (!view || !rows || (state === before && unreadID === placed.current.unreadID && !target)) return;
    const isCalled = state.bottomCalls !== placed.current.bottomCalls;
    placed.current.bottomCalls = state.bottomCalls;
    if (isCalled && offset.current !== 0) view.scrollTop = 0;
    else if (!isCalled && !isFollowing(state)) keepPlace(view, rows, held.current, placed.current.offset);

    const row = target && rows.querySelector(`[data-msg-id="${CSS.escape(target)}"]`);
    if (row) {
      placed.current.target = '';
      centre(view, row);
    }
    if (!unreadID) placed.current.unreadID = '';
    else if (unreadID !== placed.current.unreadID && unreadDivider.current) {
      placed.current.unreadID = unreadID;
      placeDivider(view, unreadDivider.current);
      if (view.scrollTop < -NEAR_BOTTOM_PX) setState((current) => moveTo(current, false));
    }
    // What was held before the list followed is out of date once the reader moves up again.
    held.current = isFollowing(state) ? [] : heldRowsOf(view, rows);
    scheduleLook.current();
  });

  useEffect(() => {
    const [view, rows] = [scroller.current, content.current];
    if (!view || !rows) return;
    const older = createPageRequest(() => latest.current.options.onLoadOld());
    const newer = createPageRequest(() => latest.current.options.onLoadNewer());
    let isMoving = false;
    let frame = 0;
    let restTimer: ReturnType<typeof setTimeout> | undefined;

    /**
     * Applies a change at once: what is decided next must know of it. The offset is read before, as the browser
     * itself moves a list that has become shorter.
     */
    const change = (next: (state: ListState) => ListState) => {
      if (next(latest.current.state) === latest.current.state) return;
      placed.current.offset = view.scrollTop;
      flushSync(() => setState(next));
      placed.current.offset = undefined;
    };
    let grown: unknown;
    /** One step at a time, and never in the way of a frame. */
    const growLater = (next: (state: ListState) => ListState) => {
      if (grown === latest.current.state.range) return;
      grown = latest.current.state.range;
      startTransition(() => setState(next));
    };

    const look = () => {
      frame = 0;
      const current = latest.current;
      const visible = view.getBoundingClientRect();
      const loaded = rows.getBoundingClientRect();
      if (visible.height === 0) return;
      rememberRowHeight(current.options.conversationID, loaded.height, current.state.range);
      if (!isFollowing(current.state)) held.current = heldRowsOf(view, rows);
      if (loaded.top > visible.top - EDGE_PX) {
        if (current.state.range.start > 0) growLater(growOlder);
        else if (current.options.hasMoreOld) older.ask();
      }
      // iOS ends a flick when the offset is corrected, as rows that are added below demand.
      if (loaded.bottom < visible.bottom + EDGE_PX && !(isMoving && isIos)) {
        if (!isAtTail(current.state)) growLater(growNewer);
        else if (current.options.hasMoreNew) newer.ask();
      }
      if (!isMoving) {
        const row = held.current[0]?.element;
        const readIndex = row ? current.state.range.start + [...rows.children].indexOf(row) : 0;
        change((state) => rest(state, readIndex));
      }
    };
    const schedule = () => {
      frame ||= requestAnimationFrame(look);
    };
    const stop = () => {
      clearTimeout(restTimer);
      isMoving = false;
      schedule();
    };
    const onScroll = () => {
      isMoving = true;
      offset.current = view.scrollTop;
      older.allow();
      newer.allow();
      change((state) => moveTo(state, offset.current >= -NEAR_BOTTOM_PX));
      schedule();
      clearTimeout(restTimer);
      restTimer = setTimeout(stop, REST_AFTER_MS);
    };
    const resizing = new ResizeObserver(() => {
      if (isFollowing(latest.current.state)) return;
      keepPlace(view, rows, held.current);
      held.current = heldRowsOf(view, rows);
    });

    scheduleLook.current = schedule;
    schedule();
    resizing.observe(rows);
    view.addEventListener('scroll', onScroll, { passive: true });
    view.addEventListener('scrollend', stop, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(restTimer);
      resizing.disconnect();
      view.removeEventListener('scroll', onScroll);
      view.removeEventListener('scrollend', stop);
    };
  }, []);

  return {
    state,
    refs: { scroller, content, unreadDivider },
    scrollToBottom(isSmooth = true): void {
      if (isAtTail(latest.current.state))
        scroller.current?.scrollTo({ top: 0, behavior: isSmooth ? 'smooth' : 'auto' });
      else setState(returnToBottom);
    },
    /** Brings a message into the middle; false when it is not among the loaded ones. */
    scrollToMessage(clientMsgID: string): boolean {
      const index = latest.current.state.messages.findIndex((message) => message.clientMsgID === clientMsgID);
      if (index < 0) return false;
      placed.current.target = clientMsgID;
      setState((current) => {
        const { start, end } = current.range;
        return index >= start && index < end ? { ...current } : showAround(current, index);
      });
      return true;
    },
  };
}

/** Makes up for what has changed below the row that is read. */
function keepPlace(view: HTMLElement, rows: HTMLElement, held: readonly HeldRow[], from?: number): void {
  const growth = growthBelow(held, rows);
  if (Math.abs(growth) >= 0.5) view.scrollTop = (from ?? view.scrollTop) - growth;
}

/** Scrolls so that the middle of a row stands in the middle of the visible area. */
function centre(view: HTMLElement, row: Element): void {
  const [visible, target] = [view.getBoundingClientRect(), row.getBoundingClientRect()];
  view.scrollTop += target.top + target.height / 2 - (visible.top + visible.height / 2);
}

function placeDivider(view: HTMLElement, divider: Element): void {
  const { top, height } = view.getBoundingClientRect();
  const shift = divider.getBoundingClientRect().top - (top + height * UNREAD_PLACE);
  if (Math.abs(shift) > 1) view.scrollTop += shift;
}
