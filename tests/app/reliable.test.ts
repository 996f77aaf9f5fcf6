import { expect } from '@playwright/test';
import { test } from '../test';
import { bubble, composerInput, openApp, openChat, openPhone, sendButton, signIn, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;

test.beforeAll(async () => {
  platform = await startTestPlatform();
});

test.afterAll(() => platform?.stop());

test('texts outlive a page that reloads right after "send", and arrive once', async ({ browser }) => {
  const [alice, ben] = await Promise.all([
    openPhone(browser, platform.url, 'alice'),
    openPhone(browser, platform.url, 'ben'),
  ]);
  await openChat(alice, 'Ben Castor');
  const texts = Array.from({ length: 6 }, (_, n) => `sent and reloaded ${n}`);
  for (const text of texts) {
    await composerInput(alice).fill(text);
    await sendButton(alice).evaluate((button: HTMLElement) => {
      button.click();
      location.reload();
    });
    await composerInput(alice).waitFor();
  }
  await openChat(ben, 'Alice Moor');
  for (const page of [alice, ben]) {
    for (const text of texts) await expect(bubble(page, text)).toHaveCount(1);
  }
  await expect(composerInput(alice)).toHaveValue('');
});

test('a phone without room for the messages says so, and goes on once there is some', async ({ page, context }) => {
  const devtools = await context.newCDPSession(page);
  const { origin } = new URL(platform.url);
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  await page.goto(platform.url);
  await signIn(page, 'olive');
  await expect(page.getByText('Not enough storage.')).toBeVisible();
  await devtools.send('Storage.overrideQuotaForOrigin', { origin });
  await tap(page.locator('#vq-overlay-root').getByRole('button', { name: 'Retry' }));
  await page.getByTestId('conversation-row').first().waitFor();
});

test("a phone on which the core's own thread does not start works all the same", async ({ page }) => {
  await page.route('**/assets/sdk.worker-*', (route) => route.abort());
  await openApp(page, platform.url, 'ben');
});
