import { useEffect, useRef } from 'react';
import { onReconnect } from './reconnects';
import { useLatest } from './useLatest';

/** Repeats what has failed when the connection is back: once each time, for a server that refuses is left alone. */
export function useRetryOnReconnect(failed: boolean, retry: () => unknown): void {
  const latest = useLatest({ failed, retry });
  /** it came back while the attempt was still on its way */
  const isDue = useRef(false);
  useEffect(
    () =>
      onReconnect(() => {
        isDue.current = !latest.current.failed;
        if (latest.current.failed) void latest.current.retry();
      }),
    [],
  );
  useEffect(() => {
    if (!failed || !isDue.current) return;
    isDue.current = false;
    void latest.current.retry();
  }, [failed]);
}
