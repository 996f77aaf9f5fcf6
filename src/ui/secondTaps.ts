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

/** Pages and what lies over them; the small window of a call leads to the whole one. */
const SCREENS = '[data-vq-role="page"], .vq-overlay, .vq-fslayer, .vq-viewer-root, .vq-call-dock';
const DANGERS = '.vq-btn--danger, [data-danger="true"]';
const DECISIONS = `[role="alertdialog"], ${DANGERS}`;
/** People go on at once with the PIN, and with the next question. */
const NEXT_STEPS = '.vq-pad, [role="alertdialog"]';
/** People close page after page. */
const BACK = '[data-vq-role="page"] .vq-topbar > .vq-iconbtn';
const MOVING_PAGE = '[data-vq-role="page"][data-anim]';

const deadPlaces = new Set<Place>();

/** Nothing at this place answers a tap for a while. */
export function ignoreTapsAt(place: Place, ms: number): void {
  deadPlaces.add(place);
  setTimeout(() => deadPlaces.delete(place), ms);
}

/** What lies under a finger. */
const spotOf = (element: Element) => ({
  screen: element.closest(SCREENS),
  isDecision: element.closest(DECISIONS) !== null,
  isBack: element.closest(BACK) !== null,
});

/**
 * A tap is meant for the screen on which the finger came down. And half of a double tap is no answer to the screen that
 * the other half has opened, nor does it reach the one below that it has closed. Taps at another place always count.
 */
export function ignoreSecondTaps(): () => void {
  let last = { x: Number.NaN, y: Number.NaN, at: 0, ...spotOf(document.body) };
  /** where the finger came down; beside all screens while a page slides in, which it is meant for */
  let begun: ReturnType<typeof spotOf> | undefined;
  const onPointerDown = ({ target }: PointerEvent) => {
    const spot = target instanceof Element ? spotOf(target) : undefined;
    begun = spot?.screen ? spot : undefined;
  };
  const onClick = (event: MouseEvent) => {
    const { target, detail, clientX: x, clientY: y, timeStamp: at } = event;
    // a click by keyboard or screen reader has no count
    if (detail === 0 || !(target instanceof Element)) return;
    const reached = spotOf(target);
    const spot = begun ?? reached;
    begun = undefined;
    const isNear = (place: Place) => Math.hypot(place.x - x, place.y - y) < NEAR_PX;
    const mayBeLate = target.closest(DANGERS) || (last.isDecision && !target.closest(NEXT_STEPS));
    const isSoon = at - last.at < (mayBeLate ? LATE_TAP_MS : DOUBLE_TAP_MS) || document.querySelector(MOVING_PAGE);
    const isOnNextScreen = reached.screen !== last.screen && !(reached.isBack && last.isBack);
    const isIgnored = (isOnNextScreen && isSoon && isNear(last)) || [...deadPlaces].some(isNear);
    if (isIgnored || reached.screen !== spot.screen) {
      event.stopPropagation();
      // links and boxes to tick answer by themselves
      event.preventDefault();
    }
    // a layer that is closing does not react: whoever tries again is not held up
    if (!isIgnored && !spot.screen?.hasAttribute('data-closing')) last = { x, y, at, ...spot };
  };
  document.addEventListener('pointerdown', onPointerDown, true);
  document.addEventListener('click', onClick, true);
  return () => {
    document.removeEventListener('pointerdown', onPointerDown, true);
    document.removeEventListener('click', onClick, true);
  };
}
