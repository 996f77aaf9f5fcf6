import { startTransition, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isIos } from '@/base/runtime';
import { useLatest } from '@/base/useLatest';
import { createLaterRetry } from '@/store/laterRetry';
import { useConnectionStore } from '@/store/useConnectionStore';
import { countRowsBefore } from './heldRows';
import { isShown, ListPlacer } from './ListPlacer';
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
  type RowRange,
  rememberRowHeight,
  rest,
  STEP,
  showNewest,
  updateList,
} from './listState';
import { createNewRows } from './newRows';
import { watchHold, watchUserScroll } from './userScroll';

/** The list grows while one of its ends is nearer than this. */
const EDGE_PX = 800;
const RETRY_AFTER_MS = 10_000;

export interface ListScrollOptions extends ListFacts {
  conversationID: string;
  hasMoreOld: boolean;
  /** These two tell whether a page was added. */
  onLoadOld: () => Promise<boolean>;
  onLoadNewer: () => Promise<boolean>;
  /** While messages are chosen, what arrives moves none of them under the finger. */
  selection?: object;
}

/** Asks for one page at a time; after one that brought nothing, only when there is a new reason to, or later. */
function createPageRequest(load: () => Promise<boolean>, onNothing: () => void) {
  let isOpen = true;
  return {
    ask(): void {
      if (!isOpen) return;
      isOpen = false;
      void load().then((isAdded) => {
        isOpen = isAdded;
        if (!isAdded) onNothing();
      });
    },
    allow: () => {
      isOpen = true;
    },
  };
}

/**
 * Moves and fills the message list. `listState` decides which rows are in the document and where the list has to go,
 * `ListPlacer` brings it there; here is told when: once in each frame in which anything may have changed.
 */
