import { type FocusEvent, useEffect, useRef } from 'react';
import { isReachedByKeyboard } from '@/mobile/shell/frame/keyboardStores';

/**
 * Focus goes with the pages, for those who use the keyboard or a screen reader: to a page that opens, and back to
 * the control that opened another one. A control that was tapped does not get it back, since it would show a ring.
 */
export function usePageFocus(isSettled: boolean) {
  const page = useRef<HTMLElement>(null);
  const lastControl = useRef<HTMLElement>(null);
  useEffect(() => {
    const { activeElement, body } = document;
    // It may still lie in the page below, which has just gone out of reach.
    const holder = activeElement?.closest('.vq-page');
    const isFree = !activeElement || activeElement === body || (holder && holder !== page.current);
    if (!isSettled || !isFree) return;
    const control = lastControl.current?.isConnected ? lastControl.current : null;
    (control ?? page.current)?.focus({ preventScroll: true });
  }, [isSettled]);
  return {
    ref: page,
    tabIndex: -1,
    onFocus: ({ target }: FocusEvent<HTMLElement>) => {
      lastControl.current = isReachedByKeyboard(target) ? target : null;
    },
  };
}
