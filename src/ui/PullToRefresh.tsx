/*
 * Turns a downward drag at the top of a scroll container into a refresh. The container element is
 * held in state, so that its arrival starts the effect in `usePull`, which attaches native touch
 * listeners and runs the gesture from armed to pulling to released. What it returns is merged with
 * the caller's own `refreshing` and with `demoPull` to give the phase drawn. Children can reach
 * the container through a context.
 */
import { ArrowDown } from 'lucide-react';
import { createContext, type ReactNode, type Ref, useCallback, useContext, useEffect, useRef, useState } from 'react';
import { readCssPx } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import { useLatest } from '@/base/useLatest';
import './pullToRefresh.css';
import { assignRef } from './assignRef';
import { isPressShieldUp } from './pressShield';
import { Spinner } from './Spinner';
import { useTexts } from './useTexts';

interface PullToRefreshProps {
  /** awaited while the spinner shows; reports its own failures */
  onRefresh: () => unknown;
  /** a refresh that the caller runs */
  refreshing?: boolean;
  disabled?: boolean;
  children: ReactNode;
  /** shows the pulling state at this offset */
  demoPull?: number;
  scrollerRef?: Ref<HTMLDivElement>;
  scrollerClassName?: string;
  scrollerRole?: string;
  /** accessible name of the scroll region */
  scrollerLabel?: string;
}

const ScrollHostContext = createContext<HTMLElement | null>(null);

/** The scroll container of the enclosing `PullToRefresh`, null outside one and before it exists. */
export const useScrollHost = () => useContext(ScrollHostContext);

/** the content follows the finger at half its speed */
const PULL_DAMPING = 0.5;
/**
 * Movement below this on both axes decides nothing yet, so a tap does not become a pull.
 */
const PULL_SLOP_PX = 4;
/**
 * The furthest offset, as a multiple of the threshold.
 */
const MAX_PULL = 1.5;

/**
 * Read from the style sheet at each use; 0 when the variable gives no value, and then no pull can
 * refresh.
 */
const pullThreshold = () => readCssPx('--vrel-space-xxxl') ?? 0;

interface Pull {
  phase: 'idle' | 'pulling' | 'refreshing';
  offset: number;
}

/** The gesture on the scroll container: gives the pull, and refreshes when it is let go far enough. */
function usePull(
  scroller: HTMLElement | null,
  props: Pick<PullToRefreshProps, 'onRefresh' | 'refreshing' | 'disabled'>,
) {
  const [pull, setPull] = useState<Pull>({ phase: 'idle', offset: 0 });
  // The listeners are attached once per container, so they read the props through this ref and not
  // from the render that attached them.
  const latest = useLatest(props);
  // A ref, because the touch handlers must see the change before any new render.
  const isRefreshing = useRef(false);

  useEffect(() => {
    if (!scroller) return;
    // Lives in the effect and not in state, as it changes with every touch and is not drawn;
    // 'armed' is a touch that began at the top and has no direction yet.
    let gesture: 'none' | 'armed' | 'pulling' = 'none';
    let start = { x: 0, y: 0 };
    let offset = 0;
    let threshold = 0;

    const refresh = async () => {
      isRefreshing.current = true;
      setPull({ phase: 'refreshing', offset: threshold });
      try {
        // The newest `onRefresh` is called in a microtask and awaited, so a throw and a rejection
        // both end in the catch, and the phase goes back to idle in either case.
        await Promise.resolve().then(() => latest.current.onRefresh());
      } catch {
        // the caller reports its own failures
      }
      isRefreshing.current = false;
      setPull({ phase: 'idle', offset: 0 });
    };
    const onStart = (event: TouchEvent) => {
      const [touch] = event.touches;
      gesture = 'none';
      if (!touch || event.touches.length > 1) return;
      // Asked only when a touch begins: a pull already under way is not stopped when one of these
      // changes.
      if (latest.current.disabled || latest.current.refreshing || isRefreshing.current) return;
      threshold = pullThreshold();
      offset = 0;
      start = { x: touch.clientX, y: touch.clientY };
      if (scroller.scrollTop <= 0) gesture = 'armed';
    };
    const onMove = (event: TouchEvent) => {
      const [touch] = event.touches;
      // a press that has opened a menu moves nothing any more
      if (!touch || gesture === 'none' || isPressShieldUp()) return;
      const dx = Math.abs(touch.clientX - start.x);
      const dy = touch.clientY - start.y;
      if (gesture === 'armed') {
        if (dx < PULL_SLOP_PX && Math.abs(dy) < PULL_SLOP_PX) return;
        // The direction is settled once per touch. Moving 3 px aside and 10 px down pulls; 10 px
        // aside and 3 px down gives 'none', and the rest of that touch is left to the browser.
        gesture = dy > dx && scroller.scrollTop <= 0 ? 'pulling' : 'none';
        if (gesture === 'none') return;
      }
      // Keeps the browser from scrolling while the content is being pulled.
      if (event.cancelable) event.preventDefault();
      // With a threshold of 64 px, a finger 128 px down gives an offset of 64, just enough to
      // refresh; from 192 px on it stays at 96. Moving above the start gives 0.
      offset = clamp(dy * PULL_DAMPING, 0, threshold * MAX_PULL);
      setPull({ phase: 'pulling', offset });
    };
    const onEnd = (event: TouchEvent) => {
      if (gesture !== 'pulling') return;
      gesture = 'none';
      // A cancelled touch never refreshes, however far it was pulled.
      if (event.type === 'touchend' && threshold > 0 && offset >= threshold) refresh();
      else setPull({ phase: 'idle', offset: 0 });
    };

    scroller.addEventListener('touchstart', onStart, { passive: true });
    // Must not be passive, or `preventDefault` in `onMove` would have no effect.
    scroller.addEventListener('touchmove', onMove, { passive: false });
    scroller.addEventListener('touchend', onEnd, { passive: true });
    scroller.addEventListener('touchcancel', onEnd, { passive: true });
    return () => {
      scroller.removeEventListener('touchstart', onStart);
      scroller.removeEventListener('touchmove', onMove);
      scroller.removeEventListener('touchend', onEnd);
      scroller.removeEventListener('touchcancel', onEnd);
    };
  }, [scroller]);
  return pull;
}

