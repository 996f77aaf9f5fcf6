import { useEffect, useRef, useState } from 'react';

const RETRY_AFTER_MS = [3000, 15_000, 60_000];

/** How far a picture has come. One that failed is tried again: the network may only have been away. */
export function usePictureLoading(isShownBefore = false) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>(isShownBefore ? 'loaded' : 'loading');
  const failures = useRef(0);
  useEffect(() => {
    if (state !== 'failed') return;
    const retry = () => setState('loading');
    const wait = RETRY_AFTER_MS[failures.current];
    const timer = wait === undefined ? undefined : setTimeout(retry, wait);
    failures.current += 1;
    window.addEventListener('online', retry);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('online', retry);
    };
  }, [state]);
  return { state, onLoad: () => setState('loaded'), onError: () => setState('failed') };
}
