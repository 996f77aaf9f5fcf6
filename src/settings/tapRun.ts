const TAPS = 7;
const WINDOW_MS = 3000;

/** Quick taps on one spot, counted from the first one. */
export type TapRun = { first: number; count: number } | undefined;

/** What a tap makes of the run; `opens` with the seventh tap within three seconds. */
export function addTap(run: TapRun, now: number): { run: TapRun; opens: boolean } {
  const next = run && now - run.first <= WINDOW_MS ? { ...run, count: run.count + 1 } : { first: now, count: 1 };
  const opens = next.count >= TAPS;
  return { run: opens ? undefined : next, opens };
}
