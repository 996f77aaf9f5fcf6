import { useEffect, useState } from 'react';
import { readCssTime } from '@/base/cssValues';
import { useLatest } from '@/base/useLatest';

/** True for a moment after `highlight` became true. */
export function useHighlight(highlight: boolean, onEnd: (() => void) | undefined) {
  const [isShown, setIsShown] = useState(false);
  const latestOnEnd = useLatest(onEnd);
  useEffect(() => {
    setIsShown(highlight);
    if (!highlight) return;
    const timer = setTimeout(
      () => {
        setIsShown(false);
        latestOnEnd.current?.();
      },
      readCssTime('--vrel-duration-highlight', 1500),
    );
    return () => clearTimeout(timer);
  }, [highlight]);
  return isShown;
}
