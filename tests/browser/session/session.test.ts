import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, expect, type Page, test } from '@playwright/test';
import { startPlatform } from '../../../platform/server/main';
import { buildPage } from './buildPage';
import type { SessionPage } from './page/main';

declare const session: SessionPage;

// One page and one platform serve all tests of this file.
test.describe.configure({ mode: 'default' });

const PASSWORD = 'Paper-lantern-8';

let built: Awaited<ReturnType<typeof buildPage>>;
let platform: Awaited<ReturnType<typeof startPlatform>>;
let dataDir = '';

const start = (port: number) =>
  startPlatform({
    port,
    dataDir,
    appDir: built.dir,
    settings: { demoPassword: PASSWORD, enforceDevices: false },
  });

test.beforeAll(async () => {
  built = await buildPage();
  dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-session-'));
  platform = await start(0);
});
test.afterAll(async () => {
  await platform?.close();
  built?.remove();
  rmSync(dataDir, { recursive: true, force: true });
});

async function openPage(browser: Browser): Promise<Page> {
  const context = await browser.newContext({ locale: 'en-US' });
  const page = await context.newPage();
  await page.goto(`${platform.url}/index.html`);
  await page.waitForFunction(() => 'session' in window);
  return page;
}

async function signIn(browser: Browser, account: string): Promise<Page> {
  const page = await openPage(browser);
  await page.evaluate(([name, password]) => session.signIn(name, password), [account, PASSWORD] as const);
  await expectConnected(page);
  return page;
}

async function expectConnected(page: Page): Promise<void> {
  await page.waitForFunction(() => session.connection().firstSyncSettled && session.connection().state === 'connected');
}

const selfID = (page: Page) => page.evaluate(() => session.user().selfInfo.userID);

async function sendText(page: Page, recvID: string, text: string): Promise<void> {
  await page.evaluate(
    async ([to, content]) => {
      const { data: message } = await session.IMSDK.createTextMessage(content);
      await session.IMSDK.sendMessage({ recvID: to, groupID: '', message });
    },
    [recvID, text] as const,
  );
}

/** What the chats list says of the conversation with this person. */
const listed = (page: Page, userID: string) =>
  page.evaluate((id) => {
    const conversation = session.conversations().conversationList.find(({ userID }) => userID === id);
    const latest = JSON.parse(conversation?.latestMsg || '{}');
    return { text: latest.textElem?.content, unread: conversation?.unreadCount };
  }, userID);

test('signs in, hears of new messages, and paints the last list at once after a reload', async ({ browser }) => {
  const [alice, ben] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'ben')]);
  const [aliceID, benID] = [await selfID(alice), await selfID(ben)];
  expect(await alice.evaluate(() => session.sdkRuntime)).toBe('worker');
  const { unread = 0 } = await listed(alice, benID);

  await sendText(ben, aliceID, 'are you there?');
  await expect.poll(() => listed(alice, benID)).toEqual({ text: 'are you there?', unread: unread + 1 });
  // Who answers has read.
  await sendText(alice, benID, 'yes');
  await expect.poll(() => listed(alice, benID)).toEqual({ text: 'yes', unread: 0 });

  await alice.waitForTimeout(1200);
  await alice.reload();
  await alice.waitForFunction(() => 'session' in window);
  expect(await alice.evaluate(() => session.paintedAtStart())).toContain('Ben Castor');
  await expectConnected(alice);
  expect(await alice.evaluate(() => session.ended)).toEqual([]);
});

test('is whole again after the server was away', async ({ browser }) => {
  const [chen, olive] = await Promise.all([signIn(browser, 'chen'), signIn(browser, 'olive')]);
  const [chenID, oliveID] = [await selfID(chen), await selfID(olive)];
  const { port } = platform;
  await platform.close();
  await expect.poll(() => chen.evaluate(() => session.connection().state)).not.toBe('connected');
  const sending = sendText(olive, chenID, 'sent into the dark');
  platform = await start(port);
  await Promise.all([chen, olive].map((page) => page.evaluate(() => session.IMSDK.networkStatusChanged())));
  await sending;
  await Promise.all([expectConnected(chen), expectConnected(olive)]);
  await expect.poll(async () => (await listed(chen, oliveID)).text).toBe('sent into the dark');
});

