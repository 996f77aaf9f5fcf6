/*
 * Puts the app into trouble in real browser pages and checks that nothing is lost or doubled:
 * reloads, full storage, aborted downloads, a worker that never loads and a locked database. One
 * platform is started for the tests below and stopped after them. The helpers from ./people act as
 * the person with the phone, while routes, a devtools session or a second page of the same context
 * cause the trouble. Since alice and ben write to each other in more than one test on the same
 * platform, texts have to differ between tests or the counts of bubbles would no longer be exact.
 */
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import {
  bubble,
  composerInput,
  openApp,
  openChat,
  openPhone,
  pageWaits,
  reload,
  sendButton,
  signIn,
  tap,
  write,
} from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;

test.beforeAll(async () => {
  platform = await startTestPlatform();
});

// If the platform failed to start, the variable is still undefined and this hook runs all the
// same; the question mark keeps a second error from covering the first.
test.afterAll(() => platform?.stop());

test('texts outlive a page that reloads right after "send", and arrive once and in order', async ({ browser }) => {
  const [alice, ben] = await Promise.all([
    openPhone(browser, platform.url, 'alice'),
    openPhone(browser, platform.url, 'ben'),
  ]);
  await openChat(alice, 'Ben Castor');
  const texts = Array.from({ length: 6 }, (_, n) => `sent and reloaded ${n}`);
  for (const text of texts) {
    await composerInput(alice).fill(text);
    // Click and reload run in one call inside the page. Two calls from the test would leave a gap
    // between them in which the app could finish sending.
    await sendButton(alice).evaluate((button: HTMLElement) => {
      button.click();
      location.reload();
    });
    // Nobody opens the chat again within the loop, so the app has to come back to it by itself
    // after each reload.
    await composerInput(alice).waitFor();
  }
  await openChat(ben, 'Alice Moor');
  for (const page of [alice, ben]) {
    // A count of one fails for a lost text as well as for a doubled one.
    for (const text of texts) await expect(bubble(page, text)).toHaveCount(1);
    // The words that the six texts share find all the bubbles, and a list given to toContainText
    // has to match them in number and in order.
    await expect(bubble(page, 'sent and reloaded')).toContainText(texts);
  }
  await expect(composerInput(alice)).toHaveValue('');
});

test('a phone without room for the messages says so, and goes on once there is some', async ({ page, context }) => {
  const devtools = await context.newCDPSession(page);
  const { origin } = new URL(platform.url);
  // The quota is in bytes. It is set before the first visit, so the app never has room to start
  // with.
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  await page.goto(platform.url);
  await signIn(page, 'olive');
  await expect(page.getByText('Not enough storage.')).toBeVisible();
  // Without a size the override ends and the browser's usual quota applies again.
  await devtools.send('Storage.overrideQuotaForOrigin', { origin });
  // the next page comes late: a change of the history must not call it off
  await page.route(`${origin}/`, (route) => setTimeout(() => void route.continue(), 1500));
  await tap(page.locator('#vq-overlay-root').getByRole('button', { name: 'Retry' }));
  await page.getByTestId('conversation-row').first().waitFor();
});

for (const [what, file] of [
  ['styles', 'index-*.css'],
  ['scripts', 'index-*.js'],
]) {
  // The route gives up after two aborts, so the third request for the file gets through and the
  // app has to ask that often.
  test(`a first visit over a bad line, on which the ${what} get lost, shows the app in the end`, async ({ page }) => {
    // with the page, and when it asks for them again
    await page.route(`**/assets/${file}`, (route) => route.abort(), { times: 2 });
    await page.goto(platform.url);
    // Browsers give the body a margin of 8px by default, so 0px shows that the styles have
    // arrived.
    await expect(page.locator('body')).toHaveCSS('margin', '0px');
    await page.getByTestId('login-account').waitFor();
  });
}

test("a phone on which the core's own thread does not start works all the same", async ({ page }) => {
  // This route has no limit on its aborts: the app has to open without the worker, not merely try
  // again.
  await page.route('**/assets/sdk.worker-*', (route) => route.abort());
  await openApp(page, platform.url, 'ben');
});

test('a database that does not answer any more is replaced, and nothing unsent waits for it', async ({ browser }) => {
  const context = await browser.newContext();
  // The page is closed further down and replaced by another of the same context, which finds the
  // same storage.
  let alice = await context.newPage();
  await openApp(alice, platform.url, 'alice');
  await openChat(alice, 'Ben Castor');
  // As WebKit leaves a database whose page ended in the middle of a request: it opens, and does nothing.
  const locked = await context.newPage();
  // A plain file of the same origin gives this page access to the app's databases without running
  // the app in it.
  await locked.goto(`${platform.url}/build-info.json`);
  const lock = () =>
    locked.evaluate(async () => {
      const names = (await indexedDB.databases()).map(({ name = '' }) => name);
      // The app's database is picked by its name, digits followed by ".sqlite", as in "12.sqlite".
      const opening = indexedDB.open(names.find((name) => /^\d+\.sqlite$/.test(name)) ?? '');
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      // Transactions that write to the same store run one after the other, so the app's next one
      // has to wait until this one ends.
      const pages = opening.result.transaction('pages', 'readwrite').objectStore('pages');
      await new Promise<void>((resolve) => {
        // Each answer asks the next question at once. An IndexedDB transaction commits when it has
        // no requests left, so this one stays open as long as its page does. The promise resolves
        // with the first call, and the later calls of resolve do nothing.
        const goOn = () => {
          pages.getKey(0).onsuccess = goOn;
          resolve();
        };
        goOn();
      });
    });

  await context.setOffline(true);
  await write(alice, 'written in a tunnel');
  // so soon it would count as a second tap on "Send", which stood there
  await pageWaits(alice, 400);
  await tap(alice.getByRole('button', { name: 'More actions' }));
  const choosing = alice.waitForEvent('filechooser');
  await tap(alice.locator('[data-plus="file"]'));
  await (await choosing).setFiles({
    name: 'route.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('left, then right'),
  });
  for (const sent of ['written in a tunnel', 'route.txt']) await bubble(alice, sent).waitFor();
  await lock();
  // The page goes before the line comes back, so the old page cannot send what is waiting: the new
  // one has to find and send it.
  await alice.close();
  await context.setOffline(false);

  const ben = await openPhone(browser, platform.url, 'ben');
  await openChat(ben, 'Alice Moor');
  const expectBothOnce = async (page: Page) => {
    for (const sent of ['written in a tunnel', 'route.txt']) await expect(bubble(page, sent)).toHaveCount(1);
  };
  alice = await context.newPage();
  await alice.goto(platform.url);
  await openChat(alice, 'Ben Castor');
  await expectBothOnce(ben);
  await expectBothOnce(alice);

  // The browser was closed: the first database answers again, with all that is new.
  await locked.close();
  await write(alice, 'out of it');
  await bubble(ben, 'out of it').waitFor();
  await reload(alice);
  await bubble(alice, 'out of it').waitFor();
  await expectBothOnce(alice);
  await expect(alice.getByRole('button', { name: /Not sent/ })).toHaveCount(0);
  // The spare database may take a moment to go, hence the poll; in the end a single one is left.
  await expect
    .poll(() =>
      alice.evaluate(async () => (await indexedDB.databases()).filter(({ name }) => /sqlite$/.test(name ?? ''))),
    )
    .toHaveLength(1);
});
