import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { chatRow, goBack, NEW_ACCOUNT, openApp, openPhone, pickFromAlbum, signUp, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

const openSettings = async (page: Page) => {
  await tap(page.getByTestId('tab-me'));
  await tap(page.getByText('Account settings'));
};

async function uploadPictures(page: Page): Promise<void> {
  for (const kind of ['license', 'letter']) {
    const tile = page.getByTestId(`verification-${kind}`);
    await pickFromAlbum(tile);
    await expect(tile).toHaveAttribute('data-state', 'done');
  }
}

test('a company is turned down with a reason, then approved, and friends see its badge', async ({ browser }) => {
  const alice = await openPhone(browser, platform.url, 'alice');
  await openSettings(alice);
  const entry = alice.locator('[data-vq="settings.verification"]');
  await expect(entry).toContainText('Not verified');
  await tap(entry);
  const fields = { org: 'Harbour Books', code: '91310105ma1fl3x70q', legal: 'Ida Holm', contact: 'Ida Holm' };
  for (const [field, text] of Object.entries(fields)) await alice.getByTestId(`verification-${field}`).fill(text);
  await alice.getByTestId('verification-phone').fill('+44 20 7946 0321');
  await uploadPictures(alice);
  await tap(alice.getByTestId('verification-submit'));
  await expect(alice.getByRole('status').filter({ hasText: 'Under review' })).toBeVisible();

  await platform.ops('reject-business', 'alice', 'The seal is cut off');
  await goBack(alice);
  await expect(entry).toContainText('Not approved');
  await tap(entry);
  await expect(alice.getByText('The seal is cut off')).toBeVisible();
  await tap(alice.getByTestId('verification-action'));
  await expect(alice.getByTestId('verification-org')).toHaveValue('Harbour Books');
  await uploadPictures(alice);
  await tap(alice.getByTestId('verification-submit'));
  await expect(alice.getByRole('status').filter({ hasText: 'Under review' })).toBeVisible();

  await platform.ops('approve-business', 'alice');
  const ben = await openPhone(browser, platform.url, 'ben');
  await expect(chatRow(ben, 'Alice Moor').getByRole('img', { name: 'Verified' })).toBeVisible();
});

test('somebody who leaves is told when, and can come back until then', async ({ browser }) => {
  const page = await signUp(browser, platform, { account: 'leaver1', nickname: 'Lea Verne', phone: '13800001111' });
  await openSettings(page);
  await tap(page.getByText('Delete account'));
  await expect(page.getByText("You don't own any groups")).toBeVisible();
  await page.getByTestId('deletion-acknowledge').check();
  await tap(page.getByTestId('deletion-submit'));
  const dialog = page.getByRole('alertdialog');
  await dialog.getByRole('textbox').fill('not-my-password1');
  await tap(dialog.getByRole('button', { name: 'Delete account' }));
  await expect(dialog).toContainText('Incorrect account or password.');
  await dialog.getByRole('textbox').fill(NEW_ACCOUNT.password);
  // the button takes a second tap that comes this soon for a double tap
  await dialog.getByRole('textbox').press('Enter');
  await expect(page.getByRole('heading', { name: 'Deletion requested' }).first()).toBeVisible();
  await tap(page.getByRole('button', { name: 'Done' }));

  await page.getByTestId('login-account').fill('leaver1');
  await page.getByTestId('login-password').fill(NEW_ACCOUNT.password);
  await page.getByTestId('login-password').press('Enter');
  await tap(page.getByRole('button', { name: 'Cancel deletion and sign in' }));
  await expect(page.getByTestId('tab-chats')).toBeVisible();
});

/** The Android shell as the page sees it, with a phone that has no room for the package at first. */
function installShell(): void {
  const listeners = new Map<string, (payload: object) => void>();
  const nothing = async () => ({});
  const update = {
    check: async () => ({
      hasUpdate: true,
      force: false,
      version: '9.2.0',
      build: '7',
      url: 'https://app.example/9.2.0.apk',
      sha256: 'ab'.repeat(32),
      notes: 'Photos open faster.',
    }),
    getInfo: async () => ({ version: '1.0.0', build: '1' }),
    pending: nothing,
    cancel: nothing,
    canInstall: async () => ({ allowed: true }),
    install: nothing,
    addListener: async (event: string, handler: (payload: object) => void) => {
      listeners.set(event, handler);
      return { remove: () => {} };
    },
    download: async () => {
      listeners.get('downloadProgress')?.({ received: 4_000_000, total: 9_000_000 });
      if (!sessionStorage.getItem('hasRoom')) {
        sessionStorage.setItem('hasRoom', '1');
        throw Object.assign(new Error('full'), { code: 'STORAGE_FAILED' });
      }
      return { path: '/9.2.0.apk' };
    },
  };
  Object.assign(globalThis, {
    Capacitor: {
      getPlatform: () => 'android',
      isNativePlatform: () => true,
      isPluginAvailable: (name: string) => name === 'VrelUpdate',
      Plugins: { VrelUpdate: update },
    },
  });
}

test('the Android app offers an update, says what went wrong, and hands the package to the installer', async ({
  browser,
}) => {
  const context = await browser.newContext();
  await context.addInitScript(installShell);
  const page = await context.newPage();
  await openApp(page, platform.url, 'chen');
  const dialog = page.getByRole('dialog', { name: 'New version 9.2.0 available' });
  await expect(dialog).toContainText('Photos open faster.');
  await tap(dialog.getByRole('button', { name: 'Update now' }));
  await expect(dialog).toContainText('Not enough storage');
  await tap(dialog.getByRole('button', { name: 'Try again' }));
  await expect(dialog).toContainText('Finish the update in the system installer');
  await tap(dialog.getByRole('button', { name: 'Later' }));
  await expect(dialog).toBeHidden();
});
