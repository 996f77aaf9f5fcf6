import { type Browser, chromium } from '@playwright/test';
import { DEMO_PASSWORD, startTestPlatform } from '../tests/app/platform';

const ROUNDS = 5;
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, deviceScaleFactor: 2 };

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/** On a phone that never held the account: from Enter behind the password until chats are in a painted frame, in ms. */
async function signInTime(browser: Browser, url: string): Promise<number> {
  const context = await browser.newContext(PHONE);
  const page = await context.newPage();
  // what the compiler puts around functions that are sent into the page
  await page.addInitScript('globalThis.__name = (value) => value');
  await page.goto(url);
  await page.getByTestId('login-account').fill('alice');
  await page.getByTestId('login-password').fill(DEMO_PASSWORD);
  // as long as the password takes to type
  await page.waitForTimeout(1000);
  const shown = await page.evaluateHandle(() => {
    const found = { ms: 0 };
    const wait = (enteredAt: number) => {
      if (!document.querySelector('[data-testid="conversation-row"]')) {
        return void requestAnimationFrame(() => wait(enteredAt));
      }
      requestAnimationFrame(() => {
        setTimeout(() => {
          found.ms = performance.now() - enteredAt;
        });
      });
    };
    addEventListener('keydown', (key) => wait(key.timeStamp), { capture: true, once: true });
    return found;
  });
  await page.getByTestId('login-password').press('Enter');
  await page.waitForFunction((found) => found.ms > 0, shown);
  const ms = await shown.evaluate((found) => found.ms);
  await context.close();
  return ms;
}

export async function benchSignIn() {
  const platform = await startTestPlatform();
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM_PATH || undefined,
    args: ['--no-sandbox', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
  });
  try {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) times.push(await signInTime(browser, platform.url));
    return [{ name: 'from the password to the painted chats list', value: median(times), limit: 1500, unit: 'ms' }];
  } finally {
    await browser.close();
    await platform.stop();
  }
}
