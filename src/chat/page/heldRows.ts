/**
 * Keeps what the reader looks at in its place. The list is scrolled from its newest end, so nothing above a row
 * can move it; only what changes below it does. That is measured inside the content, where scrolling plays no part.
 */
export interface HeldRow {
  element: Element;
  /** height of the content below the row */
  below: number;
}

const HELD_ROWS_MAX = 12;
/** while the list moves, and is measured in every frame */
const HELD_ROWS_MOVING = 2;

/** The first element whose lower edge lies below the given line; they stand one under the other. */
function firstBelow({ children }: Element, line: number): Element | undefined {
  let low = 0;
  let high = children.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((children[middle]?.getBoundingClientRect().bottom ?? line) > line) high = middle;
    else low = middle + 1;
  }
  return children[low];
}

// The rows stand in blocks.

function firstRowBelow(content: HTMLElement, line: number): Element | undefined {
  const block = firstBelow(content, line);
  return block && firstBelow(block, line);
}
const newestRow = (content: HTMLElement) => content.lastElementChild?.lastElementChild;
export const rowBefore = (row: Element) =>
  row.previousElementSibling ?? row.parentElement?.previousElementSibling?.lastElementChild;
const rowAfter = (row: Element) => row.nextElementSibling ?? row.parentElement?.nextElementSibling?.firstElementChild;

export const isAbove = (row: Node, other: Node) =>
  (row.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;

/** How many rows stand above it. */
export function countRowsBefore(row: Element): number {
  let count = 0;
  for (let before = rowBefore(row); before; before = rowBefore(before)) count += 1;
  return count;
}

function measure(elements: readonly Element[], content: HTMLElement): HeldRow[] {
  const end = content.getBoundingClientRect().bottom;
  return elements.flatMap((element) => {
    const { bottom, height } = element.getBoundingClientRect();
    // one that does not show yet has no place
    return height > 0 ? { element, below: end - bottom } : [];
  });
}

/** The lowest row that can be seen. In another width the text breaks anew: this one stays in view in any. */
export function lowestRowOf(scroller: HTMLElement, content: HTMLElement): HeldRow[] {
  const hidden = firstRowBelow(content, scroller.getBoundingClientRect().bottom);
  const element = hidden ? rowBefore(hidden) : newestRow(content);
  return measure(element ? [element] : [], content);
}

export const measureAgain = (held: readonly HeldRow[], content: HTMLElement): HeldRow[] =>
  measure(
    held.flatMap(({ element }) => (content.contains(element) ? element : [])),
    content,
  );

/** The rows around the middle of the visible area, that one first: the next ones stand in when it is deleted. */
export function heldRowsOf(scroller: HTMLElement, content: HTMLElement, isMoving: boolean): HeldRow[] {
  const most = isMoving ? HELD_ROWS_MOVING : HELD_ROWS_MAX;
  const { top, height } = scroller.getBoundingClientRect();
  const middle = firstRowBelow(content, top + height / 2);
  const held = middle ? [middle] : [];
  let above = middle ? rowBefore(middle) : newestRow(content);
  let below = middle && rowAfter(middle);
  while (held.length < most && (above || below)) {
    if (above) held.push(above);
    if (below) held.push(below);
    above = above && rowBefore(above);
    below = below && rowAfter(below);
  }
  return measure(held, content);
}

/** Nothing lies below it, so that it need not be measured. */
export function lastRowOf(content: HTMLElement): HeldRow[] {
  const element = newestRow(content);
  return element ? [{ element, below: 0 }] : [];
}

/** How far the content below the held row has grown since. */
export function growthBelow(held: readonly HeldRow[], content: HTMLElement): number {
  const row = held.find(({ element }) => content.contains(element));
  if (!row) return 0;
  return content.getBoundingClientRect().bottom - row.element.getBoundingClientRect().bottom - row.below;
}
