/*
 * Changes settings, profile, password and devices as a person would, and checks the result on the
 * screen, after a reload and on other pages of the same account. The tests share one platform and
 * what they change on it stays changed: ben's password is another one after the password test, so
 * a test that signs him in with the demo password belongs before it. Failures are made with routes
 * that abort, delay or replace the answers of the server.
 */
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import {
  buttonOf,
  confirm,
  goBack,
  holdBack,
  openPhone,
  pageWaits,
  pickFromAlbum,
  press,
  reload,
  shownPage,
  signIn,
  tap,
} from './people';
import { DEMO_PASSWORD, startTestPlatform, type TestPlatform } from './platform';

const NEW_PASSWORD = 'Quiet-harbour-4';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

/**
 * The way starts at the tab bar, so a page that is still inside a setting has to go back or reload
 * before this is called again.
 */
async function openSetting(page: Page, name: string): Promise<void> {
  await tap(page.getByTestId('tab-me'));
  await tap(page.getByTestId('mine-settings'));
  await tap(page.locator(`[data-vq="settings.${name}"]`));
}

/**
 * Reads the class on the root element by which the theme is switched, not the colours themselves.
 */
const isDark = (page: Page) => page.evaluate(() => document.documentElement.classList.contains('dark'));
const keptKeys = (page: Page) => page.evaluate(() => Object.keys(localStorage));

test('language and theme change on every screen at once, and are there at the next start', async ({ browser }) => {
  const page = await openPhone(browser, platform.url, 'alice');
  // The contacts are opened before the change, so that a screen which already exists has to take
  // on the new language too.
  await tap(page.getByTestId('tab-contacts'));
  await expect(page.getByRole('heading', { name: 'Contacts' })).toBeVisible();
  // A mark on window does not survive a page load. Finding it again below proves that language and
  // theme changed without one.
  await page.evaluate(() => Object.assign(window, { isSamePage: true }));

  await openSetting(page, 'language');
  await tap(page.getByRole('radio', { name: '简体中文' }));
  await expect(page.getByRole('heading', { name: '语言' })).toBeVisible();
  await goBack(page);
  await expect(page.locator('[data-vq="settings.language"]')).toContainText('简体中文');
  await goBack(page);
  await tap(page.getByTestId('mine-dark-mode'));
  await expect.poll(() => isDark(page)).toBe(true);
  await tap(page.getByTestId('tab-contacts'));
  await expect(page.getByRole('heading', { name: '通讯录' })).toBeVisible();
  expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);

  await reload(page);
  await expect(page.getByTestId('tab-me')).toHaveText('我');
  expect(await isDark(page)).toBe(true);
  await openSetting(page, 'language');
  // The labels are still Chinese here, as the reload kept the choice. Following the system then
  // brings back English, the language of the test browser.
  await tap(page.getByRole('radio', { name: '跟随系统' }));
  await expect(page.getByRole('heading', { name: 'Language' })).toBeVisible();
});

test('the account keeps its sound switch, which stays as it was when it cannot be saved', async ({ browser }) => {
  const page = await openPhone(browser, platform.url, 'olive');
  // The second phone stays on this page until the end without a reload, so the change has to reach
  // it by itself.
  const other = await openPhone(browser, platform.url, 'olive');
  const sound = page.getByTestId('notifications-sound');
  await openSetting(page, 'notifications');
  await openSetting(other, 'notifications');
  await page.route('**/api/user/update', (route) => route.abort());
  await tap(sound);
  // The message comes first on purpose: right after the tap the switch could still be on because
  // nothing had happened yet, and the next check would pass for the wrong reason.
  await expect(page.getByText('Action failed. Try again later.')).toBeVisible();
  await expect(sound).toBeChecked();

  await page.unroute('**/api/user/update');
  await tap(sound);
  await expect(sound).not.toBeChecked();
  await expect(other.getByTestId('notifications-sound')).not.toBeChecked();
  // The reload shows that the switch is off in what was saved, not just on the screen.
  await reload(page);
  await openSetting(page, 'notifications');
  await expect(sound).not.toBeChecked();
});

