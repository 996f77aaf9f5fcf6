import { clamp } from '@/base/numbers';

/** Rows of a group that are in the document: from `start` up to but without `end`. */
export interface WindowRange {
  start: number;
  end: number;
}

/** Lists up to this length are in the document whole. */
export const WINDOWING_ABOVE = 60;
/** on tall screens the space above and below the visible rows gives way */
const MOST_ROWS = 58;
const FIRST_ROWS = 30;

interface GroupBox {
  /** from the top of the visible area, in pixels as all else */
  groupTop: number;
  headHeight: number;
  rowHeight: number;
  count: number;
  visibleHeight: number;
  /** how many heights of the visible area are ready above and below it */
  overscanHeights?: number;
}

/** The rows that are visible or near the visible area. */
export function windowRange(box: GroupBox): WindowRange {
  const { groupTop, headHeight, rowHeight, count, visibleHeight, overscanHeights = 1 } = box;
  if (count <= 0 || rowHeight <= 0) return { start: 0, end: 0 };
  const room = Math.max(0, (MOST_ROWS * rowHeight - visibleHeight) / 2);
  const overscan = Math.min(visibleHeight * overscanHeights, room);
  const firstTop = groupTop + headHeight;
  const start = clamp(Math.floor((-overscan - firstTop) / rowHeight), 0, count);
  const end = clamp(Math.ceil((visibleHeight + overscan - firstTop) / rowHeight), start, count);
  return { start, end };
}

/** Before anything is measured: the first rows of the list. */
export function initialRanges(counts: readonly number[]): WindowRange[] {
  let rest = FIRST_ROWS;
  return counts.map((count) => {
    const end = Math.min(count, rest);
    rest -= end;
    return { start: 0, end };
  });
}
