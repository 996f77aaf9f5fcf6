interface Place {
  x: number;
  y: number;
}

/** Taps that are nearer to each other may be halves of a double tap. */
const NEAR_PX = 40;
/** Whoever knows the app may mean what has come under their finger, soon after that. */
const DOUBLE_TAP_MS = 400;
/** Some people's second tap comes late, where it would do harm. */
const LATE_TAP_MS = 1500;

const LAYERS = '.vq-overlay, .vq-fslayer';
const DANGERS = '.vq-btn--danger, [data-danger="true"]';
const DECISIONS = `[role="alertdialog"], ${DANGERS}`;
/** People go on at once with the PIN, and with the next question. */
const NEXT_STEPS = '.vq-pad, [role="alertdialog"]';

const deadPlaces = new Set<Place>();

/** Nothing at this place answers a tap for a while. */
export function ignoreTapsAt(place: Place, ms: number): void {
  deadPlaces.add(place);
  setTimeout(() => deadPlaces.delete(place), ms);
}

/**
 * Half of a double tap is no answer to the layer that the other half has opened, nor does it reach what lies below the
 * one that it has closed. Taps at another place always count.
 */
export function ignoreSecondTaps(): () => void {
  let last = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY, layer: null as Element | null, isDecision: false };
  /** Some buttons answer before the click, which then lands in the layer that they have opened. */
  let pressed: EventTarget | null = null;
  const onPointerDown = (event: PointerEvent) => {
    pressed = event.target;
  };
  const onClick = (event: MouseEvent) => {
    const { detail, clientX: x, clientY: y, timeStamp: at } = event;
    // a click by keyboard or screen reader has no count
    if (detail === 0) return;
    const target = pressed ?? event.target;
    pressed = null;
    if (!(target instanceof Element)) return;
    const isNear = (place: Place) => Math.hypot(place.x - x, place.y - y) < NEAR_PX;
    const isIn = (places: string) => target.closest(places) !== null;
    const layer = target.closest(LAYERS);
    const mayBeLate = isIn(DANGERS) || (last.isDecision && !isIn(NEXT_STEPS));
    const isSecondHalf = layer !== last.layer && at - last.at < (mayBeLate ? LATE_TAP_MS : DOUBLE_TAP_MS);
    if ((isSecondHalf && isNear(last)) || [...deadPlaces].some(isNear)) {
      event.stopPropagation();
      // links and boxes to tick answer by themselves
      event.preventDefault();
    } else {
      last = { x, y, at, layer, isDecision: isIn(DECISIONS) };
    }
  };
  document.addEventListener('pointerdown', onPointerDown, true);
  document.addEventListener('click', onClick, true);
  return () => {
    document.removeEventListener('pointerdown', onPointerDown, true);
    document.removeEventListener('click', onClick, true);
  };
}
