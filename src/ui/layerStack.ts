import { BACK_PRIORITY, registerBackHandler } from '@/mobile/shell/frame/backHandlers';
import { isReachedByKeyboard } from '@/mobile/shell/frame/keyboardStores';

interface OpenLayer {
  element: HTMLElement;
  dismiss: () => void;
  /** ":self", a selector inside the layer, or absent for its first control */
  autoFocus?: string;
  /** where focus returns to */
  opener?: Element | null;
  /** the last thing in it that had the focus */
  lastFocused?: Element;
}

const FOCUS_CANDIDATES = [
  'button:not(:disabled)',
  '[href]',
  'input:not(:disabled)',
  'textarea:not(:disabled)',
  'select:not(:disabled)',
  '[tabindex]:not([tabindex="-1"])',
].join(',');

/** The open modal layers as they are drawn, the top one last. */
const openLayers: OpenLayer[] = [];
const inertElements = new Set<Element>();
/** What opened each layer, also those that are closed. */
const openers = new WeakMap<Element, Element>();
let stopListening = () => {};

/** The layers that wait, as they are, below each thing that has taken the whole screen. */
const covers = new Set<{ layers: Set<OpenLayer>; takesNew: boolean }>();

const isCovered = (layer: OpenLayer) => [...covers].some(({ layers }) => layers.has(layer));

const markCovered = (layer: OpenLayer) =>
  layer.element.closest('.vq-overlay')?.toggleAttribute('data-covered', isCovered(layer));

const topLayer = () => openLayers.findLast((layer) => !isCovered(layer));

/** Whether a layer can be reached now. */
export const isLayerReachable = (): boolean => topLayer() !== undefined;

/** Whether an element lies in the layer that can be reached now. */
export const isInTopLayer = (element: Element | null): boolean => topLayer()?.element.contains(element) === true;

const isDrawnAbove = (a: Element, b: Element) =>
  Boolean(b.compareDocumentPosition(a) & Node.DOCUMENT_POSITION_FOLLOWING);

const focusOn = (element: Element | null | undefined) =>
  element instanceof HTMLElement || element instanceof SVGElement ? element.focus({ preventScroll: true }) : undefined;

function focusInto({ element, autoFocus, lastFocused }: OpenLayer) {
  // Whoever comes back to a layer types on: that must not end up in another field, such as that of an amount.
  focusOn(lastFocused);
  if (lastFocused && document.activeElement === lastFocused) return;
  const wanted = autoFocus && autoFocus !== ':self' ? element.querySelector(autoFocus) : null;
  focusOn(autoFocus === ':self' ? element : (wanted ?? element.querySelector(FOCUS_CANDIDATES) ?? element));
}

/** Only the top layer, and the toasts, can be reached; and no page below what has taken the whole screen. */
function syncInert() {
  const top = topLayer()?.element;
  const outside = new Set<Element>();
  const shell = top?.closest('#vq-shell, .vq-shell');
  for (const child of shell?.children ?? []) {
    const isOverlayRoot = child.id === 'vq-overlay-root';
    const candidates = isOverlayRoot ? child.children : [child];
    for (const element of candidates) {
      if (!element.contains(top ?? null) && !element.classList.contains('vq-toasts')) outside.add(element);
    }
  }
  if (covers.size > 0) for (const pages of document.querySelectorAll('.vq-stack')) outside.add(pages);
  for (const element of outside) element.toggleAttribute('inert', true);
  for (const element of inertElements) if (!outside.has(element)) element.removeAttribute('inert');
  inertElements.clear();
  for (const element of outside) inertElements.add(element);
}

function listen() {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing || event.keyCode === 229) return;
    event.preventDefault();
    topLayer()?.dismiss();
  };
  const onFocusIn = ({ target }: FocusEvent) => {
    const top = topLayer();
    if (target instanceof Element && top?.element.contains(target)) top.lastFocused = target;
  };
  document.addEventListener('keydown', onKeyDown);
  document.addEventListener('focusin', onFocusIn);
  return () => {
    document.removeEventListener('keydown', onKeyDown);
    document.removeEventListener('focusin', onFocusIn);
  };
}

/** An opener that stood in a layer which is closed itself has gone with it: what opened that one takes its place. */
function standingOpener(opener: Element | null | undefined): Element | undefined {
  const home = opener?.closest('[role="dialog"], [role="alertdialog"]');
  if (!home || openLayers.some(({ element }) => element === home)) return opener?.isConnected ? opener : undefined;
  return standingOpener(openers.get(home));
}

/** Unless the user has moved on, focus goes back to what opened the layer, or to the layer that is now on top. */
function returnFocus({ element, opener: firstOpener }: OpenLayer) {
  const { activeElement, body } = document;
  if (activeElement && activeElement !== body && !element.contains(activeElement)) return;
  const opener = standingOpener(firstOpener);
  if (opener && !opener.closest('[inert]')) {
    focusOn(opener);
    return;
  }
  const next = topLayer();
  if (next) focusInto(next);
}

/** Opens a modal layer; the result closes it and gives the focus back. */
export function openLayer(layer: OpenLayer): () => void {
  if (layer.opener) openers.set(layer.element, layer.opener);
  if (!openLayers.length) stopListening = listen();
  const above = openLayers.findIndex((other) => isDrawnAbove(other.element, layer.element));
  openLayers.splice(above < 0 ? openLayers.length : above, 0, layer);
  const stopBack = registerBackHandler(BACK_PRIORITY.overlay, () => {
    const top = topLayer();
    // a layer that stays open has handled the back all the same: what lies below it is out of reach
    top?.dismiss();
    return top !== undefined;
  });
  if (layer.element.getAttribute('role') !== 'alertdialog') {
    for (const { layers, takesNew } of covers) if (takesNew) layers.add(layer);
    markCovered(layer);
  }
  syncInert();
  if (topLayer() === layer) focusInto(layer);

  return () => {
    openLayers.splice(openLayers.indexOf(layer), 1);
    for (const { layers } of covers) layers.delete(layer);
    stopBack();
    syncInert();
    if (!openLayers.length) stopListening();
    // React puts the focus back where it was before a change of the page: this comes after it.
    queueMicrotask(() => returnFocus(layer));
  };
}

/**
 * Sets the layers aside, with all that was typed into them, until the result brings them back. With `takesNew` those
 * that open meanwhile wait too, such as the preview of a photo that was being picked; only questions are asked all the
 * same.
 */
export function coverLayers({ takesNew = false } = {}): () => void {
  const cover = { layers: new Set(openLayers), takesNew };
  covers.add(cover);
  const { activeElement } = document;
  const control = isReachedByKeyboard(activeElement) ? activeElement : null;
  for (const layer of openLayers) markCovered(layer);
  syncInert();

  return () => {
    covers.delete(cover);
    for (const layer of openLayers) markCovered(layer);
    syncInert();
    const top = topLayer();
    if (top && cover.layers.has(top)) focusInto(top);
    queueMicrotask(() => {
      const isFree = () => document.activeElement === document.body;
      if (isFree()) focusOn(control);
      // a page may have opened meanwhile
      if (isFree()) focusOn([...document.querySelectorAll('.vq-stack .vq-page[data-visible="true"]')].at(-1));
    });
  };
}
