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

export async function benchSignIn() {
  const platform = await startTestPlatform();
  const browser = await launchBrowser();
  try {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) times.push(await signInTime(browser, platform.url));
    return [{ name: 'from the password to the painted chats list', value: median(times), limit: 1500, unit: 'ms' }];
  } finally {
    await browser.close();
    await platform.stop();
  }
}
