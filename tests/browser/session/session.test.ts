/*
 * Drives the built session page in real browsers against a platform started by the test process,
 * through sign-in, outages, removed devices, a hang and push notifications. The page and the
 * server are made once before the tests; each test then opens pages in contexts of their own and
 * calls into `window.session`. The platform and its data folder are shared, so messages of an
 * earlier test may still be there in a later one. Most state arrives by sync, which is why the
 * checks poll.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContextOptions, expect, type Page } from '@playwright/test';
import { startPlatform } from '../../../platform/server/main';
import { test } from '../../test';
import { buildPage } from './buildPage';
import type { SessionPage } from './page/main';

/**
 * A type for code that runs in the page: the name exists inside `evaluate` callbacks, not in the
 * test process.
 */
declare const session: SessionPage;

const PASSWORD = 'Paper-lantern-8';

let built: Awaited<ReturnType<typeof buildPage>>;
let platform: Awaited<ReturnType<typeof startPlatform>>;
let dataDir = '';

/**
 * Needs `built` and `dataDir` to be set. Each start uses the same folder, so a platform started
 * again on its old port continues with what the last one left there. Port 0 lets the system choose
 * a free one.
 */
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
  // If the setup failed halfway, `platform` or `built` is still undefined; the optional calls let
  // the rest be cleared up.
  await platform?.close();
  built?.remove();
  rmSync(dataDir, { recursive: true, force: true });
});

async function openPage(browser: Browser, options?: BrowserContextOptions): Promise<Page> {
  // A context has storage of its own and so stands for a device: signing in twice with one account
  // gives two devices.
  const context = await browser.newContext(options);
  const page = await context.newPage();
  await page.goto(`${platform.url}/index.html`);
  await page.waitForFunction(() => 'session' in window);
  return page;
}

async function signIn(browser: Browser, account: string, options?: BrowserContextOptions): Promise<Page> {
  const page = await openPage(browser, options);
  await page.evaluate(([name, password]) => session.signIn(name, password), [account, PASSWORD] as const);
  await expectConnected(page);
  return page;
}

async function expectConnected(page: Page): Promise<void> {
  // Both are needed, as being connected does not yet say that the first sync is over.
  await page.waitForFunction(() => session.connection().firstSyncSettled && session.connection().state === 'connected');
}

const selfID = (page: Page) => page.evaluate(() => session.user().selfInfo.userID);

async function sendText(page: Page, recvID: string, text: string): Promise<void> {
  await page.evaluate(
    async ([to, content]) => {
      const { data: message } = await session.IMSDK.createTextMessage(content);
      // Settles with the SDK's send, so a caller can leave it pending during an outage and await
      // it later.
      await session.IMSDK.sendMessage({ recvID: to, groupID: '', message });
    },
    [recvID, text] as const,
  );
}

/** What the chats list says of the conversation with this person. */
const listed = (page: Page, userID: string) =>
  page.evaluate((id) => {
    const conversation = session.conversations().conversationList.find(({ userID }) => userID === id);
    // A chat that is not listed yet gives undefined for both values instead of throwing, so a poll
    // can go on until it appears.
    const latest = JSON.parse(conversation?.latestMsg || '{}');
    return { text: latest.textElem?.content, unread: conversation?.unreadCount };
  }, userID);

test('signs in, hears of new messages, and paints the last list at once after a reload', async ({ browser }) => {
  const [alice, ben] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'ben')]);
  const [aliceID, benID] = [await selfID(alice), await selfID(ben)];
  expect(await alice.evaluate(() => session.sdkRuntime)).toBe('worker');
  // The list is loaded after the first sync.
  await expect.poll(async () => (await listed(alice, benID)).unread).toBeGreaterThan(0);
  // Taken as the base because earlier messages may be unread: from 2 it must go to 3 with the
  // question and stay at 3 after the answer.
  const { unread = 0 } = await listed(alice, benID);

  await sendText(ben, aliceID, 'are you there?');
  await expect.poll(() => listed(alice, benID)).toEqual({ text: 'are you there?', unread: unread + 1 });
  // An answer that was written before the question came reads nothing: only a look at the chat does.
  await sendText(alice, benID, 'yes');
  await expect.poll(() => listed(alice, benID)).toEqual({ text: 'yes', unread: unread + 1 });

  const storedList = () => alice.evaluate(() => JSON.stringify({ ...localStorage }));
  // The list is saved some time after it changes. A reload before that would paint the older one.
  await expect.poll(storedList).toContain('yes');
  await alice.reload();
  await alice.waitForFunction(() => 'session' in window);
  // Read from what was painted out of the snapshot, so a list that came later from the server
  // cannot satisfy this.
  expect(await alice.evaluate(() => session.paintedAtStart())).toContain('Ben Castor');
  await expectConnected(alice);
  expect(await alice.evaluate(() => session.ended)).toEqual([]);
});

