/*
 * Scrolls the focused field's container so that the field stays inside the part of the screen that
 * the keyboard leaves free. Focus changes, resizes of the container and outside callers end in
 * kick, which starts or prolongs a single animation-frame loop; each frame measures, corrects the
 * scroll position and checks whether the layout has settled. Corrections start from an anchor, the
 * position last noted for the container, so scroll events that come during the loop must not
 * overwrite it. A touch stops the loop. The document listeners stay until dispose is called.
 */
import { readCssPx } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import { isEditableElement, useKeyboardStore } from './keyboardStores';

/**
 * The loop runs at least this long even when nothing moves yet; after that six unchanged frames
 * end it, or 1500 ms at the latest.
 */
const KEEP_VISIBLE_MIN_MS = 250;
const KEEP_VISIBLE_MAX_MS = 1500;
const KEEP_VISIBLE_STABLE_FRAMES = 6;

interface Box {
  top: number;
  bottom: number;
}

/** What scrolls in a page and in a sheet. */
const SCROLLERS = '.vq-scroll, .vq-panel__body';

const scrollContainerOf = (element: Element | null) => element?.closest<HTMLElement>(SCROLLERS) ?? null;
const boxOf = (element: Element): Box => element.getBoundingClientRect();
const union = (a: Box, b: Box): Box => ({ top: Math.min(a.top, b.top), bottom: Math.max(a.bottom, b.bottom) });

function focusedField(): HTMLElement | null {
  const field = document.activeElement;
  return isEditableElement(field) && field.closest('#vq-shell') ? field : null;
}

function visibleBand(container: HTMLElement): Box {
  const box = boxOf(container);
  const viewport = window.visualViewport;
  const top = viewport?.offsetTop ?? 0;
  return { top: Math.max(box.top, top), bottom: Math.min(box.bottom, top + (viewport?.height ?? window.innerHeight)) };
}

/** The field that the keyboard's "next" key leads to. */
function nextField(field: HTMLElement, container: HTMLElement): Element | undefined {
  if (field.enterKeyHint !== 'next') return undefined;
  const scope = (field as HTMLInputElement).form ?? container;
  const fields = Array.from(scope.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')).filter(
    (other) => !other.disabled && other.type !== 'hidden' && other.getClientRects().length > 0,
  );
  // Past the last field this is undefined, and the field then counts alone.
  return fields[fields.indexOf(field as HTMLInputElement) + 1];
}

/** What has to stay in view: the field, and the next one too when both fit. */
function targetBox(field: HTMLElement, container: HTMLElement, band: Box, margin: number): Box {
  const target = boxOf(field.closest('[data-focus-ring="container"]') ?? field);
  const next = nextField(field, container);
  if (!next) return target;
  const both = union(target, boxOf(next));
  // With a margin of 16, fields that span 120 px together need a band of 152.
  return both.bottom - both.top + 2 * margin <= band.bottom - band.top ? both : target;
}

/**
 * The scroll position at which the target lies in the band. It is worked out from the position the user
 * left the page at, so that every frame comes to the same answer.
 */
export function keepVisiblePosition(target: Box, band: Box, margin: number, scrollTop: number, anchor: number): number {
  // The target was measured at scrollTop; adding the shift gives its place at the anchor. With
  // anchor 100, scrollTop 300, bottom 400, margin 16 and a band ending at 450, below is 166 and
  // the result 266; measured again at 266, the bottom is 434 and the result 266 once more.
  const shift = scrollTop - anchor;
  const below = target.bottom + shift + margin - band.bottom;
  // The lower edge goes first: a target taller than the band shows its end.
  if (below > 0) return anchor + below;
  const above = band.top - (target.top + shift - margin);
  return above > 0 ? anchor - above : anchor;
}

/** Keeps the focused field in view while the keyboard moves. */
export function createFocusKeeper() {
  const anchors = new WeakMap<HTMLElement, number>();
  let touching = false;
  let frame = 0;
  let minEnd = 0;
  let maxEnd = 0;
  let stableFrames = 0;
  let signature = '';
  let observed: HTMLElement | null = null;
  const sizes = new ResizeObserver(() => kick());

  const stopLoop = () => {
    cancelAnimationFrame(frame);
    // Zero also tells kick and the listeners that no loop runs.
    frame = 0;
  };

  function adjust(field: HTMLElement, container: HTMLElement): void {
    if (!useKeyboardStore.getState().open) return;
    const margin = readCssPx('--vrel-space-md') ?? 0;
    const band = visibleBand(container);
    const target = targetBox(field, container, band, margin);
    const { scrollTop, scrollHeight, clientHeight } = container;
    const wanted = keepVisiblePosition(target, band, margin, scrollTop, anchors.get(container) ?? scrollTop);
    const position = clamp(wanted, 0, scrollHeight - clientHeight);
    if (Math.abs(position - scrollTop) > 0.5) container.scrollTop = position;
  }

  function step(): void {
    const field = focusedField();
    const container = scrollContainerOf(field);
    if (!field || !container) {
      stopLoop();
      return;
    }
    adjust(field, container);
    const viewport = window.visualViewport;
    // Read after adjust, so that a correction counts as movement and resets the number of stable
    // frames.
    const current = [
      window.innerHeight,
      viewport?.height,
      viewport?.offsetTop,
      container.clientHeight,
      Math.round(container.scrollTop),
    ].join();
    stableFrames = current === signature ? stableFrames + 1 : 0;
    signature = current;
    const now = performance.now();
    if (now > maxEnd || (stableFrames >= KEEP_VISIBLE_STABLE_FRAMES && now > minEnd)) stopLoop();
    else frame = requestAnimationFrame(step);
  }

  function kick(): void {
    const container = scrollContainerOf(focusedField());
    if (container !== observed) {
      if (observed) sizes.unobserve(observed);
      if (container) sizes.observe(container);
      observed = container;
    }
    // The observer has moved along by now even during a touch; only the loop waits.
    if (!container || touching) return;
    const now = performance.now();
    minEnd = now + KEEP_VISIBLE_MIN_MS;
    maxEnd = now + KEEP_VISIBLE_MAX_MS;
    stableFrames = 0;
    if (!frame) frame = requestAnimationFrame(step);
  }

  const onScroll = ({ target }: Event) => {
    if (!(target instanceof HTMLElement) || !target.matches(SCROLLERS)) return;
    // While the loop runs without a touch, a scroll counts as its own and leaves the anchor alone.
    if (!frame || touching) anchors.set(target, target.scrollTop);
  };
  const onFocusIn = ({ target }: Event) => {
    const container = scrollContainerOf(target as Element);
    // With the keyboard open, going from field to field keeps the earlier anchor.
    if (container && isEditableElement(target as Element) && !useKeyboardStore.getState().open && !frame) {
      anchors.set(container, container.scrollTop);
    }
    kick();
  };
  const onTouchStart = () => {
    touching = true;
    stopLoop();
  };
  const onTouchEnd = () => {
    touching = false;
  };

  const listeners = [
    ['scroll', onScroll],
    ['focusin', onFocusIn],
    ['touchstart', onTouchStart],
    ['touchend', onTouchEnd],
    ['touchcancel', onTouchEnd],
  ] as const;
  for (const [type, listener] of listeners) {
    // Scroll events don't bubble from an element; only the capture phase brings them to the
    // document.
    document.addEventListener(type, listener, { capture: true, passive: true });
  }

  return {
    kick,
    dispose() {
      stopLoop();
      sizes.disconnect();
      for (const [type, listener] of listeners) document.removeEventListener(type, listener, { capture: true });
    },
  };
}
