import { dayNumber } from '@/format/timeTexts';

/** Runs of the same local day, in the given order; a day that comes back begins a new run. */
export function groupByDay<T>(items: readonly T[], timeOf: (item: T) => number): [T, ...T[]][] {
  const runs: [T, ...T[]][] = [];
  for (const item of items) {
    const run = runs.at(-1);
    if (run && Object.is(dayNumber(timeOf(run[0])), dayNumber(timeOf(item)))) run.push(item);
    else runs.push([item]);
  }
  return runs;
}
