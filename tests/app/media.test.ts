/*
 * Pictures, films and files go from one browser page to another through a shared test platform,
 * and the tests check what the receiver can open, measure or download. Each test signs in two
 * people and opens the chat between them on both sides before anything is picked. Several tests
 * disturb the way in between, by aborting uploads, leaving them unanswered or stalling the page,
 * and then check that the receiver gets each item once and in order. Pictures are made with
 * different sizes, so that the pixels shown tell which one arrived.
 */
import { readFile } from 'node:fs/promises';
import { type Browser, expect, type Locator, type Page } from '@playwright/test';
import sharp from 'sharp';
import { test } from '../test';
import { holdAndChoose, openChat, openPhone, pressKey, reload, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

const signIn = (browser: Browser, account: string) => openPhone(browser, platform.url, account);

const role = (page: Page, name: string) => page.locator(`[data-vq-role="${name}"]`);

interface PickedFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

async function pick(page: Page, entry: 'photo' | 'video' | 'file', files: PickedFile[]): Promise<void> {
  await tap(page.getByRole('button', { name: 'More actions' }));
  // The wait for the chooser starts before the tap; begun afterwards, it could miss an event that
  // the tap has already fired.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), tap(page.locator(`[data-plus="${entry}"]`))]);
  await chooser.setFiles(files);
}

/**
 * Makes a real JPEG, so that the app can decode and measure it. The dimensions serve as its mark:
 * 300 by 400 can't be mistaken for 400 by 300.
 */
async function photo(name: string, width: number, height: number, background: string): Promise<PickedFile> {
  const buffer = await sharp({ create: { width, height, channels: 3, background } })
    .jpeg()
    .toBuffer();
  return { name, mimeType: 'image/jpeg', buffer };
}

/**
 * The viewer can hold neighbouring slides and a placeholder besides the picture itself; this picks
 * the real image of the slide that isn't hidden.
 */
const shownPicture = (page: Page) =>
  page.locator('.pswp [aria-hidden="false"] .pswp__img:not(.pswp__img--placeholder)');
/**
 * Natural size is that of the decoded file, independent of how large the viewer draws it.
 */
const sizeOfPicture = (page: Page) =>
  shownPicture(page).evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]);

/** Goes back as soon as a picture shows, while it still opens. Ends when it has gone. */
async function lookOnlyAt(picture: Locator): Promise<void> {
  // The promise comes back inside an object, because a bare one would be awaited right here,
  // before the tap that opens the picture, and the wait would never end.
  const look = await picture.page().evaluateHandle(() => {
    let isOpen = false;
    const isOver = new Promise<void>((resolve) => {
      new MutationObserver((_, observer) => {
        // Compares each batch of changes with the state before it. Absent to present calls back at
        // once, in the midst of opening; present to absent ends the watch. Changes before the
        // viewer first appears do nothing, as both values are false.
        const isThere = document.querySelector('.pswp') !== null;
        if (isThere && !isOpen) history.back();
        if (!isThere && isOpen) {
          observer.disconnect();
          resolve();
        }
        isOpen = isThere;
      }).observe(document.body, { childList: true, subtree: true });
    });
    return { isOver };
  });
  await tap(picture);
  await look.evaluate(({ isOver }) => isOver);
}

