import { startTransition, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isIos } from '@/base/runtime';
import { useConnectionStore } from '@/store/useConnectionStore';
import {
  countRowsBefore,
  growthBelow,
  type HeldRow,
  heldRowsOf,
  isAbove,
  lastRowOf,
  lowestRowOf,
  measureAgain,
  rowBefore,
} from './heldRows';
import {
  growNewer,
  growOlder,
  indexOfMessage,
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
  STEP,
  showAround,
} from './listState';
import { watchUserScroll } from './userScroll';

const NEAR_BOTTOM_PX = 48;
/** The list grows while one of its ends is nearer than this. */
const EDGE_PX = 800;
const REST_AFTER_MS = 140;
/** The unread divider comes to stand this far down the visible area. */
const UNREAD_PLACE = 0.1;

/** `count` tells one search from the next. */
export interface SoughtMessage {
  id: string;
  count: number;
}

export interface ListScrollOptions extends ListFacts {
  conversationID: string;
  /** a message that has to come into the middle, by its row */
  sought?: SoughtMessage;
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
  /** the search whose message rests in the middle, or was left by the reader */
  soughtCount: number;
}

/** Asks for one page at a time; after one that brought nothing, only when there is a new reason to. */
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
 *
 * New rows get their height in an animation frame only. While a finger moves the list, the browser tells its offset at
 * the beginning of a frame, counted from the oldest row as it was laid out last: had anything been measured between
 * the frames, the list would leap by the height of what was added.
 */
