import { useCallback, useEffect, useRef } from 'react';
import { usePageContext } from './pageContext';
import type { PathOfPage } from './pagePaths';
import { popPageWith } from './useNavStore';

/**
 * Closes the page that uses it. While the user looks at another one it waits until they are back, so that no other
 * page closes instead; false then. `below`: the path of a page that closes with it when it lies right under it.
 */
export function useClosePage<Path extends string>(below?: PathOfPage<Path>): () => boolean {
  const { active } = usePageContext();
  const isOnTop = useRef(false);
  const isDue = useRef(false);
  const close = useCallback(() => {
    isDue.current = !isOnTop.current;
    if (!isOnTop.current) return false;
    isOnTop.current = false;
    popPageWith(below);
    return true;
  }, [below]);
  useEffect(() => {
    isOnTop.current = active;
    if (active && isDue.current) close();
    return () => {
      isOnTop.current = false;
    };
  }, [active, close]);
  return close;
}

/** A page that has lost its subject, as after a reload, closes itself. */
export function useCloseWithout(subject: unknown): void {
  const closePage = useClosePage();
  const isMissing = !subject;
  useEffect(() => {
    if (isMissing) closePage();
  }, [isMissing, closePage]);
}
