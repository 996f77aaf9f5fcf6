// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { handleBack } from './backHandlers';
import { keepVisiblePosition } from './focusKeeper';
import { dismissKeyboardWithin, useKeyboardInsetStore, useKeyboardStore } from './keyboardStores';
import { startViewportTracking } from './viewport';

/**
 * Stands in for window.visualViewport. All tests share this one object, so its height has to be
 * put back before each of them.
 */
const viewport = Object.assign(new EventTarget(), { height: 800, offsetTop: 0 });
const root = document.documentElement;
let stop = () => {};

/** The phone's keyboard covers this much of the window. */
function cover(px: number): void {
  viewport.height = window.innerHeight - px;
  viewport.dispatchEvent(new Event('resize'));
}
/**
 * Turns the phone with no keyboard showing. The changed innerWidth is what update() recognises as
 * a turn, and the event goes to the window, not to the viewport.
 */
function turnPhone(width: number, height: number): void {
  Object.assign(window, { innerWidth: width, innerHeight: height });
  viewport.height = height;
  window.dispatchEvent(new Event('resize'));
}
const field = () => document.querySelector<HTMLElement>('input');

beforeEach(() => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  vi.stubGlobal('visualViewport', viewport);
  vi.spyOn(window, 'scrollTo').mockReturnValue();
  document.body.innerHTML = '<div id="vq-shell"><div class="vq-scroll"><input /></div><p></p></div>';
  // The sizes must be set before tracking starts, because startViewportTracking reads them once as
  // its first base height, width and tallest height. An earlier test may have left the phone
  // turned.
  Object.assign(window, { innerWidth: 400, innerHeight: 800 });
  viewport.height = 800;
  stop = startViewportTracking();
});
afterEach(() => {
  // Takes the listeners off the shared viewport; otherwise the tracking of a finished test would
  // answer the next test's events too.
  stop();
  vi.unstubAllGlobals();
});

test('the shell shrinks to what the keyboard leaves, and back hides the keyboard', () => {
  field()?.focus();
  // 800 - 700 is a loss of 100, which is not above the limit of 120, so this still counts as
  // closed.
  cover(100);
  expect([useKeyboardStore.getState().open, root.dataset.kb]).toEqual([false, undefined]);
  cover(300);
  expect(useKeyboardStore.getState().open).toBe(true);
  expect([root.dataset.kb, root.style.getPropertyValue('--app-h')]).toEqual(['open', '500px']);
  expect(useKeyboardInsetStore.getState()).toEqual({ inset: 300, heightCache: 300 });
  expect(dismissKeyboardWithin(document.querySelector('p'))).toBe(false);

  expect(handleBack()).toBe(true);
  expect(document.activeElement).toBe(document.body);
  // The height is short by 300 again, but the blur has left no field focused, and without focus no
  // loss of height counts as a keyboard.
  cover(300);
  expect([useKeyboardStore.getState().open, root.dataset.kb]).toEqual([false, undefined]);
  expect(handleBack()).toBe(false);
});

test('a turned phone starts from its new height', () => {
  turnPhone(800, 400);
  // The turn replaces the tallest height with 400. Had 800 been kept, the inset would be 400 with
  // no keyboard there.
  expect(useKeyboardInsetStore.getState().inset).toBe(0);
});

test('a phone that is turned while somebody types keeps the shell above the keyboard', () => {
  turnPhone(800, 400);
  field()?.focus();
  cover(200);
  expect(root.style.getPropertyValue('--app-h')).toBe('200px');
  // The field keeps its focus here. The turn alone must move the base height to 800, or the 500
  // visible next would exceed a base of 400 and read as closed.
  turnPhone(400, 800);
  cover(300);
  expect(root.style.getPropertyValue('--app-h')).toBe('500px');
  turnPhone(800, 400);
  cover(200);
  // The inset follows the present keyboard, while the cache keeps the largest loss seen: 200, 300,
  // 200 leaves 300.
  expect(useKeyboardInsetStore.getState()).toEqual({ inset: 200, heightCache: 300 });
});

const band = { top: 100, bottom: 500 };
// With a margin of 12 the band of 100 to 500 leaves 112 to 488. A bottom at 650 is 162 too low, so
// the position goes from 0 to 162; a top at 50 is 62 too high, so 200 becomes 138.
test.each([
  ['a field in view stays where the user left it', { top: 200, bottom: 250 }, 40, 40, 40],
  ['a field under the keyboard comes up with its margin', { top: 600, bottom: 650 }, 0, 0, 162],
  ['the answer is the same when that has been done', { top: 438, bottom: 488 }, 162, 0, 162],
  ['a field above the band comes down', { top: 50, bottom: 90 }, 200, 200, 138],
])('%s', (_, target, scrollTop, anchor, expected) => {
  expect(keepVisiblePosition(target, band, 12, scrollTop, anchor)).toBe(expected);
});
