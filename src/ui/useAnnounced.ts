import { useEffect, useState } from 'react';

type Urgency = 'polite' | 'assertive';

/** Screen readers take up a new text within this time; a countdown changes only after it. */
const TAKEN_UP_MS = 500;

/** The `aria-live` of a text: one that counts down is read aloud when it appears, not at every second. */
export function useAnnounced(urgency: Urgency, isCountdown = false): Urgency | 'off' {
  const [isTakenUp, setIsTakenUp] = useState(false);
  useEffect(() => {
    if (!isCountdown) return;
    const timer = setTimeout(() => setIsTakenUp(true), TAKEN_UP_MS);
    return () => {
      clearTimeout(timer);
      setIsTakenUp(false);
    };
  }, [isCountdown]);
  return isCountdown && isTakenUp ? 'off' : urgency;
}
