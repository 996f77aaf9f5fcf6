interface BarColors {
  top: string;
  bottom: string;
}

/**
 * Tells whether the content fills the scroller, and lets the colour below the page follow.
 * "rows": the page's ground and the lower system bar become that of the rows; "cards": a fade at the foot.
 */
export function useBottomFill(
  _scroller: HTMLElement | null,
  _mode: 'rows' | 'cards',
  _bars: BarColors,
  _content?: HTMLElement | null,
): boolean {
  return false;
}