test('is whole again after the server was away', async ({ browser }) => {
  const [chen, olive] = await Promise.all([signIn(browser, 'chen'), signIn(browser, 'olive')]);
  const [chenID, oliveID] = [await selfID(chen), await selfID(olive)];
  // Kept so that the new platform gets the address that the open pages go on using.
  const { port } = platform;
  await platform.close();
  await expect.poll(() => chen.evaluate(() => session.connection().state)).not.toBe('connected');
  // Not awaited on purpose: the message is sent while no server is there, and this same call must
  // succeed after the restart.
  const sending = sendText(olive, chenID, 'sent into the dark');
  platform = await start(port);
  // Tells the SDK in both pages to look at the network again.
  await Promise.all([chen, olive].map((page) => page.evaluate(() => session.IMSDK.networkStatusChanged())));
  await sending;
  await Promise.all([expectConnected(chen), expectConnected(olive)]);
  await expect.poll(async () => (await listed(chen, oliveID)).text).toBe('sent into the dark');
});

test('an open chat has no hole after the network was away', async ({ browser }) => {
  const [alice, ben] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'ben')]);
  const [aliceID, benID] = [await selfID(alice), await selfID(ben)];
  await sendText(ben, aliceID, 'before');
  // The history lives in the page. The handle keeps a function there that reads its current texts,
  // and `lastTexts` calls it anew each time.
  const texts = await alice.evaluateHandle(async (peerID) => {
    const { data: chat } = await session.IMSDK.getOneConversation({ sourceID: peerID, sessionType: 1 });
    const { conversationID } = chat;
    const history = session.createHistory(conversationID);
    await history.open();
    session.keepCurrent(history);
    return () => history.store.getState().messageList.map(({ textElem }) => textElem?.content);
  }, benID);
  const lastTexts = (count: number) => texts.evaluate((read, from) => read().slice(-from), count);
  expect(await lastTexts(1)).toEqual(['before']);

  // Takes just this context off the network; Ben's page can go on sending.
  await alice.context().setOffline(true);
  await expect.poll(() => alice.evaluate(() => session.connection().state)).not.toBe('connected');
  const missed = Array.from({ length: 45 }, (_, index) => `missed ${index}`);
  for (const text of missed) await sendText(ben, aliceID, text);
  await alice.context().setOffline(false);
  await expectConnected(alice);
  // A new message arrives on top of the gap, so showing it without loading the missed ones would
  // leave a hole.
  await sendText(ben, aliceID, 'after');
  // 47 is `before`, the 45 missed ones and `after`; the comparison also catches repeats and a
  // wrong order.
  await expect.poll(() => lastTexts(47)).toEqual(['before', ...missed, 'after']);
});

/** What the person has read, after one more sign of the end and all that the page does within three seconds of it. */
async function toldAtLast(phone: Page): Promise<string[]> {
  // The call is refused because the device is no longer signed in, and that refusal is the further
  // sign of the end.
  await expect(phone.evaluate(() => session.removeOtherDevices())).rejects.toThrow();
  // Needs `clock.install` to have run on this page; the three seconds then pass without real
  // waiting.
  await phone.clock.runFor(3000);
  return phone.evaluate(() => session.ended);
}

test('a removed device learns why, once', async ({ browser }) => {
  const [phone, laptop] = [await signIn(browser, 'alice'), await signIn(browser, 'alice')];
  // Installed after the sign-in, which still runs on real time.
  await phone.clock.install();
  await laptop.evaluate(() => session.removeOtherDevices());
  await expect.poll(() => phone.evaluate(() => session.ended)).toEqual(['deviceRemoved']);
  expect(await toldAtLast(phone)).toEqual(['deviceRemoved']);
  expect(await phone.evaluate(() => session.connection().state)).toBe('sessionInvalid');
  // The device that did the removing stays connected and is told nothing.
  expect(await laptop.evaluate(() => [session.ended, session.connection().state])).toEqual([[], 'connected']);
});

test('a device that was removed while it was away learns why at its next start, once', async ({ browser }) => {
  const [phone, laptop] = [await signIn(browser, 'chen'), await signIn(browser, 'chen')];
  const address = phone.url();
  // Leaving the page ends its connection but keeps its stored session, so the removal goes unheard
  // until the next start.
  await phone.goto('about:blank');
  await laptop.evaluate(() => session.removeOtherDevices());
  // Before the page loads, so that timers set during its start run on the installed clock too.
  await phone.clock.install();
  await phone.goto(address);
  await phone.waitForFunction(() => 'session' in window);
  // Waits for at least one reason; the next line then checks that it stays at exactly one.
  await expect.poll(() => phone.evaluate(() => session.ended.length)).toBeGreaterThan(0);
  expect(await toldAtLast(phone)).toEqual(['deviceRemoved']);
});

