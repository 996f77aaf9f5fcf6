const FOCUSABLE = 'button, a[href], input, textarea, select, [tabindex]:not([tabindex="-1"])';

let lastPressed: Element | null = null;

if (typeof document !== 'undefined') {
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      lastPressed = target instanceof Element ? target.closest(FOCUSABLE) : null;
    },
    true,
  );
}

/** What a new layer gives the focus back to: the focused element, or the one pressed last (a tap does not focus a button everywhere). */
export function currentFocusOwner(): Element | null {
  if (typeof document === 'undefined') return null;
  const { activeElement, body } = document;
  if (activeElement && activeElement !== body) return activeElement;
  return lastPressed?.isConnected ? lastPressed : null;
}