test('the later of two names holds, though the line held the first one back', async ({ browser }) => {
  const page = await openPhone(browser, platform.url, 'chen');
  // One update is held until letGo is called; the second one passes freely.
  const letGo = await holdBack(page, '**/api/user/update', { times: 1 });
  const rename = async (name: string) => {
    await press(page, 'Edit profile');
    await shownPage(page).getByLabel('Nickname').fill(name);
    await press(page, 'Save');
  };
  await tap(page.getByTestId('tab-me'));
  await tap(page.getByTestId('mine-card').getByText('陈知遥', { exact: true }));
  await rename('Cheng');
  // The field is locked while the first save is under way, so the person has to leave the page and
  // confirm that before typing another name.
  await expect(shownPage(page).getByLabel('Nickname')).toBeDisabled();
  await press(page, 'Back');
  await confirm(page, 'Discard');
  await rename('Chen L.');
  // Gives the second save time to set out while the first is still held, so that the two really
  // overlap when the first is let go.
  await pageWaits(page, 300);
  letGo();
  await expect(page.getByTestId('profile-name')).toHaveText('Chen L.');
  // After the reload the name no longer comes from the open page, so a late "Cheng" that had won
  // would show here.
  await reload(page);
  await expect(page.getByTestId('mine-card')).toContainText('Chen L.');
});

test('a new picture that could not be uploaded is kept until it is saved', async ({ browser }) => {
  const page = await openPhone(browser, platform.url, 'ben');
  await tap(page.getByTestId('tab-me'));
  await tap(page.getByTestId('mine-card').getByText('Ben Castor', { exact: true }));
  await press(page, 'Edit profile');
  const uploads = '**/object/upload';
  await page.route(uploads, (route) => route.abort());
  await pickFromAlbum(page.getByTestId('edit-profile-avatar'));
  await tap(page.getByRole('button', { name: 'Done' }));
  // The failed upload offers another try and does not drop the picture.
  await expect(buttonOf(page, 'Retry')).toBeVisible();

  const save = async () => {
    // The wait has to begin before the tap, or a quick request could pass before anybody listens
    // for it.
    const saving = page.waitForRequest('**/api/user/update');
    await press(page, 'Save');
    return (await saving).postDataJSON();
  };
  await shownPage(page).getByLabel('Nickname').fill('Ben C.');
  // The name is saved although the picture cannot be. toMatchObject looks at the given fields and
  // lets others pass.
  expect(await save()).toMatchObject({ nickname: 'Ben C.' });
  await page.unroute(uploads);
  // Nobody picks the picture again or taps "Retry": saving once more has to upload the kept one
  // and send its address.
  expect(await save()).toMatchObject({ faceURL: expect.stringContaining('/object/') });
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
});

/** By the keyboard, since two taps within 200 ms are one to a button. */
async function changePassword(page: Page, current: string, next: string): Promise<void> {
  await page.getByTestId('password-current').fill(current);
  await page.getByTestId('password-next').fill(next);
  await page.getByTestId('password-confirm').fill(next);
  await page.getByTestId('password-confirm').press('Enter');
}

test('a password that was changed ends the session and opens the next one', async ({ browser }) => {
  const page = await openPhone(browser, platform.url, 'ben');
  await openSetting(page, 'password');
  await changePassword(page, 'Wrong-harbour-4', NEW_PASSWORD);
  // After a wrong current password the form stays open with its error, and is filled in again
  // further down.
  await expect(page.locator('#password-current-band')).toHaveText(/incorrect/i);

  // A tab of the same context shares the session. It has to show the chats first, so that it is
  // signed in when the password changes.
  const otherTab = await page.context().newPage();
  await otherTab.goto(platform.url);
  await otherTab.getByTestId('conversation-row').first().waitFor();
  await page.bringToFront();
  await changePassword(page, DEMO_PASSWORD, NEW_PASSWORD);
  await expect(page.getByText('Password changed. Sign in again.')).toBeVisible();
  await expect(otherTab.getByRole('alertdialog', { name: 'Password changed' })).toBeVisible();
  await otherTab.close();
  // Signing in with the new password proves that the server took it. The session that starts here
  // is the one for the second change.
  await signIn(page, 'ben', NEW_PASSWORD);

  // the server does it, but a gateway answers in its place
  await page.route('**/account/password/change', async (route) => {
    // The password has changed by the time the 502 is made up, so the app must not treat this
    // answer as a refusal and leave the person with the old password.
    await route.fetch();
    await route.fulfill({ status: 502, body: 'Bad Gateway' });
  });
  await openSetting(page, 'password');
  await changePassword(page, NEW_PASSWORD, 'Early-harbour-5');
  await expect(page.getByRole('alertdialog', { name: 'Password changed' })).toBeVisible();
});

