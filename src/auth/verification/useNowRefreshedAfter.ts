import { useEffect, useState } from 'react';

const TIMER_MAX_MS = 2_000_000_000;
const MARGIN_MS = 50;

/** The present time, told anew when `delayMs` are over and when the app comes back to the front. */
export function useNowRefreshedAfter(delayMs: number | undefined): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const refresh = () => setNow(Date.now());
    const onVisibility = () => !document.hidden && refresh();
    const timer = delayMs === undefined ? undefined : setTimeout(refresh, Math.min(delayMs + MARGIN_MS, TIMER_MAX_MS));
    document.addEventListener('visibilitychange', onVisibility);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', onVisibility);
    };
  }, [delayMs]);
  return now;
}
