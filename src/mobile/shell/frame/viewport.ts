/*
 * Compares the height that can be seen with the height the window had before typing began, and
 * publishes the difference as styles on the root element and as state in two stores. Viewport,
 * window, focus and native keyboard events all lead to one update function, which measures
 * everything afresh. A keyboard counts as open only while an editable element has focus. The back
 * handler reads the open state from the store and merely takes the focus away; the focus event
 * that follows brings the styles and stores up to date. The returned function must be called to
 * end the tracking.
 */
import { KeyboardPlugin } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { BACK_PRIORITY, registerBackHandler } from './backHandlers';
import { createFocusKeeper } from './focusKeeper';
import { isEditableElement, useKeyboardInsetStore, useKeyboardStore } from './keyboardStores';

/** A shorter loss of height is a browser bar, not a keyboard. */
const KEYBOARD_OPEN_MIN_PX = 120;

/**
 * Answers true when the back press has been used up here. The store is left alone: the blur fires
 * focusout, and the update in the next frame writes the closed state.
 */
function hideKeyboard(): boolean {
  if (!useKeyboardStore.getState().open) return false;
  const focused = document.activeElement;
  if (isEditableElement(focused)) focused.blur();
  return true;
}

/** Keeps the shell as tall as what can be seen, and tells styles and stores about the keyboard. */
export function startViewportTracking(): () => void {
  const root = document.documentElement;
  const viewport = window.visualViewport;
  const keeper = createFocusKeeper();
  // The height without a keyboard. It is frozen while a field has focus, so a window that itself
  // shrinks from 800 to 500 still shows a loss of 300.
  let baseHeight = window.innerHeight;
  let width = window.innerWidth;
  let tallest = window.innerHeight;
  let frame = 0;

  function showOpen(visibleHeight: number, top: number): void {
    root.dataset.kb = 'open';
    root.style.setProperty('--app-h', `${visibleHeight}px`);
    root.style.setProperty('--app-top', `${top}px`);
  }

  function showClosed(top: number): void {
    delete root.dataset.kb;
    root.style.removeProperty('--app-h');
    root.style.removeProperty('--app-top');
    // Undoes any shift of the page that was made to reveal a field, since the shell fills the
    // window again.
    if (window.scrollX || window.scrollY || top) window.scrollTo(0, 0);
  }

  function update(): void {
    const focused = isEditableElement(document.activeElement);
    // Has to be worked out before the new width is stored in the next step.
    const isTurned = window.innerWidth !== width;
    width = window.innerWidth;
    if (!focused || isTurned) baseHeight = window.innerHeight;
    const visibleHeight = viewport?.height ?? window.innerHeight;
    const top = viewport?.offsetTop ?? 0;
    const shrink = Math.max(0, baseHeight - visibleHeight);
    const open = focused && shrink > KEYBOARD_OPEN_MIN_PX;
    if (open) showOpen(visibleHeight, top);
    else showClosed(top);
    if (useKeyboardStore.getState().open !== open) useKeyboardStore.setState({ open });

    tallest = isTurned ? window.innerHeight : Math.max(tallest, window.innerHeight);
    // With 800 as the tallest and 500 visible, an open keyboard gives 300. When closed, the
    // window's own height is compared instead, so a zoomed or shortened visual viewport adds
    // nothing.
    const inset = Math.max(0, Math.round(tallest - (open ? visibleHeight : window.innerHeight)));
    root.style.setProperty('--app-kb-cover', `${inset}px`);
    root.style.setProperty('--app-kb-inset', `calc(${inset}px + var(--sai-bottom))`);

    const stored = useKeyboardInsetStore.getState();
    const heightCache = open ? Math.max(stored.heightCache, Math.round(shrink)) : stored.heightCache;
    // Subscribers are told only when a number has changed, as scroll events can call this many
    // times over.
    if (stored.inset !== inset || stored.heightCache !== heightCache) {
      useKeyboardInsetStore.setState({ inset, heightCache });
    }
    if (focused) keeper.kick();
  }

  // Moving from one field to another fires focusout and then focusin. Waiting a frame and dropping
  // the earlier request gives one update that sees where the focus ended up.
  const updateNextFrame = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(update);
  };

  viewport?.addEventListener('resize', update);
  viewport?.addEventListener('scroll', update);
  window.addEventListener('resize', update);
  document.addEventListener('focusin', updateNextFrame);
  document.addEventListener('focusout', updateNextFrame);
  // A listener that can't be registered becomes undefined, and the browser's own events carry on
  // alone.
  const native = isAndroidShell
    ? (['keyboardDidShow', 'keyboardDidHide'] as const).map((event) =>
        KeyboardPlugin.addListener(event, updateNextFrame).catch(() => undefined),
      )
    : [];
  const removeBack = registerBackHandler(BACK_PRIORITY.keyboard, hideKeyboard);
  update();

  return () => {
    cancelAnimationFrame(frame);
    viewport?.removeEventListener('resize', update);
    viewport?.removeEventListener('scroll', update);
    window.removeEventListener('resize', update);
    document.removeEventListener('focusin', updateNextFrame);
    document.removeEventListener('focusout', updateNextFrame);
    // Registration may still be under way at this point, so each removal waits for its own
    // promise.
    for (const listening of native) void listening.then((listener) => listener?.remove());
    removeBack();
    keeper.dispose();
    root.style.removeProperty('--app-kb-cover');
    root.style.removeProperty('--app-kb-inset');
  };
}
