import { type Browser, expect, type Page, test } from '@playwright/test';
import { DEMO_PASSWORD, startTestPlatform, type TestPlatform } from '../../app/platform';
import { serveSources } from '../serveSources';
import type { CorePage } from './harness';
import { type Signed, signIn, startCore } from './openCore';

declare const core: CorePage;

// One server and one platform serve all tests of this file.
test.describe.configure({ mode: 'default' });

let served: Awaited<ReturnType<typeof serveSources>>;
let platform: TestPlatform;

test.beforeAll(async () => {
  [served, platform] = await Promise.all([serveSources('core'), startTestPlatform()]);
});

test.afterAll(async () => {
  await platform?.stop();
  await served?.close();
});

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
  const chat = `si_${[alice.signed.userID, ben.signed.userID].sort().join('_')}`;

  const written = ["it's Alice", 'und Ben 😀', '100% "quoted"'];
  const say = (from: Page, to: Signed, text: string) =>
    from.evaluate(([recvID, content]) => core.say(recvID, content), [to.userID, text] as const);
  await say(alice.page, ben.signed, written[0] ?? '');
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
    expect((await textsIn(page, chat)).slice(-3)).toEqual(written);
  }
});