test('photos, a video and a file reach the other person and open there', async ({ browser }) => {
  const [alice, olive] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'olive')]);
  await Promise.all([openChat(alice, 'Olive Hart'), openChat(olive, 'Alice Moor')]);

  await pick(alice, 'photo', [
    await photo('one.jpg', 400, 300, 'tomato'),
    await photo('two.jpg', 2400, 1200, 'teal'),
    await photo('three.jpg', 300, 500, 'gold'),
  ]);
  await role(alice, 'isp-caption').getByRole('textbox').fill('From the ridge');
  await tap(role(alice, 'isp-send').getByRole('button', { name: 'Send (3)' }));
  const group = role(olive, 'message-bubble').filter({ hasText: 'From the ridge' });
  await expect(group.locator('[data-vq-role="imggroup-cell"]')).toHaveCount(3);
  const saved: string[] = [];
  // Listens before saving starts, so that no download is missed. The set counts different names:
  // three downloads of which two share a name would stay at 2 and fail.
  olive.on('download', (download) => saved.push(download.suggestedFilename()));
  await holdAndChoose(group.locator('[data-vq-role="imggroup"]'), 'Save to device');
  await expect.poll(() => new Set(saved).size).toBe(3);
  // The second photo was made 2400 by 1200. At 0.8 of that it is 1920 by 960, so its 2 to 1 shape
  // is kept.
  await tap(group.getByRole('button', { name: 'Photo 2 of 3' }));
  // shrunk on its way
  await expect.poll(() => sizeOfPicture(olive)).toEqual([1920, 960]);
  await pressKey(olive.locator('.pswp'), 'Escape');
  await expect(olive.locator('.pswp')).toHaveCount(0);
  await lookOnlyAt(group.getByRole('button', { name: 'Photo 1 of 3' }));

  const film = await readFile('platform/server/seeds/hills.mp4');
  await pick(alice, 'video', [{ name: 'hills.mp4', mimeType: 'video/mp4', buffer: film }]);
  await tap(role(olive, 'video-message').getByRole('button'));
  const player = olive.locator('.pswp [aria-hidden="false"] video');
  // A time above zero shows that the film really plays; a visible player alone would not.
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0);
  await pressKey(olive.locator('.pswp'), 'Escape');

  await pick(alice, 'file', [{ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Meet at nine') }]);
  await tap(olive.getByRole('button', { name: 'plan.txt' }));
  const [download] = await Promise.all([
    olive.waitForEvent('download'),
    tap(olive.getByRole('alertdialog').getByRole('button', { name: 'Open', exact: true })),
  ]);
  expect(download.suggestedFilename()).toBe('plan.txt');
  // The path is given only once the download has finished, so the whole content can be compared.
  expect(await readFile(await download.path(), 'utf8')).toBe('Meet at nine');
});

test('photos whose upload broke off are sent again, in their order', async ({ browser }) => {
  const [chen, alice] = await Promise.all([signIn(browser, 'chen'), signIn(browser, 'alice')]);
  await Promise.all([openChat(chen, 'Alice Moor'), openChat(alice, '陈知遥')]);
  const uploads = '**/api/im/object/upload';
  let begun = 0;
  // Lets the first upload request through and aborts all later ones for as long as the route
  // stands, which leaves the album half sent.
  await chen.route(uploads, (route) => {
    begun += 1;
    return begun === 1 ? route.continue() : route.abort();
  });
  await pick(chen, 'photo', [await photo('one.jpg', 400, 300, 'tomato'), await photo('two.jpg', 300, 400, 'teal')]);
  await tap(role(chen, 'isp-send').getByRole('button', { name: 'Send (2)' }));
  const failed = role(chen, 'brow-failed');
  await expect(failed).toBeVisible();

  // Has to come before the tap on Resend: the count is already past 1, so the new attempt would be
  // aborted as well.
  await chen.unroute(uploads);
  await tap(failed);
  await tap(chen.getByRole('button', { name: 'Resend', exact: true }));
  await expect(failed).toHaveCount(0);
  await expect(role(alice, 'imggroup-cell')).toHaveCount(2);
  // Measured while the chat is still uncovered, for the tap by coordinates further down.
  const back = await alice.getByRole('button', { name: 'Back', exact: true }).boundingBox();
  await tap(alice.getByRole('button', { name: 'Photo 2 of 2' }));
  await expect.poll(() => sizeOfPicture(alice)).toEqual([300, 400]);

  // while the photo fades, the chat below answers already
  await tap(shownPicture(alice));
  await alice.waitForFunction(() => !document.querySelector('.pswp--ui-visible'));
  // A raw touch doesn't wait for the button to be uncovered, as a locator's tap would, so it
  // arrives while the viewer may still be fading. Twenty pixels in from the corner lies within the
  // button; the zeros only satisfy the type of a missing box.
  await alice.touchscreen.tap((back?.x ?? 0) + 20, (back?.y ?? 0) + 20);
  await expect(alice.getByTestId('conversation-row').first()).toBeVisible();
});

test('photos that a reload caught on their way arrive all the same, once and in order', async ({ browser }) => {
  const [ben, olive] = await Promise.all([signIn(browser, 'ben'), signIn(browser, 'olive')]);
  await Promise.all([openChat(ben, 'Olive Hart'), openChat(olive, 'Ben Castor')]);
  const uploads = '**/api/im/object/upload';
  // The handler neither continues nor aborts, so the requests stay pending without an error the
  // page could react to.
  await ben.route(uploads, () => {
    // no answer, as on a network that has gone quiet
  });
  await pick(ben, 'photo', [await photo('one.jpg', 400, 300, 'tomato'), await photo('two.jpg', 300, 400, 'teal')]);
  await tap(role(ben, 'isp-send').getByRole('button', { name: 'Send (2)' }));
  await expect(role(ben, 'imggroup-cell')).toHaveCount(2);
  // The route still stands, so no upload has been answered. The two images checked next must come
  // from what the browser kept across the reload.
  await reload(ben);
  await expect(role(ben, 'imggroup-cell').locator('img')).toHaveCount(2);

  // Uploads are freed before the second reload, after which the page has to send by itself: nobody
  // taps Resend here.
  await ben.unroute(uploads);
  await reload(ben);
  await expect(role(olive, 'imggroup-cell')).toHaveCount(2);
  await tap(olive.getByRole('button', { name: 'Photo 2 of 2' }));
  await expect.poll(() => sizeOfPicture(olive)).toEqual([300, 400]);
  // The sender's side is counted too, since a repeated sending could show up there as a second
  // album.
  await expect(role(ben, 'imggroup-cell')).toHaveCount(2);
});

test('a file outlives a page that ends while it is still made ready, and arrives once', async ({ browser }) => {
  const [chen, olive] = await Promise.all([signIn(browser, 'chen'), signIn(browser, 'olive')]);
  await Promise.all([openChat(chen, 'Olive Hart'), openChat(olive, '陈知遥')]);
  // never ready on this page
  await chen.evaluate(() => {
    // A promise that never settles stalls whatever reads the file's bytes. The change lives in
    // this document only and is gone after the reload.
    Blob.prototype.arrayBuffer = () => new Promise(() => {});
  });
  await pick(chen, 'file', [{ name: 'route.txt', mimeType: 'text/plain', buffer: Buffer.from('Up the hill') }]);
  const keptFiles = () =>
    chen.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const opening = indexedDB.open('vrelmoot-unsent-files', 1);
          // Fires when the database doesn't exist yet. Aborting keeps this probe from leaving an
          // empty one without its store behind, and leads to the error handler, which answers 0.
          opening.onupgradeneeded = () => opening.transaction?.abort();
          opening.onerror = () => resolve(0);
          opening.onsuccess = () => {
            const counting = opening.result.transaction('files').objectStore('files').count();
            // Closing lets the transaction already begun finish, so the count still arrives, and
            // the connection doesn't linger to block others.
            opening.result.close();
            counting.onsuccess = () => resolve(counting.result);
          };
        }),
    );
  // The file must be stored before the reload, which discards everything the page holds in memory.
  await expect.poll(keptFiles).toBe(1);
  await reload(chen);
  await expect(olive.getByRole('button', { name: 'route.txt' })).toHaveCount(1);
  // Once the store is empty, the next reload has nothing left to send again, which the two counts
  // of 1 confirm.
  await expect.poll(keptFiles).toBe(0);
  await reload(chen);
  await expect(chen.getByRole('button', { name: 'route.txt' })).toHaveCount(1);
  await expect(olive.getByRole('button', { name: 'route.txt' })).toHaveCount(1);
});

