/*
 * Brings a browser page to the point where its IM core is logged in and synced. signIn runs in the
 * test process and turns an account and password into the user ID, token and addresses; startCore
 * hands these to the core inside the page. One Signed can start several pages or the same page
 * again.
 */
import type { Page } from '@playwright/test';
import { transformPassword } from '../../../src/api/transformPassword';
import type { CorePage } from './harness';

export interface Signed {
  userID: string;
  imToken: string;
  apiAddr: string;
  wsAddr: string;
}

type LoginReply = Pick<Signed, 'userID' | 'imToken'>;

export async function signIn(
  platformUrl: string,
  account: string,
  password: string,
  deviceID: string,
): Promise<Signed> {
  const response = await fetch(`${platformUrl}/api/account/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', operationID: crypto.randomUUID() },
    body: JSON.stringify({
      account,
      password: transformPassword(password),
      platform: 5,
      deviceID,
      appVersion: '1.0.0',
    }),
  });
  const { errCode, errMsg, data } = (await response.json()) as { errCode: number; errMsg: string; data: LoginReply };
  // Failure is read from errCode in the body; the HTTP status is not looked at.
  if (errCode !== 0) throw new Error(`${account} cannot sign in: ${errCode} ${errMsg}`);
  return { ...data, apiAddr: `${platformUrl}/api/im`, wsAddr: `${platformUrl.replace('http', 'ws')}/ws` };
}

declare const core: CorePage;

/** Loads the page and logs the core in; resolves when its first sync is over. */
export async function startCore(page: Page, pageUrl: string, { userID, imToken, apiAddr, wsAddr }: Signed) {
  await page.goto(pageUrl);
  await page.waitForFunction(() => 'core' in window);
  const settings = { platformID: 5, logLevel: 3, isLogStandardOutput: false };
  const credentials = { userID, token: imToken, apiAddr, wsAddr, ...settings };
  await page.evaluate((argument) => core.call('login', argument), credentials);
  // The navigation above gave the page a new, empty event list, so this finish belongs to the
  // present login and not to an earlier one.
  await page.waitForFunction(() => core.events.includes('OnSyncServerFinish'));
}