export function useListScroll(options: ListScrollOptions) {
  const { conversationID, messages, hasMoreNew, unreadID, sought } = options;
  const [stored, setState] = useState(() =>
    openList(options, { height: window.innerHeight, rowHeight: knownRowHeight(conversationID), unreadID }),
  );
  /** a finger lies on the list, or it moves */
  const isHeld = useRef(false);
  /** on its way to the newest message: what arrives meanwhile belongs to it */
  const isReturning = useRef(false);
  let state = stored;
  if (messages !== stored.messages || (stored.isWindow && !hasMoreNew)) {
    state = receiveMessages(stored, options, isHeld.current);
    setState(state);
  }
  const [soughtCount, setSoughtCount] = useState(0);
  const soughtIndex = sought && sought.count !== soughtCount ? indexOfMessage(messages, sought.id) : -1;
  if (sought && soughtIndex >= 0) {
    state = showAround(state, soughtIndex);
    setState(state);
    setSoughtCount(sought.count);
  }

  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const unreadDivider = useRef<HTMLDivElement>(null);
  /** what is in the document but not shown yet */
  const unshown = useRef(new Set<Element>());
  const added = useCallback((element: Element | null) => {
    if (!element) return;
    unshown.current.add(element);
    return () => void unshown.current.delete(element);
  }, []);
  const latest = useRef({ state, options });
  const placed = useRef<Placed>({ bottomCalls: 0, unreadID: '', soughtCount: 0 });
  const scheduleLook = useRef(() => {});

  useLayoutEffect(() => {
    latest.current = { state, options };
    scheduleLook.current();
  });

  useLayoutEffect(() => {
    const [view, rows] = [scroller.current, content.current];
    if (!view || !rows) return;
    const older = createPageRequest(() => latest.current.options.onLoadOld());
    const newer = createPageRequest(() => latest.current.options.onLoadNewer());
    let held: HeldRow[] = [];
    /** the same after a turn of the phone and back */
    let lowest: HeldRow[] = [];
    /** as the last frame left them */
    let [offset, width] = [0, 0];
    let isTouched = false;
    let frame = 0;
    let restTimer: ReturnType<typeof setTimeout> | undefined;

    /** Applies a change at once: what is decided next must know of it. */
    const change = (next: (state: ListState) => ListState) => {
      if (next(latest.current.state) !== latest.current.state) flushSync(() => setState(next));
    };
    const judge = () => {
      const isNear = isReturning.current || isNearBottom(view.scrollTop);
      change((state) => moveTo(state, isNear));
    };
    let grown: unknown;
    /** One step at a time, and never in the way of a frame. */
    const growLater = (next: (state: ListState) => ListState) => {
      const { state } = latest.current;
      if (grown === state.range || next(state) === state) return;
      grown = state.range;
      startTransition(() => setState(next));
    };

    const isSeeking = () => (latest.current.options.sought?.count ?? 0) !== placed.current.soughtCount;
    const endSeeking = () => {
      placed.current.soughtCount = latest.current.options.sought?.count ?? 0;
    };

    /**
     * Shows the rows that were added. Those above the others come one block a frame, the nearest first: to lay out all
     * of them at once would hold up a flick. Tells whether there were any.
     */
    const showRows = () => {
      const { unreadID } = placed.current;
      const isSought = isSeeking() || (unreadDivider.current && latest.current.options.unreadID !== unreadID);
      const first = isSought ? undefined : rows.querySelector('.vq-mlist__item[data-shown]');
      const next = first && rowBefore(first)?.parentElement;
      const count = unshown.current.size;
      for (const row of unshown.current) {
        if (first && row.parentElement !== next && isAbove(row, first)) continue;
        row.setAttribute('data-shown', '');
        unshown.current.delete(row);
      }
      if (unshown.current.size > 0) schedule();
      return count > 0;
    };

    /** Brings the list to where it belongs before the rows are seen. */
    const place = () => {
      if (!isShown(view)) return;
      const done = placed.current;
      const { bottomCalls } = latest.current.state;
      const { unreadID, sought } = latest.current.options;
      const isTurned = view.clientWidth !== width;
      const isScrolled = !isTurned && view.scrollTop !== offset;
      if (bottomCalls !== done.bottomCalls) {
        done.bottomCalls = bottomCalls;
        view.scrollTop = 0;
      } else if (!isFollowing(latest.current.state))
        keepPlace(view, rows, isTurned && lowest.length > 0 ? lowest : held, offset);

      if (sought && isSeeking()) {
        // Whoever looks for a message is not led on to the first unread one.
        done.unreadID = unreadID;
        const row = rows.querySelector(`[data-msg-id="${CSS.escape(sought.id)}"]`);
        if (row && isShown(row)) {
          centre(view, row);
          judge();
        }
      }
      if (!unreadID) done.unreadID = '';
      else if (unreadID !== done.unreadID && unreadDivider.current) {
        done.unreadID = unreadID;
        placeDivider(view, unreadDivider.current);
        judge();
      }
      [offset, width] = [view.scrollTop, view.clientWidth];
      // While the list moves the row in the middle has to do, should the phone be turned just then.
      if (isHeld.current) lowest = [];
      else lowest = isScrolled || lowest.length === 0 ? lowestRowOf(view, rows) : measureAgain(lowest, rows);
      // Rows that are added while the list follows lie below the last one, should the reader have left by then.
      held = isFollowing(latest.current.state) ? lastRowOf(rows) : heldRowsOf(view, rows, isHeld.current);
    };

    /** Rows show before the list is put in its place, and before anybody asks where in it the reader is. */
    const showAndPlace = () => {
      const isAdded = showRows();
      place();
      return isAdded;
    };

    /** Whoever comes back to the newest end may have missed more than is drawn there. */
    const showFirstUnread = () => {
      const { state, options } = latest.current;
      if (!options.unreadID || options.unreadID === placed.current.unreadID || !isFollowing(state)) return;
      const index = state.messages.findIndex(({ clientMsgID }) => clientMsgID === options.unreadID);
      if (index >= 0 && index < state.range.start) change((current) => showAround(current, index));
    };

    const look = () => {
      frame = 0;
      showFirstUnread();
      const isAdded = showAndPlace();
      if (!isShown(view)) return;
      const { state, options } = latest.current;
      const [visible, loaded] = [view.getBoundingClientRect(), rows.getBoundingClientRect()];
      if (unshown.current.size === 0) rememberRowHeight(options.conversationID, loaded.height, state.range);
      if (loaded.top > visible.top - EDGE_PX) {
        if (state.range.start > 0 && unshown.current.size === 0) growLater(growOlder);
        // The next page is there when the rows of this one have been drawn.
        if (options.hasMoreOld && state.range.start <= (isHeld.current ? STEP : 0)) older.ask();
      }
      // iOS ends a flick when the offset is corrected, as rows that are added below demand.
      if (loaded.bottom < visible.bottom + EDGE_PX && !(isHeld.current && isIos)) {
        if (!isAtTail(state)) growLater(growNewer);
        else if (state.isWindow) newer.ask();
      }
      if (!isHeld.current) {
        isReturning.current = false;
        judge();
        // Between two frames, when rows that are on their way come, none may go.
        if (grown === state.range) return;
        // A frame that has new rows to lay out has enough to do.
        if (isAdded) return schedule();
        endSeeking();
        const row = held[0]?.element;
        const readIndex = row ? state.range.start + countRowsBefore(row) : 0;
        change((current) => rest(current, readIndex));
        // Rows that went below may be just as high as those that came above: nobody would tell of a new size.
        if (latest.current.state.range !== state.range) showAndPlace();
      }
    };
    const schedule = () => {
      frame ||= requestAnimationFrame(look);
    };
    const stop = () => {
      clearTimeout(restTimer);
      if (isTouched) return;
      isHeld.current = false;
      schedule();
    };
    const hold = () => {
      isHeld.current = true;
      clearTimeout(restTimer);
      restTimer = setTimeout(stop, REST_AFTER_MS);
    };
    const askAgain = () => {
      older.allow();
      newer.allow();
      schedule();
    };
    const onScroll = () => {
      askAgain();
      // Whoever leaves the newest end is not called back by what arrived there just now.
      if (isNearBottom(offset) && !isNearBottom(view.scrollTop)) {
        placed.current.bottomCalls = latest.current.state.bottomCalls;
      } else if (isNearBottom(view.scrollTop)) showAndPlace();
      judge();
      hold();
    };
    const onTouch = ({ touches }: TouchEvent) => {
      isTouched = touches.length > 0;
      hold();
    };
    const onTouchStart = (event: TouchEvent) => {
      onTouch(event);
      // At its end the list does not scroll, however hard it is pulled.
      askAgain();
      // The row under the finger hears of its end also when it has been deleted by then, the window also when a menu
      // that the press has opened keeps it from everybody else.
      for (const type of ['touchend', 'touchcancel']) {
        for (const hearer of [event.target, window]) {
          hearer?.addEventListener(type, onTouch as EventListener, { capture: true, passive: true, once: true });
        }
      }
    };
    const stopWatchingReader = watchUserScroll(view, endSeeking);
    const stopWatchingNetwork = useConnectionStore.subscribe(({ state }, before) => {
      if (state === 'connected' && before.state !== 'connected') askAgain();
    });
    const resizing = new ResizeObserver(place);

    scheduleLook.current = schedule;
    schedule();
    resizing.observe(rows);
    view.addEventListener('touchstart', onTouchStart, { passive: true });
    view.addEventListener('scroll', onScroll, { passive: true });
    view.addEventListener('scrollend', stop, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(restTimer);
      stopWatchingReader();
      stopWatchingNetwork();
      resizing.disconnect();
      view.removeEventListener('touchstart', onTouchStart);
      view.removeEventListener('scroll', onScroll);
      view.removeEventListener('scrollend', stop);
    };
  }, []);

  return {
    state,
    refs: { scroller, content, added, unreadDivider },
    scrollToBottom(): void {
      placed.current.soughtCount = sought?.count ?? 0;
      if (!isAtTail(latest.current.state)) setState(returnToBottom);
      else if (scroller.current?.scrollTop) {
        isReturning.current = true;
        scroller.current.scrollTo({ top: 0, behavior: 'smooth' });
      }
    },
  };
}

/** Another page may lie over the chat. */
const isShown = (view: Element) => view.getBoundingClientRect().height > 0;

const isNearBottom = (offset: number) => offset >= -NEAR_BOTTOM_PX;

/** Makes up for what has changed below the row that is read. A list that became shorter may have moved by itself. */
function keepPlace(view: HTMLElement, rows: HTMLElement, held: readonly HeldRow[], offset: number): void {
  const growth = growthBelow(held, rows);
  if (Math.abs(growth) < 0.5) return;
  view.scrollTop = (growth < 0 ? Math.min(view.scrollTop, offset) : view.scrollTop) - growth;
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
