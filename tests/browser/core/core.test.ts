/*
 * Runs the IM core in real browser pages against a test platform started once for all tests here.
 * Each test signs in over HTTP, loads the harness page and logs its core in, then drives it
 * through `core` inside the page and checks message texts or stored databases from outside.
 * Calling startCore again on the same page stands for a reload: page memory is lost, while the
 * browser context keeps its storage. Tests share the platform's data, so they compare the last
 * messages or a count taken earlier, not a whole history.
 */
import { type Browser, expect, type Page } from '@playwright/test';
import { DEMO_PASSWORD, startTestPlatform, type TestPlatform } from '../../app/platform';
import { test } from '../../test';
import { serveSources } from '../serveSources';
import type { CorePage } from './harness';
import { type Signed, signIn, startCore } from './openCore';

/**
 * Exists only in the page. Callbacks given to evaluate run there and cannot see test variables, so
 * values such as IDs are passed as arguments.
 */
declare const core: CorePage;

let served: Awaited<ReturnType<typeof serveSources>>;
let platform: TestPlatform;

test.beforeAll(async ({ canSuspend }) => {
  [served, platform] = await Promise.all([serveSources('core', canSuspend), startTestPlatform()]);
});

test.afterAll(async () => {
  // Either may be undefined if beforeAll failed, and the cleanup must not fail over that.
  await platform?.stop();
  await served?.close();
});

/**
 * A new context per call gives each account its own storage; pages opened later in that context
 * share it. The time in the device ID keeps repeated sign-ins of one account apart.
 */
async function open(browser: Browser, account: string): Promise<{ page: Page; signed: Signed }> {
  const page = await (await browser.newContext()).newPage();
  const signed = await signIn(platform.url, account, DEMO_PASSWORD, `core-test-${account}-${Date.now()}`);
  await startCore(page, served.url, signed);
  return { page, signed };
}

const textsIn = (page: Page, conversationID: string) => page.evaluate((id) => core.texts(id), conversationID);

test('two people write to each other in two browsers, and everything is there after a reload', async ({ browser }) => {
  const [alice, ben] = await Promise.all([open(browser, 'alice'), open(browser, 'ben')]);
  expect(await alice.page.evaluate(() => core.mode())).toBe('worker');
  // Sorting makes the ID the same from both sides: users "b" and "a" give si_a_b whoever writes.
  // The sort compares strings, so "10" comes before "9".
  const chat = `si_${[alice.signed.userID, ben.signed.userID].sort().join('_')}`;

  const written = ["it's Alice", 'und Ben 😀', '100% "quoted"'];
  const say = (from: Page, to: Signed, text: string) =>
    from.evaluate(([recvID, content]) => core.say(recvID, content), [to.userID, text] as const);
  await say(alice.page, ben.signed, written[0] ?? '');
  // Waiting for each arrival before the answer is written fixes the order that is compared below.
  await ben.page.waitForFunction((text) => core.arrivals.has(text), written[0] ?? '');
  await say(ben.page, alice.signed, written[1] ?? '');
  await alice.page.waitForFunction((text) => core.arrivals.has(text), written[1] ?? '');
  await platform.restart();
  await say(alice.page, ben.signed, written[2] ?? '');
  // It may have come with the sync after the outage, which raises no message event.
  await expect.poll(async () => (await textsIn(ben.page, chat)).slice(-3)).toEqual(written);

  // A second tab has a database of its own.
  const secondTab = await ben.page.context().newPage();
  await startCore(secondTab, served.url, ben.signed);
  await startCore(alice.page, served.url, alice.signed);
  await startCore(ben.page, served.url, ben.signed);
  for (const page of [alice.page, ben.page, secondTab]) {
    // Only the last three, as the accounts may already have older messages with each other.
    expect((await textsIn(page, chat)).slice(-3)).toEqual(written);
  }
});

test('what a second window could not send any more is sent by the next one', async ({ browser }) => {
  const olive = await open(browser, 'olive');
  const chat = `si_${olive.signed.userID}_${olive.signed.userID}`;
  const second = await olive.page.context().newPage();
  await startCore(second, served.url, olive.signed);
  // Applies to the whole context, so the first page is offline too until it is switched back
  // below.
  await second.context().setOffline(true);
  await second.evaluate(async (recvID) => {
    const message = (await core.call('createTextMessage', 'written without a network')) as { clientMsgID: string };
    // Not awaited, since without a network it may not settle; the catch keeps a late failure from
    // becoming an unhandled rejection. The awaited lookup after it makes the tab stay until the
    // core has answered a call made after the send.
    core.call('sendMessage', { recvID, groupID: '', message }).catch(() => {});
    const conversationID = `si_${recvID}_${recvID}`;
    await core.call('findMessageList', [{ conversationID, clientMsgIDList: [message.clientMsgID] }]);
  }, olive.signed.userID);
  await second.close();
  await olive.page.context().setOffline(false);
  await startCore(olive.page, served.url, olive.signed);
  await expect.poll(() => textsIn(olive.page, chat)).toContain('written without a network');
  const files = () =>
    olive.page.evaluate(async () =>
      (await indexedDB.databases()).flatMap(({ name }) => (name?.endsWith('.sqlite') ? [name] : [])),
    );
  // One file must remain: the database named after the user, with none left over from the closed
  // window.
  await expect.poll(files).toEqual([`${olive.signed.userID}.sqlite`]);
});

test('a damaged database is filled anew', async ({ browser }) => {
  const { page, signed } = await open(browser, 'alice');
  const chats = () => page.evaluate(() => core.call('getAllConversationList')) as Promise<unknown[]>;
  const { length } = await chats();
  expect(length).toBeGreaterThan(0);
  // Overwrites the stored pages behind the core's back: every key but the first gets 8192 bytes of
  // 7. Waiting for oncomplete ensures the damage is committed before the reload.
  await page.evaluate(async (name) => {
    const request = indexedDB.open(name);
    await new Promise((resolve) => {
      request.onsuccess = resolve;
    });
    const transaction = request.result.transaction('pages', 'readwrite');
    const pages = transaction.objectStore('pages');
    const keys = pages.getAllKeys();
    keys.onsuccess = () => {
      // Page 1 is held in memory.
      for (const key of keys.result.slice(1)) pages.put(new Uint8Array(8192).fill(7), key);
    };
    await new Promise((resolve) => {
      transaction.oncomplete = resolve;
    });
    request.result.close();
  }, `${signed.userID}.sqlite`);
  await startCore(page, served.url, signed);
  // The same number of conversations as before the damage.
  expect(await chats()).toHaveLength(length);
});
