import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { prefersReducedMotion, readCssTime } from '@/base/cssValues';

/** The time that a duration token stands for now: none when the user asks for reduced motion. */
export const motionDurationMs = (token: string) => (prefersReducedMotion() ? 0 : readCssTime(token, 0));

interface ClosingItem<T> {
  item: T | null;
  closing: boolean;
}

/** Keeps an item that went away for as long as its closing animation runs. */
export function useClosingItem<T>(item: T | null | undefined, token = '--vrel-duration-default'): ClosingItem<T> {
  const last = useRef<T | null>(null);
  const [isGone, setIsGone] = useState(!item);
  const isShown = Boolean(item);
  useLayoutEffect(() => {
    if (item) last.current = item;
  });
  useLayoutEffect(() => {
    const ms = isShown ? 0 : motionDurationMs(token);
    if (ms === 0) {
      setIsGone(!isShown);
      return;
    }
    const timer = setTimeout(() => setIsGone(true), ms);
    return () => clearTimeout(timer);
  }, [isShown, token]);
  if (item) return { item, closing: false };
  return isGone ? { item: null, closing: false } : { item: last.current, closing: true };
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
