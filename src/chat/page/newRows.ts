import { isAbove, rowBefore } from './heldRows';

/**
 * Rows that were added to the list and do not show yet. They get their height in an animation frame only: while a finger
 * moves the list, the browser tells its offset at the beginning of a frame, counted from the oldest row as it was laid
 * out last. Had anything been measured between the frames, the list would leap by the height of what was added.
 */
export function createNewRows() {
  const waiting = new Set<Element>();
  return {
    isEmpty: () => waiting.size === 0,
    /** the ref of each row */
    add(row: Element | null) {
      if (!row) return;
      waiting.add(row);
      return () => void waiting.delete(row);
    },
    /**
     * Shows them, and tells whether there were any. Of those above the others one block comes at a time, the nearest
     * first: to lay out all of them at once would hold up a flick.
     */
    show(list: Element, { isAllAtOnce }: { isAllAtOnce: boolean }): boolean {
      const first = isAllAtOnce ? undefined : list.querySelector('.vq-mlist__item[data-shown]');
      const next = first && rowBefore(first)?.parentElement;
      const count = waiting.size;
      for (const row of waiting) {
        if (first && row.parentElement !== next && isAbove(row, first)) continue;
        row.setAttribute('data-shown', '');
        waiting.delete(row);
      }
      return count > 0;
    },
  };
}
