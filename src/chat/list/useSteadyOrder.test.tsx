// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';
import { useSteadyOrder } from './steadyOrder';

// The hook releases the order by timeouts, so the tests move the clock themselves; the real one is
// put back after each test.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const listOf = (names: string) => names.split('').map((conversationID) => ({ conversationID }) as ImConversation);

/**
 * The scroller must hang in the document, because the hook listens there for the finger being
 * lifted. `change` passes new records in a new order, as a store update would.
 */
function showChats(names: string) {
  const scroller = document.body.appendChild(document.createElement('div'));
  const { result, rerender } = renderHook((list: ImConversation[]) => useSteadyOrder(list, scroller), {
    initialProps: listOf(names),
  });
  const fire = (type: string) => act(() => void scroller.dispatchEvent(new Event(type, { bubbles: true })));
  return {
    scroller,
    fire,
    change: (next: string) => rerender(listOf(next)),
    wait: (ms: number) => act(() => vi.advanceTimersByTime(ms)),
    shown: () => result.current.map(({ conversationID }) => conversationID).join(''),
  };
}

test('no chat moves while a finger is down', () => {
  const chats = showChats('abc');
  // Lets time pass before the first touch, with no hold running.
  chats.wait(1000);
  chats.fire('pointerdown');
  chats.change('cab');
  chats.wait(3000);
  expect(chats.shown()).toBe('abc');
  chats.fire('pointerup');
  // Without a scroll before it, the release waits just the 100 ms in which the click of the tap
  // may come.
  chats.wait(100);
  expect(chats.shown()).toBe('cab');
});

test('after scrolling there is time to choose, and beside open buttons too, but not for ever', () => {
  const chats = showChats('abc');
  chats.fire('scroll');
  chats.change('bac');
  // The scroll holds the order for 1000 ms: at 900 it still stands, at 1100 the new one is shown.
  chats.wait(900);
  expect(chats.shown()).toBe('abc');
  chats.wait(200);
  expect(chats.shown()).toBe('bac');

  chats.wait(300);
  chats.fire('pointerdown');
  // Stands for a row swiped open; the hook looks for this element whenever it is about to release.
  chats.scroller.innerHTML = '<div data-vq-role="swipe" data-open="true"></div>';
  chats.fire('pointerup');
  chats.change('cba');
  // While the row is open the release is tried again every 100 ms. After 4000 ms the order still
  // holds; at 5000 ms from the lift the limit ends it, although the row is still open.
  chats.wait(4000);
  expect(chats.shown()).toBe('bac');
  chats.wait(1500);
  expect(chats.shown()).toBe('cba');
});