test('another phone is removed, and then the person signs out without a trace', async ({ browser }) => {
  const own = await openPhone(browser, platform.url, 'dana');
  const lost = await openPhone(browser, platform.url, 'dana');
  // A matcher in place of a name: it fits any database with "sql" in its name, and serves for both
  // the presence and the absence below.
  const messages = expect.stringMatching(/sql/);
  const databases = () => lost.evaluate(async () => (await indexedDB.databases()).map(({ name }) => name));
  // Without seeing the database first, its absence later would prove nothing.
  await expect.poll(databases).toContainEqual(messages);
  await openSetting(own, 'devices');
  await tap(own.getByTestId('device-other'));
  await tap(own.getByTestId('device-remove'));
  await tap(own.getByRole('alertdialog').getByRole('button', { name: 'Remove' }));
  await expect(own.getByText('Device removed')).toBeVisible();
  await expect(own.getByText('No other devices')).toBeVisible();
  await expect(lost.getByText('Device removed')).toBeVisible();
  await expect.poll(databases, 'no message stays until somebody taps').not.toContainEqual(messages);

  // Back from the devices to the settings, and from there to the tab with the sign-out button.
  await goBack(own);
  await goBack(own);
  await tap(own.getByTestId('mine-sign-out'));
  // The app loads the page anew once it has signed out. The wait is set up before the tap, since
  // the event could otherwise be over already.
  const isWiped = own.waitForEvent('load');
  await tap(own.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }));
  await isWiped;
  // The name of the account may stay for the next sign-in; the keys for tokens and chats may not.
  await expect(own.getByTestId('login-account')).toHaveValue('dana');
  expect((await keptKeys(own)).filter((key) => /token|convSnap/i.test(key))).toEqual([]);
});

test('who lacks a security question is asked for one, in the end without a way around it', async ({ browser }) => {
  // A fresh context and signIn are used directly, so that the prompt is left for the test to
  // answer.
  const page = await (await browser.newContext()).newPage();
  const prompt = page.getByRole('alertdialog', { name: 'Secure your account' });
  await page.goto(platform.url);
  await signIn(page, 'vic');
  await tap(prompt.getByRole('button', { name: 'Not now' }));
  await expect(prompt).toBeHidden();

  // Puts the browser into the state of somebody who has put the question off three times, without
  // going through it three times. The key has an ending of its own, so it is found by its
  // beginning, and it exists because "Not now" was tapped above.
  await page.evaluate(() => {
    const skips = Object.keys(localStorage).find((key) => key.startsWith('vrel_security_setup_skips_'));
    if (skips) localStorage.setItem(skips, '3');
    sessionStorage.setItem('vrel_security_setup_pending', '1');
  });
  await reload(page);
  // "Sign out" now stands where "Not now" was offered before.
  await expect(prompt.getByRole('button', { name: 'Sign out' })).toBeVisible();
  // Escape must not close the prompt: the next tap needs its button to be there still.
  await page.keyboard.press('Escape');
  await tap(prompt.getByRole('button', { name: 'Set it up' }));
  await expect(page.getByTestId('setup-answer')).toBeVisible();
  // Leaving the setup leads back to the prompt, not past it.
  await goBack(page);
  await tap(prompt.getByRole('button', { name: 'Set it up' }));

  // A tap on the button that is not ready yet says what is missing.
  await page.getByTestId('setup-question').tap({ trial: true });
  await page.getByTestId('setup-submit').tap({ force: true });
  await expect(page.locator('#setup-question-band')).toHaveText('Choose a question');
  await tap(page.getByTestId('setup-question'));
  await tap(page.getByText('What was the name of your first pet?'));
  await page.getByTestId('setup-answer').fill('Rook');
  await tap(page.getByTestId('setup-submit'));
  await expect(page.getByText('Setup complete')).toBeVisible();
  await expect(page.getByTestId('setup-answer')).toBeHidden();
  await expect(prompt).toBeHidden();
});
