import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The value of the last drawing, for timers and listeners that outlive it. */
export function useLatest<T>(value: T): Readonly<RefObject<T>> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
