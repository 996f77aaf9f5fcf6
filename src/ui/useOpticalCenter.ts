import { type RefObject, useLayoutEffect } from 'react';
import { clamp } from '@/base/numbers';
import { useKeyboardStore } from '@/mobile/shell/frame/keyboardStores';
import { measureInkBox } from './inkBox';

interface CenteredElements {
  scroller: RefObject<HTMLElement | null>;
  fill: RefObject<HTMLElement | null>;
  block: RefObject<HTMLElement | null>;
  footer: RefObject<HTMLElement | null>;
}

const shellOf = () => document.getElementById('vq-shell') ?? document.documentElement;

/** Puts what can be seen of the block in the middle of the screen, or of the space left under the bars. */
export function useOpticalCenter(
  { scroller, fill, block, footer }: CenteredElements,
  opticalBottomInset: number,
  centerIn: 'screen' | 'remaining',
) {
  useLayoutEffect(() => {
    const scrollerEl = scroller.current;
    const fillEl = fill.current;
    const blockEl = block.current;
    if (!scrollerEl || !fillEl || !blockEl) return;
    const shell = shellOf();
    let availableHeight = 0;
    let frame = 0;

    const center = () => {
      if (!useKeyboardStore.getState().open) {
        const fillTop = fillEl.getBoundingClientRect().top + scrollerEl.scrollTop;
        const fillOffset = fillTop - shell.getBoundingClientRect().top;
        const paddingBottom = Number.parseFloat(getComputedStyle(scrollerEl).paddingBottom) || 0;
        const blockHeight = blockEl.offsetHeight;
        const footerHeight = footer.current?.offsetHeight ?? 0;
        availableHeight = Math.max(
          0,
          scrollerEl.clientHeight - paddingBottom - (fillTop - scrollerEl.getBoundingClientRect().top),
        );
        const ink = measureInkBox(blockEl) ?? { top: 0, bottom: blockHeight };
        const middle = (ink.top + Math.max(ink.top, ink.bottom - opticalBottomInset)) / 2;
        const wanted =
          centerIn === 'remaining'
            ? (availableHeight - footerHeight) / 2 - middle
            : shell.clientHeight / 2 - middle - fillOffset;
        const most = Math.max(0, availableHeight - blockHeight - footerHeight);
        const margin = `${Math.round(clamp(wanted, 0, most) * 100) / 100}px`;
        if (blockEl.style.marginTop !== margin) blockEl.style.marginTop = margin;
      }
      fillEl.dataset.centered = 'true';
    };

    /** While the keyboard takes space, the page keeps the height it had. */
    const lock = (isOpen: boolean) => {
      if (isOpen && availableHeight > 0) {
        fillEl.style.setProperty('--vq-sc-lock', `${availableHeight}px`);
        fillEl.dataset.locked = 'true';
      } else {
        fillEl.style.removeProperty('--vq-sc-lock');
        delete fillEl.dataset.locked;
      }
    };

    center();
    lock(useKeyboardStore.getState().open);
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(center);
    });
    for (const element of [fillEl, blockEl, shell, footer.current]) if (element) observer.observe(element);
    const stopWatchingKeyboard = useKeyboardStore.subscribe(({ open }) => lock(open));
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
      stopWatchingKeyboard();
    };
  }, [scroller, fill, block, footer, opticalBottomInset, centerIn]);
}
