import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { initialRanges, WINDOWING_ABOVE, type WindowRange, windowRange } from './listWindow';

interface Window {
  rowHeight: number;
  ranges: Map<string, WindowRange>;
}

const isSameRange = (a: WindowRange | undefined, b: WindowRange) => a?.start === b.start && a.end === b.end;

/** The row with the focus has left the document: keys go on working from where the person looks. */
function focusFirstVisible(scroller: HTMLElement): void {
  const { top } = scroller.getBoundingClientRect();
  const rows = [...scroller.querySelectorAll('.vq-ixl__item')];
  const first = rows.find((row) => row.getBoundingClientRect().top >= top);
  first?.querySelector('button')?.focus({ preventScroll: true });
}

interface ListGroup {
  letter: string;
  items: unknown[];
}

interface ListWindowOptions {
  scroller: HTMLElement | null;
  /** the mounted groups by their letter */
  sections: Map<string, HTMLElement>;
  groups: ListGroup[];
  hasHeads: boolean;
  /** the finger jumps from letter to letter: rows that it only passes are not made ready */
  isJumping: boolean;
}

/** Which rows of which group are in the document. */
export function useListWindow({ scroller, sections, groups, hasHeads, isJumping }: ListWindowOptions) {
  const [measured, setMeasured] = useState<Window | null>(null);
  const isOn = groups.reduce((sum, { items }) => sum + items.length, 0) > WINDOWING_ABOVE;
  const initial = useMemo(() => initialRanges(groups.map(({ items }) => items.length)), [groups]);
  const latest = useRef({ groups, hasHeads, isJumping });
  const hadFocus = useRef(false);
  const lastRowHeight = useRef(0);

  const measure = useCallback(() => {
    const visibleHeight = scroller?.clientHeight ?? 0;
    const item = scroller?.querySelector('.vq-ixl__item');
    // no row is there when the list has become shorter than the place where one reads
    const rowHeight = item?.getBoundingClientRect().height || lastRowHeight.current;
    if (!scroller || rowHeight <= 0 || visibleHeight <= 0) return;
    lastRowHeight.current = rowHeight;
    hadFocus.current = scroller.contains(document.activeElement);
    const scrollerTop = scroller.getBoundingClientRect().top;
    const head = latest.current.hasHeads ? scroller.querySelector<HTMLElement>('.vq-ixl__head') : null;
    const headHeight = head?.offsetHeight ?? 0;
    const overscanHeights = latest.current.isJumping ? 0 : 1;
    setMeasured((previous) => {
      let hasChanged = previous?.rowHeight !== rowHeight;
      const ranges = new Map<string, WindowRange>();
      for (const { letter, items } of latest.current.groups) {
        const section = sections.get(letter);
        if (!section) continue;
        const groupTop = section.getBoundingClientRect().top - scrollerTop;
        const range = windowRange({
          groupTop,
          headHeight,
          rowHeight,
          count: items.length,
          visibleHeight,
          overscanHeights,
        });
        const before = previous?.ranges.get(letter);
        const isSame = isSameRange(before, range);
        hasChanged ||= !isSame;
        ranges.set(letter, before && isSame ? before : range);
      }
      return hasChanged || previous?.ranges.size !== ranges.size ? { rowHeight, ranges } : previous;
    });
  }, [scroller, sections]);

  useLayoutEffect(() => {
    latest.current = { groups, hasHeads, isJumping };
    if (isOn) measure();
  }, [groups, hasHeads, isJumping, isOn, measure]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: rows leave when other ones are measured
  useLayoutEffect(() => {
    if (scroller && hadFocus.current && document.activeElement === document.body) focusFirstVisible(scroller);
  }, [scroller, measured]);

  useLayoutEffect(() => {
    if (!isOn || !scroller) {
      setMeasured(null);
      return;
    }
    let frame = 0;
    const schedule = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        measure();
      });
    };
    scroller.addEventListener('scroll', schedule, { passive: true });
    const observer = new ResizeObserver(schedule);
    observer.observe(scroller);
    return () => {
      cancelAnimationFrame(frame);
      scroller.removeEventListener('scroll', schedule);
      observer.disconnect();
    };
  }, [isOn, scroller, measure]);

  return {
    rowHeight: measured?.rowHeight ?? 0,
    rangeOf: (index: number, { letter, items }: ListGroup): WindowRange => {
      const all = { start: 0, end: items.length };
      if (!isOn) return all;
      const range = measured?.ranges.get(letter) ?? initial[index] ?? all;
      return range.end <= items.length ? range : { start: Math.min(range.start, items.length), end: items.length };
    },
  };
}
