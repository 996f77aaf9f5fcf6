import { useEffect, useRef } from 'react';
import { useLatest } from '@/base/useLatest';
import { usePageContext } from './pageContext';

/** Runs `onReturn` each time the page above has closed and this one is shown again. */
export function useReturnToPage(onReturn: () => void): void {
  const { active } = usePageContext();
  const wasHidden = useRef(false);
  const latest = useLatest(onReturn);
  useEffect(() => {
    if (active && wasHidden.current) latest.current();
    wasHidden.current = !active;
  }, [active]);
}
