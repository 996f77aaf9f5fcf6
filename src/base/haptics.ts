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

export const vibrateOnMessage = () => vibrate(80);
