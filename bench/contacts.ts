import { chromium, type Page } from '@playwright/test';
import { ALICE, signInAsAlice, startLongChat } from '../tests/app/longChat';

const FRIENDS = 2000;
const ROUNDS = 5;
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, deviceScaleFactor: 2 };
const FIRST_CHARS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ陈林周王李张赵孙3';

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/** From the tap on the tab until friends are in a painted frame, in ms. */
async function openingTime(page: Page): Promise<number> {
  const opened = await page.evaluateHandle(() => {
    const found = { ms: 0 };
    const wait = (tappedAt: number) => {
      const row = document.querySelector('[data-testid="friend-row"]');
      if (!row?.checkVisibility({ visibilityProperty: true })) return void requestAnimationFrame(() => wait(tappedAt));
      requestAnimationFrame(() => {
        setTimeout(() => {
          found.ms = performance.now() - tappedAt;
        });
      });
    };
    addEventListener('click', (tap) => wait(tap.timeStamp), { capture: true, once: true });
    return found;
  });
  await page.getByTestId('tab-contacts').tap();
  await page.waitForFunction((found) => found.ms > 0, opened);
  return opened.evaluate(({ ms }) => ms);
}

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
    requestAnimationFrame((now) => {
      found.last = now;
      requestAnimationFrame(watch);
    });
    return found;
  });
  const x = box.x + box.width / 2;
  const steps = 60;
  for (let step = 0; step <= 2 * steps; step += 1) {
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
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM_PATH || undefined,
    args: ['--no-sandbox', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
  });
  try {
    for (let n = 0; n < FRIENDS; n += 1) {
      const userID = `friend${n}`;
      platform.im.putUser({ userID, nickname: `${FIRST_CHARS[n % FIRST_CHARS.length]}a ${n}`, faceURL: '' });
      platform.im.befriend(userID, ALICE);
    }
    const page = await (await browser.newContext(PHONE)).newPage();
    // what the compiler puts around functions that are sent into the page
    await page.addInitScript('globalThis.__name = (value) => value');
    await signInAsAlice(page, platform.url);
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      await page.getByTestId('tab-chats').tap();
      await page.reload();
      await page.getByTestId('conversation-row').first().waitFor();
      await page.waitForTimeout(3000);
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
