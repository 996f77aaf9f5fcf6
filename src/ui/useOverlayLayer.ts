import { type RefObject, useLayoutEffect } from 'react';
import { useLatest } from '@/base/useLatest';
import { openLayer } from './layerStack';

interface OverlayLayerOptions {
  open: boolean;
  /** back button and Escape */
  onDismiss: () => void;
  /** ":self", a selector inside the layer, or absent for the first control */
  autoFocus?: string;
  /** where focus returns to */
  opener?: Element | null;
}

/** Gives a modal layer its place in the stack: focus, Escape, back button, and everything else out of reach. */
export function useOverlayLayer(layer: RefObject<HTMLElement | null>, options: OverlayLayerOptions): void {
  const latest = useLatest(options);
  useLayoutEffect(() => {
    const element = layer.current;
    if (!options.open || !element) return;
    const { autoFocus, opener } = latest.current;
    return openLayer({ element, autoFocus, opener, dismiss: () => latest.current.onDismiss() });
  }, [layer, options.open]);
}