export function useListScroll(options: ListScrollOptions) {
  const { conversationID } = options;
  const [stored, setState] = useState(() =>
    openList(options, { height: window.innerHeight, rowHeight: knownRowHeight(conversationID) }),
  );
  /** a finger lies on the list, or it moves */
  const isHeld = useRef(false);
  const state = updateList(stored, options, isHeld.current || options.selection !== undefined);
  if (state !== stored) setState(state);
  const latest = useLatest({ state, options });

  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [newRows] = useState(createNewRows);
  const shown = useRef<{ placer: ListPlacer; lookSoon: () => void }>(undefined);

  useLayoutEffect(() => {
    const [view, rows] = [scroller.current, content.current];
    if (!view || !rows) return;
    const placer = new ListPlacer(view, rows);
    const later = createLaterRetry(RETRY_AFTER_MS, () => askAgain());
    const older = createPageRequest(() => latest.current.options.onLoadOld(), later.plan);
    const newer = createPageRequest(() => latest.current.options.onLoadNewer(), later.plan);
    /** the rows to which others are on their way */
    let growing: RowRange | undefined;
    let frame = 0;
    const lookSoon = () => {
      frame ||= requestAnimationFrame(look);
    };

    /** Applies a change at once: what is decided next must know of it. */
    const change = (next: (state: ListState) => ListState) => {
      if (next(latest.current.state) !== latest.current.state) flushSync(() => setState(next));
    };
    /** One step at a time, and never in the way of a frame. */
    const growLater = (next: (state: ListState) => ListState) => {
      const { state } = latest.current;
      if (growing === state.range || next(state) === state) return;
      growing = state.range;
      startTransition(() => setState(next));
    };
    const noteWhereReaderIs = () => {
      const { isNearNewest } = placer;
      change((state) => moveTo(state, isNearNewest));
    };

    const place = () => {
      if (!isShown(view)) return;
      if (placer.place(isFollowing(latest.current.state))) noteWhereReaderIs();
      placer.hold({ isFollowing: isFollowing(latest.current.state), isMoving: isHeld.current });
    };
    /** Rows show before the list is put in its place, and before anybody asks where in it the reader is. */
    const showAndPlace = () => {
      const isAdded = newRows.show(rows, { isAllAtOnce: placer.isSeeking });
      place();
      return isAdded;
    };

    /** Near an end of the list more rows are drawn, and more messages asked for. */
    const fill = () => {
      const { state, options } = latest.current;
      const [visible, drawn] = [view.getBoundingClientRect(), rows.getBoundingClientRect()];
      if (newRows.isEmpty()) rememberRowHeight(options.conversationID, drawn.height, state.range);
      if (drawn.top > visible.top - EDGE_PX) {
        if (state.range.start > 0 && newRows.isEmpty()) growLater(growOlder);
        // The next page is there when the rows of this one have been drawn.
        if (options.hasMoreOld && state.range.start <= (isHeld.current ? STEP : 0)) older.ask();
      }
      // iOS ends a flick when the offset is corrected, as rows that are added below demand.
      if (drawn.bottom < visible.bottom + EDGE_PX && !(isHeld.current && isIos)) {
        if (!isAtTail(state)) growLater(growNewer);
        else if (state.isWindow) newer.ask();
      }
    };

    /** Nobody moves the list: what waited for that shows, and rows that are far away go. */
    const settle = () => {
      placer.endSeeking();
      noteWhereReaderIs();
      const { range } = latest.current.state;
      const readIndex = placer.readRow ? range.start + countRowsBefore(placer.readRow) : 0;
      const mustWait = latest.current.options.selection !== undefined;
      change((state) => (state.isWaiting && mustWait ? state : rest(state, readIndex)));
      // Rows that went below may be just as high as those that came above: nobody would tell of a new size.
      if (latest.current.state.range !== range) showAndPlace();
    };

    const look = () => {
      frame = 0;
      // A frame that has new rows to lay out has enough to do, and while others are on their way none may go.
      const isAdded = showAndPlace();
      if (isAdded) lookSoon();
      if (!isShown(view)) return;
      fill();
      if (!isAdded && !isHeld.current && growing !== latest.current.state.range) settle();
    };

    const askAgain = () => {
      older.allow();
      newer.allow();
      lookSoon();
    };
    const onScroll = () => {
      askAgain();
      placer.noteScroll();
      if (placer.isNearNewest) showAndPlace();
      noteWhereReaderIs();
    };
    const onClick = ({ target }: MouseEvent) => {
      const row = target instanceof Element && target.closest('[data-msg-id]');
      if (!row) return;
      placer.noteTap(row);
      lookSoon();
    };
    const resizing = new ResizeObserver(place);
    resizing.observe(rows);
    // At its end the list does not scroll, however hard it is pulled, and then nobody tells how a finger moves.
    view.addEventListener('touchstart', askAgain, { passive: true });
    view.addEventListener('click', onClick, true);
    view.addEventListener('scroll', onScroll, { passive: true });
    // After the listener above: it asks whether the list was held before.
    const stopWatchingHold = watchHold(view, (isHeldNow) => {
      isHeld.current = isHeldNow;
      if (!isHeldNow) lookSoon();
    });
    const stopWatchingReader = watchUserScroll(view, () => {
      placer.endSeeking();
      askAgain();
    });
    const stopWatchingNetwork = useConnectionStore.subscribe(({ state }, before) => {
      if (state === 'connected' && before.state !== 'connected') askAgain();
    });
    shown.current = { placer, lookSoon };
    return () => {
      cancelAnimationFrame(frame);
      later.stop();
      resizing.disconnect();
      view.removeEventListener('touchstart', askAgain);
      view.removeEventListener('click', onClick, true);
      view.removeEventListener('scroll', onScroll);
      stopWatchingHold();
      stopWatchingReader();
      stopWatchingNetwork();
    };
  }, [newRows]);

  const { goal } = state;
  useLayoutEffect(() => {
    if (goal) shown.current?.placer.goTo(goal);
  }, [goal]);
  useLayoutEffect(() => shown.current?.lookSoon());

  return {
    state,
    refs: { scroller, content, added: newRows.add },
    /** The message in the middle of what can be seen; '' at the newest end. */
    readID(): string {
      const row = latest.current.state.isAtBottom ? undefined : shown.current?.placer.readRow;
      return row?.querySelector<HTMLElement>('[data-msg-id]')?.dataset.msgId ?? '';
    },
    scrollToBottom(): void {
      shown.current?.placer.endSeeking();
      if (isAtTail(latest.current.state)) shown.current?.placer.glideToNewest();
      else setState(showNewest);
    },
  };
}
