/*
 * Checks with a hand-driven clock and drawing step which layout a tap is matched against.
 */
import { expect, test } from 'vitest';
import { createLateTaps } from './lateTaps';

/**
 * Rows are 72 high: 80 gives place 1, so "b".
 */
const rows =
  (names: string, top = 0) =>
  (y: number) =>
    names[Math.floor((y - top) / 72)];

test('a tap right after the chats have moved is for the one that stood there before', () => {
  let time = 0;
  let draw = () => {};
  const taps = createLateTaps({
    now: () => time,
    onDrawn: (run) => {
      draw = run;
    },
  });
  taps.noteMove(rows('abcd'));
  // a busy phone shows it late
  time = 300;
  draw();
  expect([10, 80, 220].map((y) => taps.aimedAt(y, 500))).toEqual(['a', 'b', 'd']);
  time = 500;
  taps.noteMove(rows('cabd'));
  draw();
  // 220 ms after the first move was drawn, the oldest layout still counts; at 700 only the second
  // does, and at 760 neither.
  expect(taps.aimedAt(10, 520)).toBe('a');
  expect(taps.aimedAt(10, 700)).toBe('c');
  expect(taps.aimedAt(10, 760)).toBeUndefined();
});