test('a page that hangs leaves a record of it', async ({ browser }) => {
  const page = await openPage(browser);
  await page.evaluate(async () => {
    session.probeWatchdog('test');
    session.markCheckpoint('before the loop');
    // the watchdog hears of it at the page's next sign of life
    await new Promise((resolve) => setTimeout(resolve, 2500));
    // Blocks the page's main thread for nine seconds; no timer or event of the page runs
    // meanwhile.
    for (const end = Date.now() + 9000; Date.now() < end; );
  });
  const readRecord = () =>
    page.evaluate(
      () =>
        new Promise((resolve) => {
          const opening = indexedDB.open('vrelmoot-watchdog');
          opening.onsuccess = () => {
            const reading = opening.result.transaction('freezes').objectStore('freezes').getAll();
            reading.onsuccess = () => {
              // The poll opens the database again on each try, so each connection is closed after
              // its read.
              opening.result.close();
              resolve(reading.result.map(({ lastCheckpoint, recoveredAt }) => [lastCheckpoint.label, recoveredAt > 0]));
            };
          };
        }),
    );
  // One record, naming the last checkpoint before the loop and marked as recovered once the page
  // came back.
  await expect.poll(readRecord).toEqual([['before the loop', true]]);
});

test('pushes make one notification per chat; reading takes it away, a click opens the chat', async ({ browser }) => {
  const page = await signIn(browser, 'ben', { permissions: ['notifications'], serviceWorkers: 'allow' });
  const permission = await page.evaluate(() => Notification.permission);
  test.skip(permission !== 'granted', 'this build of the browser shows no notifications');
  const devTools = await page.context().newCDPSession(page);
  // Listening begins before `ServiceWorker.enable`, so that no update is missed. An update may
  // carry an empty list, hence the check for a registration.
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
    // Sent before the first push: the notifications are expected under the chat's name, not under
    // the `from the server` title that the push carries.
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
      // Sorted, since the order of the notifications does not matter here; the expected lists with
      // two entries are sorted likewise.
      return (await registration.getNotifications()).map(({ title, body }) => [title, body]).sort();
    });

  await push({ conversationID: chat.conversationID, senderID: chat.userID, contentType: 101, text: 'first' });
  await expect.poll(shown).toEqual([[chat.showName, 'first']]);
  await push({ conversationID: chat.conversationID, senderID: chat.userID, contentType: 110, customType: 930 });
  // The second push for this chat replaces its notification and raises the count, rather than
  // adding another.
  await expect.poll(shown).toEqual([[chat.showName, '[2 messages] [Red packet]']]);
  await push({ conversationID: 'sg_1', contentType: 102 }, { title: 'Hikers' });
  await expect.poll(shown).toEqual(
    [
      [chat.showName, '[2 messages] [Red packet]'],
      ['Hikers', '[Image]'],
    ].sort(),
  );

  // A second device of Ben's. Reading the chat there has to take the notification away on the
  // first one.
  const [laptop, alice] = await Promise.all([signIn(browser, 'ben'), signIn(browser, 'alice')]);
  await sendText(alice, await selfID(laptop), 'read me on your laptop');
  // The laptop must have the message before it marks the chat as read, or the mark could miss it.
  await expect.poll(async () => (await listed(laptop, chat.userID)).text).toBe('read me on your laptop');
  await laptop.evaluate((id) => session.IMSDK.markConversationMessageAsRead(id), chat.conversationID);
  await expect.poll(shown).toEqual([['Hikers', '[Image]']]);

  const [worker] = page.context().serviceWorkers();
  await worker?.evaluate(async () => {
    const scope = globalThis as unknown as { registration: ServiceWorkerRegistration };
    // One notification is left by now, so the first is the Hikers one.
    const [notification] = await scope.registration.getNotifications();
    // A test cannot click a system notification, so the event is made inside the worker.
    // `Reflect.get` fetches its class without needing a declared type.
    const Click = Reflect.get(globalThis, 'NotificationEvent');
    dispatchEvent(new Click('notificationclick', { notification }));
  });
  // The click must reach the open page and put the chat on top of its chats stack.
  await expect.poll(() => page.evaluate(() => session.nav().stacks.chats.at(-1)?.path)).toBe('/chat/sg_1');
  await expect.poll(shown).toEqual([]);
});
