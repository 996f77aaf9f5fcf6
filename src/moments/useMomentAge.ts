import { useSyncExternalStore } from 'react';
import { MINUTE_MS } from '@/base/durations';
import { formatMomentAge } from '@/format/dayLabels';

const listeners = new Set<() => void>();
const look = () => {
  for (const listener of listeners) listener();
};
let timer: ReturnType<typeof setInterval> | undefined;

/** One clock for all posts; a phone that slept looks when it wakes. */
function subscribe(listener: () => void): () => void {
  if (listeners.size === 0) {
    timer = setInterval(look, MINUTE_MS);
    document.addEventListener('visibilitychange', look);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    document.removeEventListener('visibilitychange', look);
  };
}

/** "5 min ago", and a minute later "6 min ago". */
export const useMomentAge = (time: number): string => useSyncExternalStore(subscribe, () => formatMomentAge(time));
