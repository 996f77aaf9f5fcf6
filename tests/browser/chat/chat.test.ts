import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, expect, type Page } from '@playwright/test';
import { startPlatform } from '../../../platform/server/main';
import { test } from '../../test';
import { buildPage } from '../session/buildPage';
import type { SessionPage } from '../session/page/main';
import type { ChatPage } from './page/main';

declare const session: SessionPage;
declare const chat: ChatPage;

const PASSWORD = 'Paper-lantern-8';

let built: Awaited<ReturnType<typeof buildPage>>;
let platform: Awaited<ReturnType<typeof startPlatform>>;
let dataDir = '';

test.beforeAll(async () => {
  built = await buildPage('tests/browser/chat/page');
  dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-chat-'));
  const settings = { demoPassword: PASSWORD, enforceDevices: false };
  platform = await startPlatform({ port: 0, dataDir, appDir: built.dir, settings });
});
test.afterAll(async () => {
  await platform?.close();
  built?.remove();
  rmSync(dataDir, { recursive: true, force: true });
});

const isConnected = (page: Page) =>
  page.waitForFunction(() => session.connection().firstSyncSettled && session.connection().state === 'connected');

async function signIn(browser: Browser, account: string): Promise<{ page: Page; userID: string }> {
  const context = await browser.newContext();
  const page = await context.newPage();
  page.on('pageerror', (error) => console.error(account, error));
  await page.goto(`${platform.url}/index.html`);
  await page.waitForFunction(() => 'session' in window && 'chat' in window);
  await page.evaluate(([name, password]) => session.signIn(name, password), [account, PASSWORD] as const);
  await isConnected(page);
  return { page, userID: await page.evaluate(() => session.user().selfInfo.userID) };
}

const signInBoth = (browser: Browser, first: string, second: string) =>
  Promise.all([signIn(browser, first), signIn(browser, second)]);

/** Opens the chat with a person and waits for its first screen. */
async function openChatWith(page: Page, userID: string): Promise<void> {
  await page.evaluate(async (sourceID) => {
    const { data } = await session.IMSDK.getOneConversation({ sourceID, sessionType: 1 });
    chat.open(data.conversationID);
  }, userID);
  await page.waitForFunction((peerID) => {
    const current = chat.current();
    return current?.subject.peerID === peerID && current.phase === 'ready';
  }, userID);
}

const write = (page: Page, text: string) =>
  page.evaluate(async (content) => {
    const { conversationID, targetUserID } = chat.current()?.subject ?? { conversationID: '' };
    const result = await chat.sendChatMessage(
      { conversationID, userID: targetUserID },
      { kind: 'text', text: content },
    );
    return result.ok;
  }, text);

const texts = (page: Page, count: number) =>
  page.evaluate(
    (length) =>
      chat
        .current()
        ?.items.slice(-length)
        .map(({ textElem }) => textElem?.content),
    count,
  );

const last = (page: Page) =>
  page.evaluate(() => {
    const message = chat.current()?.items.at(-1);
    return message && { text: message.textElem?.content, status: message.status, isRead: message.isRead };
  });

const unreadOf = (page: Page, userID: string) =>
  page.evaluate(
    (id) => session.conversations().conversationList.find((listed) => listed.userID === id)?.unreadCount,
    userID,
  );

test('two people write to each other: typing, order, read marks', async ({ browser }) => {
  const [alice, ben] = await signInBoth(browser, 'alice', 'ben');
  await openChatWith(ben.page, alice.userID);
  expect(await write(ben.page, 'hello')).toBe(true);
  await expect.poll(() => last(ben.page)).toEqual({ text: 'hello', status: 2, isRead: false });

  await openChatWith(alice.page, ben.userID);
  expect((await last(alice.page))?.text).toBe('hello');
  await expect.poll(() => last(ben.page)).toEqual({ text: 'hello', status: 2, isRead: true });
  await expect.poll(() => unreadOf(alice.page, ben.userID)).toBe(0);

  await alice.page.evaluate(() => chat.reportTyping(chat.current()?.subject.conversationID ?? '', true));
  await expect.poll(() => ben.page.evaluate(() => chat.current()?.isPeerTyping)).toBe(true);
  await expect.poll(() => ben.page.evaluate(() => chat.current()?.isPeerTyping)).toBe(false);

  const lines = Array.from({ length: 20 }, (_, index) => `line ${index}`);
  for (const [index, line] of lines.entries()) {
    await write([alice, ben][index % 2]?.page ?? alice.page, line);
    // a text shows before it has arrived, and the server's order holds
    await expect.poll(() => last(alice.page)).toMatchObject({ text: line, status: 2 });
  }
  await expect.poll(() => texts(alice.page, 21)).toEqual(['hello', ...lines]);
  await expect.poll(() => texts(ben.page, 21)).toEqual(['hello', ...lines]);

  // Both writing at once end up with the same order.
  await Promise.all([alice, ben].flatMap(({ page }) => ['a', 'b', 'c'].map((text) => write(page, text))));
  await expect.poll(async () => (await texts(ben.page, 6))?.toSorted()).toEqual(['a', 'a', 'b', 'b', 'c', 'c']);
  const bothLists = () => Promise.all([texts(alice.page, 26), texts(ben.page, 26)]);
  await expect
    .poll(async () => {
      const [atAlice, atBen] = await bothLists();
      return atAlice?.join() === atBen?.join();
    })
    .toBe(true);
});

