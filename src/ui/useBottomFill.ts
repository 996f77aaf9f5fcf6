import { useEffect, useState } from 'react';
import { type BarColorSpec, useBarColors } from '@/mobile/shell/frame/barColors';

/** True while the content reaches the foot of the scroller. */
function useIsFilled(scroller: HTMLElement | null) {
  const [isFilled, setIsFilled] = useState(false);
  useEffect(() => {
    if (!scroller) return;
    const measure = () => setIsFilled(scroller.scrollHeight > scroller.clientHeight);
    const sizes = new ResizeObserver(measure);
    const observe = () => {
      sizes.disconnect();
      sizes.observe(scroller);
      for (const element of scroller.children) sizes.observe(element);
      measure();
    };
    const children = new MutationObserver(observe);
    children.observe(scroller, { childList: true });
    observe();
    return () => {
      sizes.disconnect();
      children.disconnect();
      setIsFilled(false);
    };
  }, [scroller]);
  return isFilled;
}

/**
 * Tells whether the content fills the scroller, and lets the colour below the page follow.
 * "rows": the page's ground and the lower system bar become that of the rows; "cards": a fade at the foot.
 */
export function useBottomFill(
  scroller: HTMLElement | null,
  mode: 'rows' | 'cards',
  bars: Partial<BarColorSpec> = {},
): boolean {
  const isFilled = useIsFilled(scroller);
  const areRowsFilled = isFilled && mode === 'rows';
  useBarColors(areRowsFilled ? { ...bars, bottom: '--vrel-bg-page' } : bars);
  useEffect(() => {
    if (!scroller || !isFilled) return;
    const marked = areRowsFilled ? scroller.closest<HTMLElement>('[data-vq-role="page"]') : scroller;
    const name = areRowsFilled ? 'bottomFilled' : 'bottomFade';
    if (!marked) return;
    marked.dataset[name] = areRowsFilled ? 'rows' : 'true';
    return () => {
      delete marked.dataset[name];
    };
  }, [scroller, isFilled, areRowsFilled]);
  return isFilled;
}
