const MOVE_SLOP_PX = 8;
const SCROLL_KEYS = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' ']);

/** Calls back when a person scrolls the element, by wheel, finger or key; gives the function that stops it. */
export function watchUserScroll(element: HTMLElement, onScroll: () => void): () => void {
  const watching = new AbortController();
  const passive = { passive: true, signal: watching.signal };
  let touchY: number | undefined;
  const forget = () => {
    touchY = undefined;
  };
  element.addEventListener(
    'wheel',
    ({ deltaX, deltaY }) => {
      if (deltaX || deltaY) onScroll();
    },
    passive,
  );
  element.addEventListener(
    'touchstart',
    (event) => {
      touchY = event.touches[0]?.clientY;
    },
    passive,
  );
  element.addEventListener(
    'touchmove',
    (event) => {
      const y = event.touches[0]?.clientY;
      if (touchY === undefined || y === undefined || Math.abs(y - touchY) <= MOVE_SLOP_PX) return;
      forget();
      onScroll();
    },
    passive,
  );
  element.addEventListener('touchend', forget, passive);
  element.addEventListener('touchcancel', forget, passive);
  element.addEventListener(
    'keydown',
    ({ key, isComposing }) => {
      if (!isComposing && SCROLL_KEYS.has(key)) onScroll();
    },
    { signal: watching.signal },
  );
  return () => watching.abort();
}
