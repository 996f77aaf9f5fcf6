import type { MouseEvent, TouchEvent } from 'react';

export interface LongPressHandlers {
  onTouchStart: (event: TouchEvent<HTMLElement>) => void;
  onTouchMove: (event: TouchEvent<HTMLElement>) => void;
  onTouchEnd: () => void;
  onTouchCancel: () => void;
  onMouseDown: (event: MouseEvent<HTMLElement>) => void;
  onContextMenu: (event: MouseEvent<HTMLElement>) => void;
}

export interface LongPressOptions {
  /** a right click with a mouse opens the same, as on rows */
  rightClick?: boolean;
}

/** Swallows the lift of the finger that pressed, and the click that follows it. */
export function raisePressShield(): void {}

/** Handlers to spread on an element; a finger or the main mouse button held still on it calls `onLongPress`. */
export function useLongPress(
  _onLongPress: ((element: HTMLElement) => void) | undefined,
  _options?: LongPressOptions,
): LongPressHandlers {
  const nothing = () => {};
  return {
    onTouchStart: nothing,
    onTouchMove: nothing,
    onTouchEnd: nothing,
    onTouchCancel: nothing,
    onMouseDown: nothing,
    onContextMenu: nothing,
  };
}