test('a chat with many unread messages opens at the first of them and pages both ways', async ({ browser }) => {
  const [chen, olive] = await signInBoth(browser, 'chen', 'olive');
  await openChatWith(chen.page, olive.userID);
  await write(chen.page, 'read until here');
  await expect.poll(() => last(chen.page)).toMatchObject({ status: 2 });
  await chen.page.evaluate(() => chat.close());

  const missed = Array.from({ length: 230 }, (_, index) => `missed ${index}`);
  await openChatWith(olive.page, chen.userID);
  for (const text of missed) await write(olive.page, text);
  await expect.poll(() => unreadOf(chen.page, olive.userID)).toBe(230);

  await openChatWith(chen.page, olive.userID);
  const opened = await chen.page.evaluate(() => {
    const { items = [], unreadDividerID, hasMoreNew } = chat.current() ?? {};
    const first = items.find(({ clientMsgID }) => clientMsgID === unreadDividerID);
    return { first: first?.textElem?.content, hasMoreNew, size: items.length <= 41 };
  });
  expect(opened).toEqual({ first: 'missed 0', hasMoreNew: true, size: true });

  await chen.page.evaluate(async () => {
    while (chat.current()?.hasMoreNew) await chat.current()?.loadNewer();
    while (chat.current()?.hasMoreOld) await chat.current()?.loadOlder();
  });
  expect(await texts(chen.page, 231)).toEqual(['read until here', ...missed]);
  expect(await write(chen.page, 'caught up')).toBe(true);
  await expect.poll(() => texts(olive.page, 2)).toEqual(['missed 229', 'caught up']);
  await expect.poll(() => unreadOf(chen.page, olive.userID)).toBe(0);
});

test('what could not be sent is sent again, once, and nothing that was missed is missing', async ({ browser }) => {
  test.slow();
  const [alice, ben] = await signInBoth(browser, 'alice', 'ben');
  await Promise.all([openChatWith(alice.page, ben.userID), openChatWith(ben.page, alice.userID)]);
  await write(alice.page, 'before');
  await expect.poll(() => last(ben.page)).toMatchObject({ text: 'before' });

  await alice.page.context().setOffline(true);
  await expect.poll(() => alice.page.evaluate(() => session.connection().state)).not.toBe('connected');
  await write(alice.page, 'into the dark');
  expect(await last(alice.page)).toMatchObject({ text: 'into the dark', status: 1 });
  const missed = Array.from({ length: 60 }, (_, index) => `missed ${index}`);
  for (const text of missed) await write(ben.page, text);
  await expect.poll(() => last(alice.page)).toMatchObject({ status: 3 });

  await alice.page.context().setOffline(false);
  await isConnected(alice.page);
  await expect
    .poll(async () => (await texts(alice.page, 62))?.filter((text) => text?.startsWith('missed')))
    .toEqual(missed);

  const outcomes = await alice.page.evaluate(async () => {
    const { items = [], subject } = chat.current() ?? {};
    const failed = items.find(({ status }) => status === 3);
    const target = { conversationID: subject?.conversationID ?? '', userID: subject?.targetUserID };
    if (!failed) return [];
    return Promise.all([chat.resendChatMessage(target, failed), chat.resendChatMessage(target, failed)]);
  });
  expect(outcomes.map(({ status }) => status)).toEqual(['sent', 'pending']);
  await expect.poll(() => texts(ben.page, 62)).toEqual(['before', ...missed, 'into the dark']);
  await expect.poll(() => texts(alice.page, 62)).toEqual(['before', ...missed, 'into the dark']);
});

