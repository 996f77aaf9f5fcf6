/** What people do in the built app, whatever a test is about. */
import type { Browser, BrowserContextOptions, Page } from '@playwright/test';
import { DEMO_PASSWORD, type TestPlatform } from './platform';

/** Fills in the sign-in page that is open; by the keyboard, since two taps within 200 ms are one to a button. */
export async function signIn(page: Page, account: string, password = DEMO_PASSWORD): Promise<void> {
  await page.getByTestId('login-account').fill(account);
  await page.getByTestId('login-password').fill(password);
  await page.getByTestId('login-password').press('Enter');
}

/** Opens the app and signs one of the demo accounts in, until the chats are there. */
export async function openApp(page: Page, url: string, account: string): Promise<void> {
  await page.goto(url);
  await signIn(page, account);
  await page.getByTestId('conversation-row').first().waitFor();
}

/** A phone of its own, signed in. */
export async function openPhone(
  browser: Browser,
  url: string,
  account: string,
  options?: BrowserContextOptions,
): Promise<Page> {
  const page = await (await browser.newContext(options)).newPage();
  await openApp(page, url, account);
  return page;
}

interface Newcomer {
  account: string;
  nickname: string;
  phone: string;
  locale?: string;
  dark?: boolean;
}

export const NEW_ACCOUNT = { password: 'autumnpath9', answer: 'Rook' };

/** From the sign-in page to a registration that only has to be sent; its security question asks for the first pet. */
export async function fillInRegistration(page: Page, platform: TestPlatform, newcomer: Newcomer): Promise<void> {
  const { account, nickname, phone } = newcomer;
  await page.getByTestId('login-register').click();
  const fields = {
    'register-account': account,
    'register-nickname': nickname,
    'register-phone': phone,
    'register-password': NEW_ACCOUNT.password,
    'register-password2': NEW_ACCOUNT.password,
    'register-answer': NEW_ACCOUNT.answer,
    'register-invite': platform.invitation,
  };
  for (const [field, text] of Object.entries(fields)) await page.getByTestId(field).fill(text);
  await page.getByTestId('register-question').click();
  await page.getByText(/first pet|第一只宠物/).click();
  await page.getByTestId('register-agree').check();
}

/** A new account on a phone of its own. */
export async function signUp(browser: Browser, platform: TestPlatform, newcomer: Newcomer): Promise<Page> {
  const { locale, dark } = newcomer;
  const context = await browser.newContext({ locale });
  if (dark) await context.addInitScript(() => localStorage.setItem('vrel.theme', 'dark'));
  const page = await context.newPage();
  await page.goto(platform.url);
  await fillInRegistration(page, platform, newcomer);
  await page.getByTestId('register-submit').click();
  await page.getByTestId('tab-chats').waitFor();
  return page;
}

/** By the avatar: other rows may quote the name. */
export const chatRow = (page: Page, name: string) =>
  page.getByTestId('conversation-row').filter({ has: page.getByRole('img', { name, exact: true }) });
/** Taps again when the chats had just moved under the finger: the app then takes a tap for a mistake. */
export async function openChat(page: Page, name: string): Promise<void> {
  const list = page.url();
  const isOpen = () =>
    page
      .waitForURL(({ href }) => href !== list, { timeout: 1000 })
      .then(
        () => true,
        () => false,
      );
  await chatRow(page, name).click();
  while (!(await isOpen()))
    await chatRow(page, name)
      .click({ timeout: 1000 })
      .catch(() => {});
}
export const leaveChat = (page: Page) => page.getByRole('button', { name: 'Back', exact: true }).click();

/** The page that the person looks at, not those below it. */
export const shownPage = (page: Page) => page.locator('[data-vq-role="page"][data-visible="true"]').last();
export const buttonOf = (page: Page, name: string | RegExp) =>
  shownPage(page).getByRole('button', { name, exact: typeof name === 'string' });
export const press = (page: Page, name: string | RegExp) => buttonOf(page, name).click();

/** in a sheet */
export const choose = (page: Page, name: string) =>
  page.locator('[data-vq-role="sheet"]').getByRole('button', { name, exact: true }).click();
/** in a dialog */
export const confirm = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click();

export const bubble = (page: Page, text: string) =>
  page.locator('[data-vq-role="message-bubble"]').filter({ hasText: text });
/** Of the chat on top; another one may lie below it. */
export const composerInput = (page: Page) => page.locator('[data-vq-role="composer-input"]').last();
export const sendButton = (page: Page) => page.locator('[data-vq-role="composer-send"]').last();

export async function write(page: Page, text: string): Promise<void> {
  await composerInput(page).fill(text);
  await sendButton(page).click();
}

/**
 * Lets the page itself count the time. Its timers run in order, so that all it does within this time is done, however
 * slow the machine is.
 */
export const pageWaits = (page: Page, ms: number) =>
  page.evaluate((time) => new Promise<void>((resolve) => setTimeout(resolve, time)), ms);
