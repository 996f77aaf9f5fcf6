import { useEffect, useReducer } from 'react';
import { serverNow } from '@/base/serverClock';

/** Timers fire a little early, and the caller has looked at its clock a little before. */
const MARGIN_MS = 50;
/** A longer timer would fire at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

/** Draws the component anew once a moment has passed, given in milliseconds since the epoch. */
export function useRedrawAt(moment: number | undefined): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isAhead = moment !== undefined && moment > serverNow() - MARGIN_MS;
  // Timers stand still while a phone sleeps, so each drawing sets a new one.
  useEffect(() => {
    if (!isAhead) return;
    const left = Math.max(0, moment - serverNow()) + MARGIN_MS;
    const timer = setTimeout(redraw, Math.min(left, LONGEST_TIMER_MS));
    document.addEventListener('visibilitychange', redraw);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', redraw);
    };
  });
}
