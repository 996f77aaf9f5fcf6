import { useEffect, useLayoutEffect, useState } from 'react';
import { prefersReducedMotion, readCssTime } from '@/base/cssValues';

/** The time that a duration token stands for now: none when the user asks for reduced motion. */
export const motionDurationMs = (token: string) => (prefersReducedMotion() ? 0 : readCssTime(token, 0));

interface ClosingItem<T> {
  item: T | null;
  closing: boolean;
}

/** Keeps an item that went away for as long as its closing animation runs. */
export function useClosingItem<T>(item: T | null | undefined, token = '--vrel-duration-default'): ClosingItem<T> {
  const [kept, setKept] = useState<T | null>(item ?? null);
  if (item && kept !== item) setKept(item);
  const closing = !item && kept !== null;
  useLayoutEffect(() => {
    if (!closing) return;
    const ms = motionDurationMs(token);
    if (ms === 0) {
      setKept(null);
      return;
    }
    const timer = setTimeout(() => setKept(null), ms);
    return () => clearTimeout(timer);
  }, [closing, token]);
  return item ? { item, closing: false } : { item: kept, closing };
}

/** False at mount, true once the time of the token has passed. */
export function useAfterDuration(token = '--vrel-duration-max') {
  const [passed, setPassed] = useState(() => motionDurationMs(token) === 0);
  useEffect(() => {
    const timer = setTimeout(() => setPassed(true), motionDurationMs(token));
    return () => clearTimeout(timer);
  }, [token]);
  return passed;
}
