import { type RefObject, useEffect, useState } from 'react';

const touches = (scroller: Element, bar: Element) =>
  Math.abs(scroller.getBoundingClientRect().top - bar.getBoundingClientRect().bottom) < 2;

/** Whether what scrolls right under a bar runs beneath it now. */
export function useContentBelow(bar: RefObject<HTMLElement | null>): boolean {
  const [isBelow, setIsBelow] = useState(false);
  useEffect(() => {
    const page = bar.current?.parentElement;
    if (!page) return;
    // measured once each: a flick must not lay the page out at every step
    const neighbours = new WeakMap<Element, boolean>();
    const onScroll = ({ target }: Event) => {
      if (!(target instanceof Element) || !bar.current) return;
      if (!neighbours.has(target)) neighbours.set(target, touches(target, bar.current));
      if (neighbours.get(target)) setIsBelow(target.scrollTop > 0);
    };
    page.addEventListener('scroll', onScroll, { capture: true, passive: true });
    return () => page.removeEventListener('scroll', onScroll, { capture: true });
  }, [bar]);
  return isBelow;
}
