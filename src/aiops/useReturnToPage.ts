import { useEffect, useRef } from 'react';
import { usePageContext } from '@/mobile/shell/frame/pageContext';

/** Runs `onReturn` each time the page above has closed and this one is shown again. */
export function useReturnToPage(onReturn: () => void): void {
  const { active } = usePageContext();
  const wasCovered = useRef(false);
  const latest = useRef(onReturn);
  useEffect(() => {
    latest.current = onReturn;
  });
  useEffect(() => {
    if (active && wasCovered.current) latest.current();
    wasCovered.current = !active;
  }, [active]);
}