test('a removed device learns why, once', async ({ browser }) => {
  const [phone, laptop] = [await signIn(browser, 'alice'), await signIn(browser, 'alice')];
  await laptop.evaluate(() => session.removeOtherDevices());
  await expect.poll(() => phone.evaluate(() => session.ended)).toEqual(['session.deviceRemoved']);
  await phone.waitForTimeout(3000);
  expect(await phone.evaluate(() => [session.ended, session.connection().state])).toEqual([
    ['session.deviceRemoved'],
    'sessionInvalid',
  ]);
  expect(await laptop.evaluate(() => [session.ended, session.connection().state])).toEqual([[], 'connected']);
});

test('pushes make one notification per chat; reading takes it away, a click opens the chat', async ({ browser }) => {
  const page = await signIn(browser, 'ben');
  await page.context().grantPermissions(['notifications']);
  const devTools = await page.context().newCDPSession(page);
  const registered = new Promise<string>((resolve) => {
    devTools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      const [registration] = registrations;
      if (registration) resolve(registration.registrationId);
    });
  });
  await devTools.send('ServiceWorker.enable');
  await page.evaluate(async () => {
    await navigator.serviceWorker.register('./sw.js');
    await navigator.serviceWorker.ready;
    const { conversationList } = session.conversations();
    await session.postDisplayNamesToServiceWorker(session.displayNamesOf(conversationList));
    await session.postShowDetailToServiceWorker(true);
  });
  const registrationId = await registered;

  const chat = await page.evaluate(() =>
    session.conversations().conversationList.find(({ showName }) => showName === 'Alice Moor'),
  );
  if (!chat) throw new Error('Ben has no chat with Alice');
  const push = (data: object, more: object = {}) =>
    devTools.send('ServiceWorker.deliverPushMessage', {
      origin: platform.url,
      registrationId,
      data: JSON.stringify({ title: 'from the server', ...more, data }),
    });
  const shown = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready;
      return (await registration.getNotifications()).map(({ title, body }) => [title, body]).sort();
    });

  await push({ conversationID: chat.conversationID, senderID: chat.userID, contentType: 101, text: 'first' });
  await expect.poll(shown).toEqual([[chat.showName, 'first']]);
  await push({ conversationID: chat.conversationID, senderID: chat.userID, contentType: 110, customType: 930 });
  await expect.poll(shown).toEqual([[chat.showName, '[2 messages][Red packet]']]);
  await push({ conversationID: 'sg_1', contentType: 102 }, { title: 'Hikers' });
  await expect.poll(shown).toEqual(
    [
      [chat.showName, '[2 messages][Red packet]'],
      ['Hikers', '[Image]'],
    ].sort(),
  );

  await page.evaluate(async (conversationID) => {
    await session.IMSDK.markConversationMessageAsRead(conversationID);
    await session.updateConversationNotification(conversationID);
  }, chat.conversationID);
  await expect.poll(shown).toEqual([['Hikers', '[Image]']]);

  const [worker] = page.context().serviceWorkers();
  await worker?.evaluate(async () => {
    const scope = globalThis as unknown as { registration: ServiceWorkerRegistration };
    const [notification] = await scope.registration.getNotifications();
    const Click = Reflect.get(globalThis, 'NotificationEvent');
    dispatchEvent(new Click('notificationclick', { notification }));
  });
  await expect.poll(() => page.evaluate(() => session.nav().stacks.chats.at(-1)?.path)).toBe('/chat/sg_1');
  await expect.poll(shown).toEqual([]);
});