test('pictures that are sent together arrive together, and a file arrives whole', async ({ browser }) => {
  const [alice, ben] = await signInBoth(browser, 'alice', 'ben');
  await Promise.all([openChatWith(alice.page, ben.userID), openChatWith(ben.page, alice.userID)]);
  const outcomes = await alice.page.evaluate(async () => {
    const { conversationID = '', targetUserID } = chat.current()?.subject ?? {};
    const target = { conversationID, userID: targetUserID };
    const paint = async (name: string, width: number, height: number) => {
      const canvas = new OffscreenCanvas(width, height);
      canvas.getContext('2d')?.fillRect(0, 0, 5, 5);
      return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
    };
    const files = [await paint('large.png', 4000, 3000), await paint('small.png', 30, 40)];
    const pictures = await chat.sendChatMessage(target, { kind: 'image', files, original: false, caption: 'look' });
    const document = new File(['all of it'], 'notes.txt', { type: 'text/plain' });
    const file = await chat.sendChatMessage(target, { kind: 'file', file: document });
    if (!pictures.ok || !file.ok) return [pictures, file];
    return [...(await pictures.settled), ...(await file.settled)].map(({ status }) => status);
  });
  expect(outcomes).toEqual(['sent', 'sent', 'sent']);
  const readReceived = () =>
    ben.page.evaluate(async () => {
      const received = chat.current()?.items.slice(-3) ?? [];
      const sizes = received.flatMap(({ pictureElem }) => pictureElem?.sourcePicture.width ?? []);
      const captions = received.flatMap(({ ex }) => (ex ? (JSON.parse(ex).caption ?? '') : []));
      const url = received.find(({ fileElem }) => fileElem)?.fileElem?.sourceUrl;
      return { sizes, captions, file: url && (await (await fetch(url)).text()) };
    });
  await expect.poll(readReceived).toEqual({ sizes: [1920, 30], captions: ['', 'look'], file: 'all of it' });
});

test('a draft follows the person to another device and outlives the page', async ({ browser }) => {
  const [phone, laptop] = await signInBoth(browser, 'chen', 'chen');
  const { userID } = await signIn(browser, 'ben');
  await Promise.all([openChatWith(phone.page, userID), openChatWith(laptop.page, userID)]);
  const draftOf = (page: Page) => page.evaluate(() => chat.draftTextOf(chat.current()?.subject.conversationID ?? ''));
  await phone.page.evaluate(() => chat.saveDraft(chat.current()?.subject.conversationID ?? '', 'half a thought'));
  await expect.poll(() => draftOf(laptop.page)).toBe('half a thought');
  await phone.page.evaluate(() => {
    chat.saveDraft(chat.current()?.subject.conversationID ?? '', 'typed a moment before');
    location.reload();
  });
  await phone.page.waitForFunction(() => 'session' in window && 'chat' in window);
  await isConnected(phone.page);
  await openChatWith(phone.page, userID);
  expect(await draftOf(phone.page)).toBe('typed a moment before');
});

test('an operator corrects a message and takes it back, for both', async ({ browser }) => {
  const [olive, ben] = await signInBoth(browser, 'olive', 'ben');
  await Promise.all([openChatWith(olive.page, ben.userID), openChatWith(ben.page, olive.userID)]);
  await write(olive.page, 'tpyo');
  await expect.poll(() => last(ben.page)).toMatchObject({ text: 'tpyo' });
  const changeLast = (change: 'edit' | 'delete') =>
    olive.page.evaluate(async (what) => {
      const { items = [], subject } = chat.current() ?? {};
      const message = items.at(-1);
      const conversationID = subject?.conversationID ?? '';
      if (!message) return undefined;
      return what === 'edit'
        ? chat.editChatMessage(conversationID, message, ' typo ')
        : chat.messageDeletePath(conversationID, [message]);
    }, change);
  expect(await changeLast('edit')).toEqual({ ok: true });
  expect(await last(olive.page)).toMatchObject({ text: 'typo' });
  await expect.poll(() => last(ben.page)).toMatchObject({ text: 'typo' });
  expect(await changeLast('delete')).toBe('done');
  await expect.poll(async () => (await last(ben.page))?.text).not.toBe('typo');
  expect((await last(olive.page))?.text).not.toBe('typo');
});
