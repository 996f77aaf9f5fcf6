/*
 * Checks the layout of picture groups with exact cells for a small case, with general rules for
 * two to nine pictures of mixed shape, and with width shares worked out by hand. One helper builds
 * equal pictures, the other reduces a layout to its number of cells per row. The general rules
 * compare each cell with the one before it in its row, so they rely on cells coming from left to
 * right.
 */
import { expect, test } from 'vitest';
import { distributeWidths, layoutImageGroup } from './imageGroupLayout';

const images = (count: number, width: number, height: number) =>
  Array.from({ length: count }, () => ({ width, height }));
const rowsOf = (sizes: { width: number; height: number }[], options = { maxWidth: 240, minSide: 72, spacing: 2 }) => {
  const { cells } = layoutImageGroup(sizes, options);
  return cells.reduce<number[]>((rows, { row }) => {
    rows[row] = (rows[row] ?? 0) + 1;
    return rows;
  }, []);
};

test('rows get lower as they hold more, and the height is near the width', () => {
  // Each aspect is 2 and the target height 300. Rows of 1 and 2 give 150 + 75 = 225; rows of 2 and
  // 1 are as high but cost half as much again.
  const wide = layoutImageGroup(images(3, 200, 100), { maxWidth: 300, minSide: 40, spacing: 0 });
  expect(wide.cells.map(({ x, y, width, height }) => [x, y, width, height])).toEqual([
    [0, 0, 300, 150],
    [0, 150, 150, 75],
    [150, 150, 150, 75],
  ]);
  expect(wide.height).toBe(225);
  expect(rowsOf(images(1, 100, 900))).toEqual([1]);
});

test.each([2, 3, 4, 5, 6, 7, 8, 9])('%s pictures fill the box without a gap or an overlap', (count) => {
  // The aspects run 4, 0.3 and, for the zero width, the fallback 1.
  const mixed = Array.from({ length: count }, (_, index) => ({ width: [4000, 300, 0][index % 3] ?? 0, height: 1000 }));
  const { width, height, cells } = layoutImageGroup(mixed, { maxWidth: 240.9, minSide: 72, spacing: 2 });
  expect(cells).toHaveLength(count);
  const ends = new Map<number, number>();
  for (const cell of cells) {
    expect(cell.x).toBe(cell.col === 0 ? 0 : (ends.get(cell.row) ?? 0) + 2);
    expect(cell.width).toBeGreaterThanOrEqual(72);
    ends.set(cell.row, cell.x + cell.width);
  }
  expect([...ends.values()].every((end) => end === width)).toBe(true);
  expect(height).toBe(Math.max(...cells.map((cell) => cell.y + cell.height)));
});

test('narrow cells get their least width from the others', () => {
  // The shares are 30, 30 and 240; raising two of them to 50 leaves 200.
  expect(distributeWidths([1, 1, 8], 300, 50)).toEqual([50, 50, 200]);
  expect(distributeWidths([1, 1, 1], 100, 10)).toEqual([33, 33, 34]);
  expect(layoutImageGroup([], { maxWidth: 240, minSide: 72, spacing: 2 })).toEqual({ width: 0, height: 0, cells: [] });
});
