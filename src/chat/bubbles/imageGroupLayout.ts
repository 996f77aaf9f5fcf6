/*
 * Turns the sizes of some pictures into cells with whole coordinates that fill a box of the given
 * width. The sizes become clamped aspects, every way of dealing these into rows is tried, and the
 * one whose total height costs least is placed from top to bottom. Order is kept: cells come out
 * in the order of the pictures. Everything is computed from the arguments, with no state between
 * calls.
 */
import { clamp } from '@/base/numbers';

const GROUP_MAX_COLS = 3;
/** A group that is wider than high on average is cut to wide cells, any other to high ones. */
const LANDSCAPE_MEAN = 1.1;
const LANDSCAPE_ASPECT_RANGE = [1, 2.75] as const;
const PORTRAIT_ASPECT_RANGE = [0.6667, 1] as const;
const LAYOUT_PENALTY = 1.5;

interface ImageSize {
  width?: number;
  height?: number;
}

export interface GroupCell {
  x: number;
  y: number;
  width: number;
  height: number;
  row: number;
  col: number;
}

interface GroupLayout {
  width: number;
  height: number;
  cells: GroupCell[];
}

interface GroupLayoutOptions {
  maxWidth: number;
  /** of a cell */
  minSide: number;
  spacing: number;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

function aspectsOf(images: readonly ImageSize[]): number[] {
  const aspects = images.map(({ width = 0, height = 0 }) => {
    // A missing, zero or infinite size counts as a square. Without that, one bad picture would
    // spoil the mean and with it the whole group.
    const aspect = width > 0 && height > 0 ? width / height : 1;
    return Number.isFinite(aspect) ? aspect : 1;
  });
  const isLandscape = sum(aspects) / aspects.length > LANDSCAPE_MEAN;
  const [low, high] = isLandscape ? LANDSCAPE_ASPECT_RANGE : PORTRAIT_ASPECT_RANGE;
  return aspects.map((aspect) => clamp(aspect, low, high));
}

/** Every way of dealing `count` pictures into rows of at most `most`, as the sizes of the rows. */
function rowSizesOf(count: number, most: number): number[][] {
  // One empty dealing, not none, ends the recursion: with `[]` here flatMap would drop every
  // result. Three pictures give [1,1,1], [1,2], [2,1] and [3]; nine give 149 ways.
  if (count === 0) return [[]];
  const firstRows = Array.from({ length: Math.min(most, count) }, (_, index) => index + 1);
  return firstRows.flatMap((size) => rowSizesOf(count - size, most).map((rest) => [size, ...rest]));
}

function splitRows(aspects: readonly number[], sizes: readonly number[]): number[][] {
  let start = 0;
  return sizes.map((size) => {
    start += size;
    return aspects.slice(start - size, start);
  });
}

/** Whole widths in proportion to the aspects, none below the least, that fill the row exactly. */
export function distributeWidths(aspects: readonly number[], total: number, minWidth: number): number[] {
  const widths = aspects.map(() => 0);
  const fixed = new Set<number>();
  // Raising a cell to the least width takes room from the others, which may then fall short too,
  // so the rest is shared again. Every unsettled round fixes at least one cell, so there are never
  // more rounds than cells.
  for (let round = 0; round < aspects.length; round += 1) {
    const free = aspects.map((_, index) => index).filter((index) => !fixed.has(index));
    const rest = total - fixed.size * minWidth;
    const freeAspects = sum(free.map((index) => aspects[index] ?? 0));
    let isSettled = true;
    for (const index of free) {
      const share = (rest * (aspects[index] ?? 0)) / freeAspects;
      widths[index] = Math.max(share, minWidth);
      if (share >= minWidth) continue;
      fixed.add(index);
      isSettled = false;
    }
    if (isSettled) break;
  }
  // Rounding down leaves some pixels over, and the last cell takes them. The caller must see to it
  // that `minWidth` times the number of cells fits into `total`, or the last cell pays for the
  // others.
  const whole = widths.slice(0, -1).map(Math.floor);
  return [...whole, total - sum(whole)];
}

/** Deals pictures that were sent together into rows whose height is the most pleasant one. */
export function layoutImageGroup(images: readonly ImageSize[], options: GroupLayoutOptions): GroupLayout {
  const width = Math.max(0, Math.floor(options.maxWidth));
  const minSide = Math.max(0, Math.ceil(options.minSide));
  const spacing = Math.round(options.spacing);
  const count = images.length;
  if (count === 0 || width === 0) return { width: 0, height: 0, cells: [] };

  const aspects = aspectsOf(images);
  // n cells need n * minSide + (n - 1) * spacing. With 240, 72 and 2 that is 242 / 74, so 3 fit.
  // The `|| 1` avoids dividing by zero when both are 0.
  const most = clamp(Math.floor((width + spacing) / (minSide + spacing || 1)), 1, GROUP_MAX_COLS);
  const room = (cells: number) => width - (cells - 1) * spacing;
  // Up to four pictures aim at a square, more at a box a third higher: 320 for a width of 240.
  const target = count <= 4 ? width : (width * 4) / 3;

  const costOf = (rows: readonly number[][]) => {
    // At this height the cells of a row, each as wide as its aspect asks, fill the width: two
    // squares in 240 with spacing 2 are 119 high.
    const heights = rows.map((row) => room(row.length) / sum(row));
    const total = sum(heights) + spacing * (rows.length - 1);
    const isLow = heights.some((height) => height < minSide);
    const shrinks = rows.some((row, index) => row.length < (rows[index - 1]?.length ?? 0));
    return Math.abs(total - target) * (isLow ? LAYOUT_PENALTY : 1) * (shrinks ? LAYOUT_PENALTY : 1);
  };
  const candidates = rowSizesOf(count, most).map((sizes) => splitRows(aspects, sizes));
  const costs = candidates.map(costOf);
  // On a tie the first candidate wins, which is the one with the smaller rows on top.
  const best = candidates[costs.indexOf(Math.min(...costs))] ?? [];

  let y = 0;
  const cells = best.flatMap((row, rowIndex) => {
    const total = room(row.length);
    // The costs used the unclamped height. A single high picture in a width of 240 would be about
    // 360 high and is held at 240 here.
    const height = Math.round(clamp(total / sum(row), minSide, Math.max(minSide, width)));
    // The least width is lowered when the row has no room for it, as distributeWidths needs.
    const widths = distributeWidths(row, total, Math.min(minSide, Math.floor(total / row.length)));
    let x = 0;
    const placed = widths.map((cellWidth, col) => {
      const cell = { x, y, width: cellWidth, height, row: rowIndex, col };
      x += cellWidth + spacing;
      return cell;
    });
    y += height + spacing;
    return placed;
  });
  return { width, height: y - spacing, cells };
}
