import { type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { readCssPx } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import { useLatest } from '@/base/useLatest';
import './swipeRow.css';
import { useClosingItem } from './motion';
import { isPressShieldUp } from './pressShield';
import {
  CLICK_SUPPRESSION_MS,
  closeOtherRows,
  forgetOpenRow,
  registerOpenRow,
  swallowClicksFor,
} from './swipeRegistry';

interface SwipeAction {
  key: string;
  label: string;
  icon: ReactNode;
  tone?: 'neutral' | 'brand' | 'danger';
  onPress: () => void;
}

interface SwipeRowProps {
  /** unique in the app, such as the conversation ID */
  rowKey: string;
  /** at most three */
  actions: SwipeAction[];
  disabled?: boolean;
  defaultOpen?: boolean;
  children: ReactNode;
}

const MAX_ACTIONS = 3;
/** left to the system's own swipe back */
const EDGE_ZONE_PX = 20;
const SLOP_PX = 10;
const FLING_PX_PER_S = 300;

interface Gesture {
  phase: 'pending' | 'drag' | 'ignored';
  pointerId: number;
  startX: number;
  startY: number;
  startOffset: number;
  lastX: number;
  lastTime: number;
  /** px/s, to the right */
  speed: number;
}

/** A fling decides by its direction, a slow drag by how far it got. */
const opensAfterDrag = (speed: number, offset: number, openWidth: number) =>
  speed < -FLING_PX_PER_S || (speed <= FLING_PX_PER_S && -offset > openWidth / 2);

/** A swipe to the left reveals the actions of the row. */
export function SwipeRow({ rowKey, actions, disabled = false, defaultOpen = false, children }: SwipeRowProps) {
  const shownActions = actions.slice(0, MAX_ACTIONS);
  const row = useRef<HTMLDivElement>(null);
  const gesture = useRef<Gesture | null>(null);
  const suppressClickUntil = useRef(0);
  const actionPress = useRef<{ x: number; y: number } | null>(null);
  /** 0 when closed, minus the width of the actions when open */
  const [offset, setOffset] = useState(0);
  const [isDragging, setIsDragging] = useState(false);
  const isOpen = offset < 0 && !isDragging;

  const openWidth = () => (readCssPx('--vrel-size-swipe-action') ?? 72) * shownActions.length;
  const close = () => {
    gesture.current = null;
    setIsDragging(false);
    setOffset(0);
    forgetOpenRow(rowKey);
  };
  const open = () => {
    if (!row.current || !shownActions.length) return;
    setOffset(-openWidth());
    registerOpenRow({ key: rowKey, element: row.current, close: () => latest.current.close() });
  };
  const latest = useLatest({ close, open });

  const opensAtMount = useRef(defaultOpen && !disabled);
  useEffect(() => {
    if (opensAtMount.current) latest.current.open();
  }, []);
  useEffect(() => {
    if (disabled) latest.current.close();
  }, [disabled]);
  useEffect(() => () => forgetOpenRow(rowKey), [rowKey]);

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (disabled || !shownActions.length || event.pointerType === 'mouse' || !event.isPrimary) return;
    const isAtEdge = event.clientX - event.currentTarget.getBoundingClientRect().left < EDGE_ZONE_PX;
    if (offset === 0 && isAtEdge) return;
    gesture.current = {
      phase: 'pending',
      pointerId: event.pointerId,
      startX: event.clientX,
      startY: event.clientY,
      startOffset: offset,
      lastX: event.clientX,
      lastTime: event.timeStamp,
      speed: 0,
    };
  };

  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    const current = gesture.current;
    if (current?.pointerId !== event.pointerId) return;
    const dx = event.clientX - current.startX;
    const dy = event.clientY - current.startY;
    if (current.phase === 'pending') {
      if (Math.abs(dx) <= SLOP_PX && Math.abs(dy) <= SLOP_PX) return;
      const isSwipe = !isPressShieldUp() && Math.abs(dx) > Math.abs(dy);
      current.phase = isSwipe ? 'drag' : 'ignored';
      if (isSwipe) {
        closeOtherRows(rowKey);
        setIsDragging(true);
      }
    }
    if (current.phase !== 'drag') return;
    const elapsed = event.timeStamp - current.lastTime;
    if (elapsed > 0) current.speed = ((event.clientX - current.lastX) / elapsed) * 1000;
    current.lastX = event.clientX;
    current.lastTime = event.timeStamp;
    setOffset(clamp(current.startOffset + dx, -openWidth(), 0));
  };

  const endGesture = (event: PointerEvent<HTMLElement>) => {
    const current = gesture.current;
    if (current?.pointerId !== event.pointerId) return;
    gesture.current = null;
    if (current.phase === 'drag') {
      suppressClickUntil.current = performance.now() + CLICK_SUPPRESSION_MS;
      setIsDragging(false);
      if (opensAfterDrag(current.speed, offset, openWidth())) open();
      else close();
    } else if (current.phase === 'pending' && current.startOffset < 0 && event.type === 'pointerup') {
      const isOnContent = event.target instanceof Element && event.target.closest('.vq-swipe__content');
      if (!isOnContent) return;
      suppressClickUntil.current = performance.now() + CLICK_SUPPRESSION_MS;
      close();
    }
  };

  const pressAction = (action: SwipeAction) => {
    close();
    action.onPress();
  };

  const isActive = offset < 0 || isDragging;
  const { item: drawnActions } = useClosingItem(isActive ? shownActions : null, '--vrel-duration-max');
  return (
    <div
      ref={row}
      className="vq-swipe"
      data-vq-role="swipe"
      data-open={isOpen ? 'true' : undefined}
      data-dragging={isDragging ? 'true' : undefined}
      data-disabled={disabled ? 'true' : undefined}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={endGesture}
      onPointerCancel={endGesture}
    >
      {drawnActions && (
        <div className="vq-swipe__actions" aria-hidden={!isOpen}>
          {drawnActions.map((action) => (
            <button
              key={action.key}
              type="button"
              className="vq-swipe__action"
              data-tone={action.tone ?? 'neutral'}
              tabIndex={isOpen ? 0 : -1}
              onPointerDown={(event) => {
                actionPress.current = event.pointerType === 'mouse' ? null : { x: event.clientX, y: event.clientY };
              }}
              onPointerUp={(event) => {
                const press = actionPress.current;
                if (!press) return;
                swallowClicksFor(CLICK_SUPPRESSION_MS);
                // a swipe that began on an action ends as one on the row
                if (gesture.current?.phase === 'drag') return;
                event.stopPropagation();
                gesture.current = null;
                const isStill =
                  Math.abs(event.clientX - press.x) <= SLOP_PX && Math.abs(event.clientY - press.y) <= SLOP_PX;
                if (isStill) pressAction(action);
              }}
              onClick={() => pressAction(action)}
            >
              {action.icon}
              <span className="vq-cut2">{action.label}</span>
            </button>
          ))}
        </div>
      )}
      <div
        className="vq-swipe__content"
        style={offset ? { transform: `translateX(${offset}px)` } : undefined}
        onTouchStartCapture={(event) => {
          if (isOpen) event.stopPropagation();
        }}
        onClickCapture={(event) => {
          if (!isOpen && performance.now() >= suppressClickUntil.current) return;
          event.preventDefault();
          event.stopPropagation();
          if (isOpen && performance.now() >= suppressClickUntil.current) close();
        }}
      >
        {children}
      </div>
    </div>
  );
}
