import { expect, test } from 'vitest';
import { createLateTaps } from './lateTaps';

const rows =
  (names: string, top = 0) =>
  (y: number) =>
    names[Math.floor((y - top) / 72)];

test('a tap right after another chat has moved under the finger opens none', () => {
  let time = 0;
  const taps = createLateTaps(() => time);
  taps.noteMove(rows('abcd'));
  const now = rows('cabd');
  time = 200;
  expect([10, 80, 220].map((y) => taps.isLate(y, now))).toEqual([true, true, false]);
  // a notice comes above the list
  taps.noteMove(now);
  expect(taps.isLate(220, rows('cabd', 32))).toBe(true);
  time = 460;
  expect(taps.isLate(10, now)).toBe(false);
});
