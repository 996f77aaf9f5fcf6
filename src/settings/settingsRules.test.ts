import { expect, test } from 'vitest';
import { parseLineCount } from './diagUpload';
import { addTap, type TapRun } from './tapRun';

/** The taps that open the log, by their number. */
function openingTaps(times: number[]): number[] {
  let run: TapRun;
  return times.flatMap((time, index) => {
    const tap = addTap(run, time);
    run = tap.run;
    return tap.opens ? [index + 1] : [];
  });
}

test.each([
  ['seven taps within three seconds', [0, 500, 1000, 1500, 2000, 2500, 3000], [7]],
  ['a seventh tap too late begins a new run', [0, 1, 2, 3, 4, 5, 3001, 3002, 3003, 3004, 3005, 3006, 3007], [13]],
  ['a run that opened counts no further', [0, 1, 2, 3, 4, 5, 6, 7, 8, 9], [7]],
])('%s', (_, times, expected) => {
  expect(openingTaps(times)).toEqual(expected);
});

test.each([
  [' 42 ', 42],
  ['100000', 100_000],
  ['0', undefined],
  ['100001', undefined],
  ['1234567', undefined],
  ['12a', undefined],
  ['', undefined],
])('the line count "%s"', (text, expected) => {
  expect(parseLineCount(text)).toBe(expected);
});
