import { isReloadHeld } from '@/store/reloadHold';

/** Whoever only glances at another app finds this one as it was. */
const AWAY_AFTER_MS = 5000;
/** So early nobody has begun anything. */
const STARTING_MS = 3000;

let due: (() => void) | undefined;
let isAway = document.visibilityState === 'hidden';
let awayTimer: ReturnType<typeof setTimeout> | undefined;

function runDue(): void {
  if (isReloadHeld() || !(isAway || performance.now() < STARTING_MS)) return;
  const reload = due;
  due = undefined;
  reload?.();
}

document.addEventListener('visibilitychange', () => {
  clearTimeout(awayTimer);
  isAway = false;
  if (document.visibilityState === 'visible') return;
  awayTimer = setTimeout(() => {
    isAway = document.visibilityState === 'hidden';
    runDue();
  }, AWAY_AFTER_MS);
});

/** Lets the page begin anew as soon as nobody looks at it and nothing would be lost. */
export function whenUnseen(reload: () => void): void {
  due = reload;
  runDue();
}
