import type { Browser, Page } from '@playwright/test';
import type { TestPlatform } from './platform';

interface Newcomer {
  account: string;
  nickname: string;
  phone: string;
  locale?: string;
  dark?: boolean;
}

export const PASSWORD = 'autumnpath9';

/** A new account on a phone of its own. */
export async function signUp(browser: Browser, platform: TestPlatform, newcomer: Newcomer): Promise<Page> {
  const { account, nickname, phone, locale, dark } = newcomer;
  const context = await browser.newContext({ locale });
  if (dark) await context.addInitScript(() => localStorage.setItem('vrel.theme', 'dark'));
  const page = await context.newPage();
  await page.goto(platform.url);
  await page.getByTestId('login-register').click();
  const fields = {
    'register-account': account,
    'register-nickname': nickname,
    'register-phone': phone,
    'register-password': PASSWORD,
    'register-password2': PASSWORD,
    'register-answer': 'Rook',
    'register-invite': platform.invitation,
  };
  for (const [field, text] of Object.entries(fields)) await page.getByTestId(field).fill(text);
  await page.getByTestId('register-question').click();
  await page.locator('[data-vq-role="sheet"] button').first().click();
  await page.getByTestId('register-agree').check();
  await page.getByTestId('register-submit').click();
  await page.getByTestId('tab-contacts').waitFor();
  return page;
}
