/*
 * Tracks the time during which this device counts as new and keeps a countdown to its end on
 * screen. The end time lives in a shared store: setDeviceProtection writes it and the hooks read
 * it. The ticker knows neither React nor the browser; it gets its clock and callbacks from
 * outside, so it can be driven by hand. useProtectionCountdown ties the two together, and must
 * dispose of the ticker when its component goes.
 */
import { useEffect, useState } from 'react';
import { serverNow } from '@/base/serverClock';
import { useLatest } from '@/base/useLatest';
import { formatRoundedDuration } from '@/format/duration';
import { useDeviceProtectionStore } from '@/store/useDeviceProtectionStore';

const PROTECTION_TICK_MS = 15_000;

/** Notes until when this device counts as new; the hours already known stay when none are given. */
export function setDeviceProtection(until: number | undefined, freshHours?: number): void {
  const { setProtection, freshHours: known } = useDeviceProtectionStore.getState();
  setProtection(until, freshHours ?? known);
}

export function useDeviceProtection() {
  const protectionUntil = useDeviceProtectionStore((state) => state.protectionUntil ?? 0);
  const freshHours = useDeviceProtectionStore((state) => state.freshHours);
  const known = useDeviceProtectionStore((state) => state.protectionKnown);
  return { protectionUntil, freshHours, known };
}

interface TickerOptions {
  /** when the window ends, 0 for none */
  untilMs: () => number;
  clock: {
    now: () => number;
    setInterval: (task: () => void, ms: number) => unknown;
    clearInterval: (handle: unknown) => void;
  };
  onChange: (tick: number) => void;
  /** once for a window that was seen running */
  onExpired: () => void;
  intervalMs?: number;
}

/** Renews a countdown while it can be seen, and tells when it has run out. */
export function createProtectionTicker(options: TickerOptions) {
  const { untilMs, clock, onChange, onExpired, intervalMs = PROTECTION_TICK_MS } = options;
  let interval: unknown;
  // True while a window has been seen running and its end has not been told; this is what limits
  // onExpired to one call per window.
  let armed = false;
  let disposed = false;
  let tick = 0;

  const isProtected = () => untilMs() > clock.now();
  const stop = () => {
    if (interval !== undefined) clock.clearInterval(interval);
    // Must be emptied, since sync starts a timer only when no handle is held.
    interval = undefined;
  };
  const bump = () => onChange(++tick);
  const expire = () => {
    stop();
    if (!armed) return;
    armed = false;
    onExpired();
  };
  const onTimer = () => {
    bump();
    if (!isProtected()) expire();
  };
  const sync = () => {
    if (disposed) return;
    // Reads the end time afresh, so a window that was moved or lifted in the store takes effect
    // here. One that is already over when sync sees it is disarmed without a call to onExpired.
    armed = isProtected();
    if (armed) interval ??= clock.setInterval(onTimer, intervalMs);
    else stop();
  };

  sync();
  return {
    sync,
    setVisible(visible: boolean): void {
      if (disposed) return;
      if (visible) bump();
      // Hiding stops the timer but leaves armed as it was. A window that runs out meanwhile is
      // therefore told by expire when the page is shown again.
      if (!visible) stop();
      else if (isProtected()) sync();
      else expire();
    },
    dispose(): void {
      disposed = true;
      stop();
    },
  };
}

const pageClock = {
  now: serverNow,
  setInterval: (task: () => void, ms: number) => window.setInterval(task, ms),
  clearInterval: (handle: unknown) => window.clearInterval(handle as number),
};

/** The time for which this device may not change what protects the account; "" when it may. */
export function useProtectionCountdown(onExpired?: () => void): { protectedNow: boolean; text: string } {
  const { protectionUntil } = useDeviceProtection();
  // The number itself is not used; a new one makes the component render again, and that works out
  // the time left anew.
  const [, setTick] = useState(0);
  // The effect runs once per mount, so it reaches the callback through this ref and calls the one
  // from the latest render.
  const latest = useLatest(onExpired);

  useEffect(() => {
    const ticker = createProtectionTicker({
      untilMs: () => useDeviceProtectionStore.getState().protectionUntil ?? 0,
      clock: pageClock,
      onChange: setTick,
      onExpired: () => latest.current?.(),
    });
    const onVisibility = () => ticker.setVisible(!document.hidden);
    document.addEventListener('visibilitychange', onVisibility);
    const unsubscribe = useDeviceProtectionStore.subscribe(ticker.sync);
    return () => {
      document.removeEventListener('visibilitychange', onVisibility);
      unsubscribe();
      ticker.dispose();
    };
  }, []);

  const leftMs = protectionUntil - serverNow();
  return { protectedNow: leftMs > 0, text: leftMs > 0 ? formatRoundedDuration(leftMs) : '' };
}
