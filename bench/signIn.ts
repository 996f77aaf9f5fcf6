import type { Browser } from '@playwright/test';
import { DEMO_PASSWORD, startTestPlatform } from '../tests/app/platform';
import { launchBrowser, median, openPhone, timeToPaint } from './tools/browser';

const ROUNDS = 5;

/** On a phone that never held the account: from Enter behind the password until chats are in a painted frame, in ms. */
async function signInTime(browser: Browser, url: string): Promise<number> {
  const page = await openPhone(browser);
  await page.goto(url);
  await page.getByTestId('login-account').fill('alice');
  await page.getByTestId('login-password').fill(DEMO_PASSWORD);
  // as long as the password takes to type
  await page.waitForTimeout(1000);
  const ms = await timeToPaint(page, 'keydown', '[data-testid="conversation-row"]', () =>
    page.getByTestId('login-password').press('Enter'),
  );
  await page.context().close();
  return ms;
}

/** On a slow line and a slow phone that has never seen the app: until the account can be typed, in ms. */
async function firstVisitTime(browser: Browser, url: string): Promise<number> {
  const page = await openPhone(browser);
  const devTools = await page.context().newCDPSession(page);
  const bytesPerSecond = 1_600_000 / 8;
  await devTools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 150,
    downloadThroughput: bytesPerSecond,
    uploadThroughput: bytesPerSecond,
  });
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.goto(url, { waitUntil: 'commit' });
  const ready = await page.waitForFunction(() => {
    const field = document.querySelector('[data-testid="login-account"]');
    return field?.checkVisibility({ visibilityProperty: true }) && performance.now();
  });
  const ms = Number(await ready.jsonValue());
  await page.context().close();
  return ms;
}

export async function benchSignIn() {
  const platform = await startTestPlatform();
  const browser = await launchBrowser();
  const measure = async (time: typeof signInTime) => {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) times.push(await time(browser, platform.url));
    return median(times);
  };
  try {
    return [
      {
        name: 'from the password to the painted chats list',
        value: await measure(signInTime),
        limit: 1500,
        unit: 'ms',
      },
      {
        name: 'first visit on a slow line and a slow phone, until one can sign in',
        value: await measure(firstVisitTime),
        limit: 2500,
        unit: 'ms',
      },
    ];
  } finally {
    await browser.close();
    await platform.stop();
  }
}
