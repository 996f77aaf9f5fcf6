import type { RefObject } from 'react';

export interface OverlayLayerOptions {
  open: boolean;
  /** back button and Escape */
  onDismiss: () => void;
  /** ":self", a selector inside the layer, or absent for the first control */
  autoFocus?: string;
  /** where focus returns to */
  opener?: Element | null;
}

/** Gives a modal layer its place in the stack: focus, Escape, back button, and everything else out of reach. */
export function useOverlayLayer(_layer: RefObject<HTMLElement | null>, _options: OverlayLayerOptions): void {}
