import { useEffect, useRef } from 'react';
import { useLatest } from '@/base/useLatest';
import { usePageContext } from '@/mobile/shell/frame/pageContext';

/** Runs `onReturn` each time the page above has closed and this one is shown again. */
export function useReturnToPage(onReturn: () => void): void {
  const { active } = usePageContext();
  const wasCovered = useRef(false);
  const latest = useLatest(onReturn);
  useEffect(() => {
    if (active && wasCovered.current) latest.current();
    wasCovered.current = !active;
  }, [active]);
}
