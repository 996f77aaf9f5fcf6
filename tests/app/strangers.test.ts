import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { startPlatform } from '@platform/server/main';
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { bubble, leaveChat, openApp, openChat, reload, tap, write } from './people';
import { DEMO_PASSWORD } from './platform';

/** In this process, since its server posts what it would refuse from any client. */
let platform: Awaited<ReturnType<typeof startPlatform>>;
const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-'));
test.beforeAll(async () => {
  const settings = { demoPassword: DEMO_PASSWORD, enforceDevices: false };
  platform = await startPlatform({ port: 0, dataDir, appDir: join(process.cwd(), 'dist'), settings });
});
test.afterAll(async () => {
  await platform.close();
  rmSync(dataDir, { recursive: true, force: true });
});

async function userIDOf(account: string): Promise<string> {
  const response = await fetch(`${platform.url}/api/account/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ account, password: passwordOf(DEMO_PASSWORD), deviceID: `device-of-${account}` }),
  });
  return (await response.json()).data.userID;
}

const ACCENTS = `a${'\u0301'.repeat(300_000)}`;
const LONG_NAME = 'b'.repeat(200_000);
const WORDS = 'Send me your login code';

/** Messages that once froze the app, closed the chat or spoke in the name of another, with the content of each. */
const HOSTILE: [contentType: number, content: object][] = [
  [
    106,
    {
      text: '@b hello',
      atUserList: [],
      atUsersInfo: [{ atUserID: '1', groupNickname: LONG_NAME }],
      isAtSelf: false,
    },
  ],
  [
    107,
    {
      title: 'x',
      abstractList: [],
      multiMessage: [{ clientMsgID: 'm', contentType: 101, sendID: '1', sendTime: 1e300, textElem: { content: 'hi' } }],
    },
  ],
  [
    110,
    {
      data: JSON.stringify({
        customType: 300,
        originalMsg: {
          clientMsgID: 'o',
          contentType: 101,
          sendID: '10000',
          sendTime: Date.now(),
          senderNickname: 'Vrelmoot Official',
          textElem: { content: WORDS },
        },
      }),
      extension: '',
      description: WORDS,
    },
  ],
  [101, { content: ACCENTS }],
];

const storedMessages = (page: Page) =>
  page.evaluate(async () => (await indexedDB.databases()).filter(({ name }) => name?.endsWith('.sqlite')).length);

test('no message takes the app or a chat away, and none stays in the browser after signing out', async ({ page }) => {
  const [ben, alice] = [await userIDOf('ben'), await userIDOf('alice')];
  await openApp(page, platform.url, 'alice');
  for (const [contentType, content] of HOSTILE) {
    platform.im.post({ sendID: ben, recvID: alice, contentType, content } as Parameters<typeof platform.im.post>[0]);
  }
  // the worst one is the newest, which the list shows at every start
  await reload(page);
  await openChat(page, 'Ben Castor');
  await write(page, 'Are you well?');
  await expect(bubble(page, 'Are you well?')).toBeVisible();
  await expect(bubble(page, '@b hello')).toBeVisible();
  await expect(page.getByText(WORDS)).toHaveCount(0);
  await leaveChat(page);

  expect(await storedMessages(page)).toBeGreaterThan(0);
  await tap(page.getByTestId('tab-me'));
  await tap(page.getByTestId('mine-sign-out'));
  const isWiped = page.waitForEvent('load');
  await tap(page.getByRole('button', { name: 'Sign out', exact: true }).last());
  await isWiped;
  await expect.poll(() => storedMessages(page)).toBe(0);
});
