/*
 * Measures the contacts tab with a long list of friends: how soon it shows them, and how smoothly
 * the page draws while a finger moves along the letter bar. benchContacts creates the friends
 * before signing in, times the tab after several reloads, and then scrubs in the tab that the last
 * round has left open.
 */
import type { Page } from '@playwright/test';
import { signInAsAlice, startLongChat } from '../tests/app/longChat';
import { launchBrowser, median, openPhone, timeToPaint } from './tools/browser';

const FRIENDS = 2000;
const ROUNDS = 5;
const FIRST_CHARS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ陈林周王李张赵孙3';

/** Resolves when the page has loaded its friends and heard their present names. */
const friendsNamed = (page: Page) =>
  page.waitForResponse(
    async (answer) => answer.url().endsWith('/user/find/full') && (await answer.text()).includes(` ${FRIENDS - 1}"`),
  );

/** From the tap on the tab until friends are in a painted frame, in ms. */
const openingTime = (page: Page) =>
  timeToPaint(page, 'click', '[data-testid="friend-row"]', () => page.getByTestId('tab-contacts').tap());

/** Draws a finger down the letters and up again; gives the longest time between two frames, in ms. */
async function scrubbingTime(page: Page): Promise<number> {
  const box = await page.locator('.vq-ixl__bar').boundingBox();
  if (!box) throw new Error('there is no letter bar');
  const cdp = await page.context().newCDPSession(page);
  const slowest = await page.evaluateHandle(() => {
    const found = { ms: 0, last: performance.now() };
    const watch = (now: number) => {
      found.ms = Math.max(found.ms, now - found.last);
      found.last = now;
      requestAnimationFrame(watch);
    };
    // The first frame just sets the starting point, so the wait for it doesn't count as a long
    // frame.
    requestAnimationFrame((now) => {
      found.last = now;
      requestAnimationFrame(watch);
    });
    return found;
  });
  const x = box.x + box.width / 2;
  const steps = 60;
  for (let step = 0; step <= 2 * steps; step += 1) {
    // Step 0 is 4 px below the top of the bar, step 60 is 4 px above its bottom, and step 120 is
    // back at the start.
    const y = box.y + 4 + ((box.height - 8) * (step <= steps ? step : 2 * steps - step)) / steps;
    await cdp.send('Input.dispatchTouchEvent', {
      type: step === 0 ? 'touchStart' : 'touchMove',
      touchPoints: [{ x, y }],
    });
  }
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  return slowest.evaluate(({ ms }) => ms);
}

export async function benchContacts() {
  const platform = await startLongChat({ count: 1 });
  const browser = await launchBrowser();
  try {
    for (let n = 0; n < FRIENDS; n += 1) {
      // The 35 first characters take turns, so 2,000 friends give about 57 to each: friend 0 is
      // "Aa 0" and friend 35 "Aa 35".
      platform.befriend(`${FIRST_CHARS[n % FIRST_CHARS.length]}a ${n}`);
    }
    const page = await openPhone(browser);
    await signInAsAlice(page, platform.url);
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      await page.getByTestId('tab-chats').tap();
      // Returning at the commit lets the next line start listening early; after a wait for the
      // full load the friends' answer could already have passed.
      await page.reload({ waitUntil: 'commit' });
      await friendsNamed(page);
      await page.waitForTimeout(1000);
      times.push(await openingTime(page));
    }
    return [
      { name: `the contacts tab with ${FRIENDS} friends`, value: median(times), limit: 200, unit: 'ms' },
      { name: 'the longest frame under the letter bar', value: await scrubbingTime(page), limit: 50, unit: 'ms' },
    ];
  } finally {
    await browser.close();
    await platform.stop();
  }
}
