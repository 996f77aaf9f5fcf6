import type { Page } from '@playwright/test';

interface Point {
  x: number;
  y: number;
}

/** Moves a finger over the screen in steps and lifts it, after it has rested as long as asked. */
export async function drag(page: Page, from: Point, [dx, dy]: [number, number], { steps = 8, restMs = 0 } = {}) {
  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[] = []) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  const at = (step: number) => ({ x: from.x + (dx * step) / steps, y: from.y + (dy * step) / steps });
  // together: on a busy machine a finger that waits in between presses long
  await Promise.all([touch('touchStart', [from]), touch('touchMove', [at(1)])]);
  for (let step = 2; step <= steps; step += 1) await touch('touchMove', [at(step)]);
  if (restMs) await page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), restMs);
  await touch('touchEnd');
  await finger.detach();
}
