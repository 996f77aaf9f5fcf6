import { useCallback, useEffect, useRef } from 'react';
import { usePageContext } from './pageContext';
import { popPage } from './useNavStore';

/** Closes the page that uses it; does nothing once the user has left it, so that no other page closes instead. */
export function useClosePage(): () => void {
  const { active } = usePageContext();
  const isOnTop = useRef(false);
  useEffect(() => {
    isOnTop.current = active;
    return () => {
      isOnTop.current = false;
    };
  }, [active]);
  return useCallback(() => {
    if (isOnTop.current) popPage();
  }, []);
}