/** A scroll container that refreshes when it is pulled down at its top. */
export function PullToRefresh(props: PullToRefreshProps) {
  const { refreshing, children, demoPull, scrollerRef, scrollerClassName, scrollerLabel } = props;
  const t = useTexts();
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  // Kept stable, because React calls a ref function that is new on each render with null and then
  // with the element again.
  const takeScroller = useCallback(
    (element: HTMLDivElement | null) => {
      setScroller(element);
      assignRef(scrollerRef, element);
    },
    [scrollerRef],
  );
  const pull = usePull(scroller, props);

  // The caller's `refreshing` wins over `demoPull`, and both win over the gesture.
  const phase = refreshing ? 'refreshing' : demoPull !== undefined ? 'pulling' : pull.phase;
  const threshold = phase === 'idle' ? 0 : pullThreshold();
  // While refreshing, the content rests at the threshold, which leaves room for the spinner,
  // whoever started the refresh.
  const offset = phase === 'refreshing' ? threshold : (demoPull ?? pull.offset);
  const isReady = phase === 'pulling' && offset >= threshold;
  // No transform at all at offset 0, since even a zero translation makes the element a containing
  // block for fixed descendants.
  const moved = offset ? { transform: `translateY(${offset}px)` } : undefined;
  const announcement = {
    idle: '',
    pulling: t(isReady ? 'paged.releaseToRefresh' : 'paged.pullToRefresh'),
    refreshing: t('paged.refreshing'),
  }[phase];

  return (
    <div className="vq-ptr" data-phase={phase} data-ready={isReady ? 'true' : undefined} data-vq-ptr="root">
      <div className="vq-ptr__disc" style={moved} aria-hidden="true">
        {phase === 'refreshing' ? <Spinner size="sm" tone="brand" /> : <ArrowDown className="vq-icon" />}
      </div>
      <span className="vq-sr-only" role="status" aria-live="polite">
        {announcement}
      </span>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: the name comes with its role */}
      <div
        ref={takeScroller}
        className={`vq-scroll ${scrollerClassName ?? ''}`}
        data-vq-ptr="scroller"
        data-vq-role={props.scrollerRole ?? 'ptr-scroller'}
        role={scrollerLabel ? 'region' : undefined}
        aria-label={scrollerLabel}
      >
        <div className="vq-ptr__content" style={moved}>
          <ScrollHostContext value={scroller}>{children}</ScrollHostContext>
        </div>
      </div>
    </div>
  );
}
