import { type MouseEvent, type TouchEvent, useEffect, useRef } from 'react';
import { readCssTime } from '@/base/cssValues';
import { useLatest } from '@/base/useLatest';
import './pressShield.css';

const LONG_PRESS_SLOP_PX = 10;
const SHIELD_CLASS = 'vq-press-shield';
/** how long after the lift a click still belongs to the press */
const SHIELD_CLICK_MS = 400;
const SHIELD_MAX_MS = 10_000;
/** browsers report a context menu and mouse events for a touch too, some time after it */
const TOUCH_ECHO_MS = 1000;

export const isPressShieldUp = () => document.documentElement.classList.contains(SHIELD_CLASS);

/** Swallows the lift of the finger (or the mouse button) that pressed, and the click that follows it. */
function raisePressShield(): void {
  const root = document.documentElement;
  const listening = new AbortController();
  const options = { capture: true, passive: false, signal: listening.signal };
  let clickTimer: ReturnType<typeof setTimeout> | undefined;
  let isLifted = false;
  const end = () => {
    root.classList.remove(SHIELD_CLASS);
    clearTimeout(clickTimer);
    clearTimeout(cap);
    listening.abort();
  };
  const cap = setTimeout(end, SHIELD_MAX_MS);
  const swallow = (event: Event) => {
    // no click follows a finger that has begun to scroll
    if (event.cancelable) event.preventDefault();
    event.stopPropagation();
  };
  const lift = (event: Event) => {
    if (isLifted) return;
    isLifted = true;
    swallow(event);
    root.classList.remove(SHIELD_CLASS);
    // whoever presses again means it, however soon
    document.addEventListener('touchstart', end, options);
    document.addEventListener('mousedown', end, options);
    document.addEventListener(
      'click',
      (click) => {
        swallow(click);
        end();
      },
      options,
    );
    clickTimer = setTimeout(end, SHIELD_CLICK_MS);
  };
  root.classList.add(SHIELD_CLASS);
  document.addEventListener('touchend', lift, options);
  document.addEventListener('mouseup', lift, options);
  document.addEventListener('touchcancel', end, options);
}

interface LongPressHandlers {
  onTouchStart: (event: TouchEvent<HTMLElement>) => void;
  onTouchMove: (event: TouchEvent<HTMLElement>) => void;
  onTouchEnd: () => void;
  onTouchCancel: () => void;
  onMouseDown: (event: MouseEvent<HTMLElement>) => void;
  onMouseMove: (event: MouseEvent<HTMLElement>) => void;
  onMouseUp: () => void;
  onMouseLeave: () => void;
  onContextMenu: (event: MouseEvent<HTMLElement>) => void;
}

interface LongPressOptions {
  /** a right click with a mouse opens the same, as on rows */
  rightClick?: boolean;
}

interface Press {
  x: number;
  y: number;
  timer: ReturnType<typeof setTimeout>;
}

/**
 * Handlers to spread on an element: a finger or the main mouse button held still on it calls `onLongPress`,
 * and so does the menu key of the keyboard.
 */
export function useLongPress(
  onLongPress: ((element: HTMLElement) => void) | undefined,
  { rightClick = false }: LongPressOptions = {},
): LongPressHandlers {
  const latest = useLatest(onLongPress);
  const press = useRef<Press | null>(null);
  const lastTouch = useRef(Number.NEGATIVE_INFINITY);

  const cancel = () => {
    clearTimeout(press.current?.timer);
    press.current = null;
  };
  useEffect(() => () => clearTimeout(press.current?.timer), []);

  const start = (element: HTMLElement, { clientX: x, clientY: y }: { clientX: number; clientY: number }) => {
    cancel();
    const timer = setTimeout(
      () => {
        press.current = null;
        document.getSelection()?.removeAllRanges();
        raisePressShield();
        latest.current?.(element);
      },
      readCssTime('--vrel-duration-long-press', 500),
    );
    press.current = { x, y, timer };
  };
  const move = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
    if (press.current && Math.hypot(clientX - press.current.x, clientY - press.current.y) > LONG_PRESS_SLOP_PX)
      cancel();
  };
  const isTouchEcho = (event: MouseEvent) => event.timeStamp - lastTouch.current < TOUCH_ECHO_MS;
  const endTouch = () => {
    lastTouch.current = performance.now();
    cancel();
  };

  return {
    onTouchStart: (event) => {
      lastTouch.current = event.timeStamp;
      const touch = event.touches[0];
      if (touch && event.touches.length === 1) start(event.currentTarget, touch);
    },
    onTouchMove: (event) => {
      if (event.touches[0]) move(event.touches[0]);
    },
    onTouchEnd: endTouch,
    onTouchCancel: endTouch,
    onMouseDown: (event) => {
      if (event.button === 0 && !event.ctrlKey && !isTouchEcho(event)) start(event.currentTarget, event);
    },
    onMouseMove: move,
    onMouseUp: cancel,
    onMouseLeave: cancel,
    onContextMenu: (event) => {
      event.preventDefault();
      const pointer = (event.nativeEvent as globalThis.MouseEvent & { pointerType?: string }).pointerType;
      if (pointer === 'touch' || isTouchEcho(event)) return;
      const isMenuKey = pointer !== 'mouse' && event.button === 0 && !event.ctrlKey;
      if (rightClick || isMenuKey) {
        cancel();
        latest.current?.(event.currentTarget);
      }
    },
  };
}
