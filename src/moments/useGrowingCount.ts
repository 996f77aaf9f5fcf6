import { useEffect, useState } from 'react';
import { afterFrames } from '@/base/timers';

const FIRST = 6;
const STEP = 4;

/** How many of the posts are drawn: the first at once, the others a few in each frame, so that no flick stutters. */
export function useGrowingCount(length: number): number {
  const [count, setCount] = useState(FIRST);
  const shown = Math.min(count, length);
  useEffect(() => {
    if (shown < length) return afterFrames(1, () => setCount(shown + STEP));
    setCount(Math.max(shown, FIRST));
  }, [shown, length]);
  return shown;
}
