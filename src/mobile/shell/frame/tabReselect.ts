import { type RefCallback, useCallback, useEffect, useRef } from 'react';
import { prefersReducedMotion } from '@/base/cssValues';
import { useLatest } from '@/base/useLatest';
import { type NavTab, onTabReselect } from './useNavStore';

function useTabReselect(tab: NavTab, callback: () => void): void {
  const latest = useLatest(callback);
  useEffect(() => onTabReselect(tab, () => latest.current()), [tab]);
}

/** For the scroll container of a tab's root: choosing the tab again scrolls it to its top. */
export function useScrollToTopOnTabTap<T extends HTMLElement = HTMLElement>(tab: NavTab): RefCallback<T> {
  const container = useRef<T | null>(null);
  useTabReselect(tab, () => {
    container.current?.scrollTo({ top: 0, behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
  });
  return useCallback((element: T | null) => {
    container.current = element;
  }, []);
}
