import { useEffect, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';

const RETRY_AFTER_MS = [3000, 15_000, 60_000];

/** Tries a picture that failed again by itself: the network may only have been away. */
export function usePictureRetry(isFailed: boolean, load: () => void): void {
  const failures = useRef(0);
  const latest = useLatest(load);
  useEffect(() => {
    if (!isFailed) return;
    const retry = () => latest.current();
    const wait = RETRY_AFTER_MS[failures.current];
    const timer = wait === undefined ? undefined : setTimeout(retry, wait);
    failures.current += 1;
    window.addEventListener('online', retry);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('online', retry);
    };
  }, [isFailed]);
}

/** How far a picture has come. */
export function usePictureLoading(isShownBefore = false) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>(isShownBefore ? 'loaded' : 'loading');
  usePictureRetry(state === 'failed', () => setState('loading'));
  return { state, onLoad: () => setState('loaded'), onError: () => setState('failed') };
}
