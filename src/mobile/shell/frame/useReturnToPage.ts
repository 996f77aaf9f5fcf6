import { useEffect, useRef } from 'react';
import { useLatest } from '@/base/useLatest';
import { usePageContext } from './pageContext';

/** Runs `onReturn` each time that something is shown again. */
export function useReturn(isShown: boolean, onReturn: () => void): void {
  const wasHidden = useRef(false);
  const latest = useLatest(onReturn);
  useEffect(() => {
    if (isShown && wasHidden.current) latest.current();
    wasHidden.current = !isShown;
  }, [isShown]);
}

/** Runs `onReturn` each time the page above has closed and this one is shown again. */
export const useReturnToPage = (onReturn: () => void): void => useReturn(usePageContext().active, onReturn);
