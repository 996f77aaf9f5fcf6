// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';

test('in older browsers whoever touches the page has left the picker, but not with half of a double tap', async () => {
  vi.useFakeTimers();
  // they lack it, too
  Reflect.deleteProperty(URLSearchParams.prototype, 'size');
  const { pickFiles } = await import('./pickMedia');
  const { isReloadHeld } = await import('@/store/reloadHold');
  const touch = () => window.dispatchEvent(new Event('pointerdown'));

  void pickFiles({ accept: 'image/*' });
  touch();
  expect(isReloadHeld(), 'while the picker opens').toBe(true);
  vi.advanceTimersByTime(2000);
  expect(isReloadHeld(), 'while it is open').toBe(true);
  touch();
  expect(isReloadHeld(), 'back on the page').toBe(false);
});
