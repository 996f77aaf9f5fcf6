import { useHasLasted } from '@/base/useHasLasted';

type Urgency = 'polite' | 'assertive';

/** Screen readers take up a new text within this time; a countdown changes only after it. */
const TAKEN_UP_MS = 500;

/** The `aria-live` of a text: one that counts down is read aloud when it appears, not at every second. */
export const useAnnounced = (urgency: Urgency, isCountdown = false): Urgency | 'off' =>
  useHasLasted(isCountdown, TAKEN_UP_MS) ? 'off' : urgency;
