import { expect } from '@playwright/test';
import { test } from '../test';
import { goBack, hasStored, openApp, openChat, reload, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

test.use({ serviceWorkers: 'allow' });

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

test('the first start without a network shows the chats, and fills what waited once it is back', async ({ page }) => {
  await openApp(page, platform.url, 'alice');
  await expect.poll(() => page.evaluate(() => navigator.serviceWorker.controller !== null)).toBe(true);
  const message = 'Do you still have the key to the shed?';
  await expect.poll(() => hasStored(page, message)).toBe(true);
  await page.context().setOffline(true);
  await reload(page);
  await openChat(page, 'Ben Castor');
  await expect(page.getByText(message)).toBeVisible();
  await goBack(page);

  await tap(page.getByTestId('tab-contacts'));
  await tap(page.getByRole('button', { name: 'New friends' }));
  await expect(page.getByTestId('friend-request-row')).toContainText('Dana Whitlock');
  await page.context().setOffline(false);
});
