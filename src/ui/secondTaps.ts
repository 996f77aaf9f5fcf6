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

const PAGE = '[data-vq-role="page"]';
/** What lies over the pages; the small window of a call leads to the whole one. */
const LAYERS = '.vq-overlay, .vq-fslayer, .vq-viewer-root, .vq-call-dock';
const SCREENS = `${PAGE}, ${LAYERS}`;
const DANGERS = '.vq-btn--danger, [data-danger="true"]';
/** Whoever has answered on a page goes on at once. */
const DECISIONS = `[role="alertdialog"], .vq-call-dock, :is(${LAYERS}) :is(${DANGERS})`;
/** People go on at once with the PIN, and with the next question. */
const NEXT_STEPS = '.vq-pad, [role="alertdialog"]';
/** People close page after page. */
const BACK = `${PAGE} .vq-topbar > .vq-iconbtn`;
const MOVING_PAGE = `${PAGE}[data-anim]`;

const deadPlaces = new Set<Place>();

/** Nothing at this place answers a tap for a while. */
export function ignoreTapsAt(place: Place, ms: number): void {
  deadPlaces.add(place);
  setTimeout(() => deadPlaces.delete(place), ms);
}

/** What lies under a finger. */
function spotOf(element: Element) {
  const screen = element.closest(SCREENS);
  return {
    screen,
    isInLayer: screen?.matches(LAYERS) === true,
    danger: element.closest(DANGERS),
    isDecision: element.closest(DECISIONS) !== null,
    isNextStep: element.closest(NEXT_STEPS) !== null,
    isBack: element.closest(BACK) !== null,
  };
}
type Spot = ReturnType<typeof spotOf>;

/** How long a tap may be half of a double tap that began at the same place, on what lay there then. */
function doubleTapMs(first: Spot, second: Spot): number {
  const isOnNextScreen = second.screen !== first.screen && !(second.isBack && first.isBack);
  if (isOnNextScreen && document.querySelector(MOVING_PAGE)) return Number.POSITIVE_INFINITY;
  // a page may have moved on by itself, to what it has loaded or found
  const hasComeThere = isOnNextScreen || (second.danger !== first.danger && !second.isInLayer);
  if (second.danger && hasComeThere) return LATE_TAP_MS;
  if (!isOnNextScreen) return 0;
  if (first.isDecision && !second.isNextStep) return LATE_TAP_MS;
  // from page to page people who know the way are quick
  return first.isInLayer || second.isInLayer ? DOUBLE_TAP_MS : 0;
}

/**
 * A tap is meant for the screen on which the finger came down. And half of a double tap is no answer to the screen that
 * the other half has opened, nor does it reach the one below that it has closed. Taps at another place always count.
 */
export function ignoreSecondTaps(): () => void {
  let last = { x: Number.NaN, y: Number.NaN, at: 0, spot: spotOf(document.body) };
  /** where the finger came down; nothing beside all screens: while a page slides in, the tap is meant for that page */
  let begun: Spot | undefined;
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
    const isSecondHalf = isNear(last) && at - last.at < doubleTapMs(last.spot, reached);
    const isIgnored = isSecondHalf || [...deadPlaces].some(isNear);
    if (isIgnored || reached.screen !== spot.screen) {
      event.stopPropagation();
      // links and boxes to tick answer by themselves
      event.preventDefault();
    }
    // a layer that is closing does not react: whoever tries again is not held up
    if (!isIgnored && !spot.screen?.hasAttribute('data-closing')) last = { x, y, at, spot };
  };
  document.addEventListener('pointerdown', onPointerDown, true);
  document.addEventListener('click', onClick, true);
  return () => {
    document.removeEventListener('pointerdown', onPointerDown, true);
    document.removeEventListener('click', onClick, true);
  };
}
