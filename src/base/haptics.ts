import { isAndroidShell } from './runtime';

function vibrate(ms: number): void {
  try {
    // Before the first tap browsers refuse, and complain about it.
    if (navigator.userActivation?.hasBeenActive === false) return;
    navigator.vibrate?.(ms);
  } catch {
    // A phone that refuses to vibrate stays still.
  }
}

export const haptics = {
  /** a short tick while a finger moves over a row of choices */
  selection: () => {
    if (isAndroidShell) vibrate(8);
  },
};

/** In a busy group the phone would never stand still. */
const MESSAGE_PAUSE_MS = 1000;
let messageFeltAt = Number.NEGATIVE_INFINITY;

export function vibrateOnMessage(): void {
  const now = performance.now();
  if (now - messageFeltAt < MESSAGE_PAUSE_MS) return;
  messageFeltAt = now;
  vibrate(80);
}
