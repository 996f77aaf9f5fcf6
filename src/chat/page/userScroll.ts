const MOVE_SLOP_PX = 8;
const SCROLL_KEYS = new Set(['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' ']);
const REST_AFTER_MS = 140;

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

/**
 * Tells when the element is held, by a finger that lies on it or because it moves, and when it rests again. Gives the
 * function that stops it.
 */
export function watchHold(element: HTMLElement, onChange: (isHeld: boolean) => void): () => void {
  const watching = new AbortController();
  const passive = { passive: true, signal: watching.signal };
  let isTouched = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const rest = () => {
    clearTimeout(timer);
    if (!isTouched) onChange(false);
  };
  const hold = () => {
    onChange(true);
    clearTimeout(timer);
    timer = setTimeout(rest, REST_AFTER_MS);
  };
  const onTouch = ({ touches }: TouchEvent) => {
    isTouched = touches.length > 0;
    hold();
  };
  const onTouchStart = (event: TouchEvent) => {
    onTouch(event);
    // The row under the finger hears of its end also when it has been deleted by then, the window also when a menu
    // that the press has opened keeps it from everybody else.
    for (const type of ['touchend', 'touchcancel']) {
      for (const hearer of [event.target, window]) {
        hearer?.addEventListener(type, onTouch as EventListener, { ...passive, capture: true, once: true });
      }
    }
  };
  element.addEventListener('touchstart', onTouchStart, passive);
  element.addEventListener('scroll', hold, passive);
  element.addEventListener('scrollend', rest, passive);
  return () => {
    clearTimeout(timer);
    watching.abort();
  };
}
