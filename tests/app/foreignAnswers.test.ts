/*
 * Puts a gateway between the app and the platform that gives foreign answers to chosen requests,
 * and checks that the app recovers and does not hold on to them. The platform lasts for the whole
 * run, while each test gets its own gateway and so begins with nothing spoilt. Pages opened at the
 * gateway's address are affected; those opened at the platform's own are not and serve as
 * witnesses of what really arrived. Spoils are used up in the order they were added, and mend
 * drops those that are left.
 */
import { readFile } from 'node:fs/promises';
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { type Gateway, startGateway } from './gateway';
import { buttonOf, chatRow, composerInput, confirm, openChat, openPhone, reload, signIn, signUp, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

// it keeps what answers it gets
test.use({ serviceWorkers: 'allow' });

let platform: TestPlatform;
let gateway: Gateway;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.beforeEach(async () => {
  gateway = await startGateway(platform.url);
});
test.afterEach(() => gateway.stop());
test.afterAll(() => platform.stop());

/**
 * A registration alone is not enough, as its worker may still be installing; it has to be active
 * and activated.
 */
const hasWorker = (page: Page) =>
  page.evaluate(async () => (await navigator.serviceWorker.getRegistration())?.active?.state === 'activated');

test('a sign-in page in the place of the app and its files does not stay', async ({ page }) => {
  // Lasts until mend unless a number is given. The function it returns tells how many uses are
  // left.
  const spoil = (part: string, times = Number.POSITIVE_INFINITY) =>
    gateway.spoil({ part, answer: 'signInPage', times });
  // asked for by the first installation of the service worker
  const timesLeft = spoil('index.html', 1);
  spoil('.wasm');
  await page.goto(gateway.url);
  await signIn(page, 'alice');
  await page.getByTestId('tab-chats').waitFor();
  // First the spoilt answer must have been used, 1 down to 0. Asked earlier, the check below would
  // pass simply because no worker had been registered yet.
  await expect.poll(timesLeft).toBe(0);
  const isRegistered = () => page.evaluate(async () => Boolean(await navigator.serviceWorker.getRegistration()));
  await expect.poll(isRegistered).toBe(false);
  await reload(page);
  // The page of the app now comes through, so the second installation succeeds although '.wasm' is
  // still being spoilt until mend.
  await expect.poll(() => hasWorker(page)).toBe(true);

  gateway.mend();
  // Now the stored objects, such as the pictures in the rows, are answered with a web page. The
  // list must appear regardless, and once mended the picture must load, which it could not if the
  // false answer had been kept.
  spoil('/object/');
  await reload(page);
  await chatRow(page, 'Ben Castor').waitFor();
  gateway.mend();
  await reload(page);
  // a small copy may stay under the sharp one
  await expect(chatRow(page, 'Ben Castor').locator('img[data-loaded]').last()).toBeVisible();
  await openChat(page, 'Ben Castor');
  const message = page.getByText('Do you still have the key to the shed?');
  await expect(message).toBeVisible();
  // Without a network, the reload has to get both the app and the message from what the browser
  // has kept.
  await page.context().setOffline(true);
  await reload(page);
  await expect(message).toBeVisible();
});

const role = (page: Page, name: string) => page.locator(`[data-vq-role="${name}"]`);

async function attach(page: Page, entry: 'photo' | 'file', name: string, buffer: Buffer): Promise<void> {
  await tap(page.getByRole('button', { name: 'More actions' }));
  // The wait for the chooser starts before the tap, or the event could pass unheard.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), tap(page.locator(`[data-plus="${entry}"]`))]);
  await chooser.setFiles([{ name, mimeType: entry === 'photo' ? 'image/png' : 'text/plain', buffer }]);
}

/** The link by which people join a group of the person's own. */
async function inviteLink(page: Page, group: string): Promise<string> {
  await openChat(page, group);
  await composerInput(page).waitFor();
  // The address holds the id behind 'sg_', and the call wants it without that prefix. Waiting for
  // the composer makes sure the address is already that of the group.
  const [, groupID] = /sg_(\w+)/.exec(page.url()) ?? [];
  const headers = { token: await page.evaluate(() => localStorage.getItem('vrel_chat_token') ?? '') };
  const answer = await page.request.post(`${platform.url}/api/group/invite_link/enable`, {
    headers,
    data: { groupID },
  });
  // The token was asked for at the platform directly, so no spoil touches it, but the link leads
  // through the gateway, where its use is to be disturbed.
  return `${gateway.url}/#/join/group?t=${(await answer.json()).data.token}`;
}

test('what the server has done comes right, whoever answers in its place', async ({ browser }) => {
  // Both match the same address and serve one request each: the first connection is dropped, the
  // next request gets a 502, and a later one passes. The platform has already handled the spoilt
  // ones, so the app meets an account that may exist by then.
  gateway.spoil({ part: '/account/register', answer: 'repeated' });
  gateway.spoil({ part: '/account/register', answer: 'badGateway' });
  const wanda = await signUp(
    browser,
    { ...platform, url: gateway.url },
    { account: 'wanda7', nickname: 'Wanda Reyes', phone: '13812345690' },
  );

  const olive = await openPhone(browser, platform.url, 'olive');
  const link = await inviteLink(olive, 'Balcony Gardens');
  await test.step('an invitation waits for its answer, also when the page begins anew', async () => {
    gateway.spoil({ part: '/invite_link/resolve', answer: 'signInPage', times: Number.POSITIVE_INFINITY });
    // An empty page in between forces a real load; going from one '#' address to another within
    // the app would not.
    await wanda.goto('about:blank');
    await wanda.goto(link);
    await buttonOf(wanda, 'Retry').waitFor();
    await reload(wanda);
    await buttonOf(wanda, 'Retry').waitFor();
    gateway.mend();
    gateway.spoil({ part: '/invite_link/join', answer: 'timeout' });
    // Stands for the network coming back: the app asks again without a press on Retry.
    await wanda.evaluate(() => dispatchEvent(new Event('online')));
    await tap(wanda.getByTestId('join-card').getByRole('button'));
    await composerInput(wanda).waitFor();
  });

  await test.step('a photo and a file arrive, and the file opens', async () => {
    // The platform has stored the upload before its answer is replaced, and the photo must still
    // arrive at the witness. The locator accepts a single match, so two pictures there would fail
    // the check.
    gateway.spoil({ part: '/object/upload', answer: 'signInPage' });
    await attach(wanda, 'photo', 'one.png', await readFile('public/pwa-192.png'));
    await tap(role(wanda, 'isp-send').getByRole('button'));
    await expect(role(olive, 'image-message').locator('img')).toBeVisible();
    gateway.spoil({ part: '/object/upload', answer: 'empty' });
    await attach(wanda, 'file', 'plan.txt', Buffer.from('Meet at nine'));
    await expect(olive.getByRole('button', { name: 'plan.txt' })).toBeVisible();

    const open = async () => {
      await tap(wanda.getByRole('button', { name: 'plan.txt' }));
      await confirm(wanda, 'Open');
    };
    // Set after the uploads, since their address contains '/object/' too and would use it up. It
    // serves one request: the first opening fails with a message, the second brings the download.
    gateway.spoil({ part: '/object/', answer: 'signInPage' });
    await open();
    await expect(wanda.getByText("Couldn't open the file").first()).toBeVisible();
    const [download] = await Promise.all([wanda.waitForEvent('download'), open()]);
    expect(download.suggestedFilename()).toBe('plan.txt');
  });
});
