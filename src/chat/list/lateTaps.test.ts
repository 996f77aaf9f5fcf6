import { expect, test } from 'vitest';
import { createLateTaps } from './lateTaps';

const rows =
  (names: string, top = 0) =>
  (y: number) =>
    names[Math.floor((y - top) / 72)];

test('a tap right after another chat has moved under the finger opens none', () => {
  let time = 0;
  let draw = () => {};
  const taps = createLateTaps({
    now: () => time,
    onDrawn: (run) => {
      draw = run;
    },
  });
  taps.noteMove(rows('abcd'));
  const now = rows('cabd');
  // a busy phone shows it late
  time = 300;
  draw();
  expect([10, 80, 220].map((y) => taps.isLate(y, now, 500))).toEqual([true, true, false]);
  time = 500;
  // a notice comes above the list
  taps.noteMove(now);
  expect(taps.isLate(220, rows('cabd', 32), time)).toBe(true);
  expect(taps.isLate(10, now, 760)).toBe(false);
});
