import { expect, type Page, test } from '@playwright/test';
import { type Gateway, startGateway } from './gateway';
import { chatRow, signIn } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
let gateway: Gateway;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.beforeEach(async () => {
  gateway = await startGateway(platform.url);
});
test.afterEach(() => gateway.stop());
test.afterAll(() => platform.stop());

const hasWorker = (page: Page) =>
  page.evaluate(async () => {
    const registration = await navigator.serviceWorker.getRegistration();
    return registration?.active?.state === 'activated';
  });

test('a sign-in page in the place of the files of the first visit does not stay', async ({ page }) => {
  const files = ['index.html', '.wasm', '.woff2', '/object/', '.mp3'];
  for (const part of files) gateway.spoil({ part, answer: 'signInPage', times: Number.POSITIVE_INFINITY });
  await page.goto(gateway.url);
  await signIn(page, 'alice');
  await page.getByText('Local storage').waitFor();
  gateway.mend();

  await page.reload();
  await chatRow(page, 'Ben Castor').waitFor();
  await expect.poll(() => hasWorker(page)).toBe(true);
  await page.reload();
  await chatRow(page, 'Ben Castor').waitFor();
  await page.context().setOffline(true);
  await page.reload();
  await chatRow(page, 'Ben Castor').click();
  await expect(page.getByText('Do you still have the key to the shed?')).toBeVisible();
});