test('pictures and films arrive as phones really make them', async ({ browser }) => {
  const [dana, olive] = await Promise.all([signIn(browser, 'dana'), signIn(browser, 'olive')]);
  await Promise.all([openChat(dana, 'Olive Hart'), openChat(olive, 'Dana Whitlock')]);
  const { buffer: page } = await photo('', 1080, 12_000, 'white');

  // a cloud album gives no ending; one photo of the two is damaged
  await pick(dana, 'photo', [
    { name: 'whole page', mimeType: 'image/jpeg', buffer: page },
    { name: 'broken.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(900, 'fffe', 'hex') },
  ]);
  const damaged = role(dana, 'isp-thumb').filter({ has: dana.getByLabel("Couldn't load", { exact: true }) });
  await expect(damaged).toHaveCount(1);
  await tap(damaged.getByRole('button'));
  await tap(role(dana, 'image-send-flow').getByRole('button', { name: 'Delete' }));
  // The exact name without a number shows that one photo is left; with two the button reads "Send
  // (2)".
  await tap(role(dana, 'isp-send').getByRole('button', { name: 'Send', exact: true }));
  await tap(role(olive, 'image-message').getByRole('button'));
  // Unlike the wide photo of the first test, this one keeps its full size, though its 12000 pixels
  // of height go far beyond 1920.
  await expect.poll(() => sizeOfPicture(olive)).toEqual([1080, 12_000]);
  // as wide as the screen, from its top
  await expect.poll(() => shownPicture(olive).evaluate((image) => image.getBoundingClientRect().width)).toBe(390);
  await expect.poll(() => shownPicture(olive).evaluate((image) => image.getBoundingClientRect().top)).toBe(0);
  await pressKey(olive.locator('.pswp'), 'Escape');

  await pick(dana, 'video', [
    { name: 'odd.mkv', mimeType: 'video/x-matroska', buffer: Buffer.from('\x1a\x45\xdf\xa3', 'latin1') },
  ]);
  // What can't be taken as a film appears as a button with its file name, just as plan.txt does in
  // the first test.
  await expect(olive.getByRole('button', { name: 'odd.mkv' })).toBeVisible();
});
