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

/** The first row whose lower edge lies below the given line; rows stand one under the other. */
function firstRowBelow(rows: HTMLCollection, line: number): number {
  let low = 0;
  let high = rows.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((rows[middle]?.getBoundingClientRect().bottom ?? line) > line) high = middle;
    else low = middle + 1;
  }
  return low;
}

const heldRow = (element: Element, content: HTMLElement): HeldRow => ({
  element,
  below: content.getBoundingClientRect().bottom - element.getBoundingClientRect().bottom,
});

/** The lowest row that can be seen. In another width the text breaks anew: this one stays in view in any. */
export function lowestRowOf(scroller: HTMLElement, content: HTMLElement): HeldRow[] {
  const element = content.children[firstRowBelow(content.children, scroller.getBoundingClientRect().bottom) - 1];
  return element ? [heldRow(element, content)] : [];
}

export const measureAgain = (held: readonly HeldRow[], content: HTMLElement): HeldRow[] =>
  held.flatMap(({ element }) => (element.parentElement === content ? heldRow(element, content) : []));

/** The rows around the middle of the visible area, that one first: the next ones stand in when it is deleted. */
export function heldRowsOf(scroller: HTMLElement, content: HTMLElement): HeldRow[] {
  const { top, height } = scroller.getBoundingClientRect();
  const middle = firstRowBelow(content.children, top + height / 2);
  const held: HeldRow[] = [];
  for (let step = 0; step < HELD_ROWS_MAX; step += 1) {
    const element = content.children[step % 2 ? middle - (step + 1) / 2 : middle + step / 2];
    if (element) held.push(heldRow(element, content));
  }
  return held;
}

/** Nothing lies below it, so that it need not be measured. */
export const lastRowOf = ({ lastElementChild }: HTMLElement): HeldRow[] =>
  lastElementChild ? [{ element: lastElementChild, below: 0 }] : [];

/** How far the content below the held row has grown since. */
export function growthBelow(held: readonly HeldRow[], content: HTMLElement): number {
  const row = held.find(({ element }) => element.parentElement === content);
  if (!row) return 0;
  return content.getBoundingClientRect().bottom - row.element.getBoundingClientRect().bottom - row.below;
}
