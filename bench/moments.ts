/*
 * Measures the feed of moments in a phone-like page served by the whole platform: coming back to
 * it, liking a post, flicking to its end and preparing photos for a new post. benchMoments adds
 * its posts to the platform's database before the page opens, then works through these steps in
 * one session. They build on each other, since the heart, the flick and the photos use the feed
 * that the last return has opened.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { openDatabase } from '@platform/server/database';
import { startPlatform } from '@platform/server/main';
import { storeMoment } from '@platform/server/moments/moments';
import { paintLandscape } from '@platform/server/seeds/landscape';
import type { Page } from '@playwright/test';
import { HOUR_MS } from '@/base/durations';
import { BEN } from '../tests/app/longChat';
import { openApp } from '../tests/app/people';
import { DEMO_PASSWORD } from '../tests/app/platform';
import { launchBrowser, median, openPhone, timeToPaint } from './tools/browser';

const POSTS = 300;
const PHOTOS = 9;
const ROUNDS = 5;

/** Posts of every form, older than those of the demo data, with its pictures. */
function writePosts(dataDir: string): void {
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  // The posts borrow pictures that the platform has already stored, so nothing needs uploading.
  const urls = db
    .all<{ key: string }>("select key from objects where mime = 'image/jpeg'")
    .map(({ key }) => `/object/${key}`);
  db.transact(() => {
    for (let n = 0; n < POSTS; n += 1) {
      // Posts have 0 to 9 pictures and 1 to 12 repeats of the phrase. Post 13 gets three pictures,
      // from places 39, 40 and 41 wrapped round the list, and the phrase twice; it is dated 213
      // hours back.
      const images = Array.from({ length: n % 10 }, (_, index) => urls[(3 * n + index) % urls.length] ?? '');
      const content = `${n} ${'and the path went on '.repeat(1 + (n % 12))}`;
      storeMoment(db, { userID: BEN, content, images, requestID: `bench${n}`, at: Date.now() - (200 + n) * HOUR_MS });
    }
  });
  db.close();
}

const scroller = (page: Page) => page.locator('[data-vq-ptr="scroller"]').last();

/** Scrolls to the last post as fast as a hard flick; gives the longest time between two frames, in ms. */
const flick = (page: Page) =>
  scroller(page).evaluate(async (list) => {
    let longest = 0;
    let last = await new Promise<number>(requestAnimationFrame);
    // Being at the bottom isn't enough, as more posts may still load there; the list must also be
    // marked as ended. The 2 px allow for fractions in the scroll position.
    const isAtEnd = () =>
      list.querySelector('.vq-paged[data-state="end"]') && list.scrollTop + list.clientHeight >= list.scrollHeight - 2;
    while (!isAtEnd()) {
      list.scrollTop += 90;
      const now = await new Promise<number>(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  });

/** From the choice of the photos until all are ready to post, and the longest time between two frames meanwhile. */
async function preparePhotos(page: Page): Promise<{ ms: number; longest: number }> {
  // The pictures of 4000 by 3000 pixels are painted first, so that making them doesn't count.
  const photos = await Promise.all(
    Array.from({ length: PHOTOS }, async (_, place) => ({
      name: `${place}.jpg`,
      mimeType: 'image/jpeg',
      buffer: await paintLandscape({ light: 'forest', place, width: 4000, height: 3000 }),
    })),
  );
  await page.getByTestId('moments-post').tap();
  await page.locator('[data-vq-role="upload-add"]').tap();
  // Listening starts before the tap that opens the chooser, or the event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await page.locator('[data-vq="moments_compose.add.photo"]').tap();
  // Not awaited here, because it waits for the change event that setFiles sets off further down.
  // Listening on the window in the capture phase starts the clock before the app's own handlers
  // below it run.
  const watching = page.evaluate(async (count) => {
    await new Promise((resolve) => addEventListener('change', resolve, { capture: true, once: true }));
    const start = await new Promise<number>(requestAnimationFrame);
    let last = start;
    let longest = 0;
    while (document.querySelectorAll('[data-vq-role="upload-cell"]').length < count) {
      const now = await new Promise<number>(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    return { ms: last - start, longest };
  }, PHOTOS);
  await (await chooser).setFiles(photos);
  return watching;
}

export async function benchMoments() {
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-'));
  const settings = { demoPassword: DEMO_PASSWORD, enforceDevices: false };
  const platform = await startPlatform({ port: 0, dataDir, appDir: resolve('dist'), settings });
  const browser = await launchBrowser();
  try {
    writePosts(dataDir);
    const page = await openPhone(browser);
    await openApp(page, platform.url, 'alice');
    await page.getByTestId('tab-me').tap();
    const open = () => timeToPaint(page, 'click', '.vq-moment', () => page.getByTestId('mine-moments').tap());
    // The first opening isn't counted, since the row is about coming back.
    await open();
    const returns: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      await page.getByRole('button', { name: 'Back' }).tap();
      // A second of rest keeps work left over from going back out of the next time.
      await page.waitForTimeout(1000);
      returns.push(await open());
    }
    await page.waitForTimeout(1000);
    const card = page.locator('.vq-moment:has([aria-pressed="false"])').first();
    // The post is found by its ID from here on: once it is liked, the card's locator no longer
    // matches it and would move on to another post.
    const liked = `[data-moment-id="${await card.getAttribute('data-moment-id')}"] [aria-pressed="true"]`;
    const heart = await timeToPaint(page, 'click', liked, () => card.getByRole('button', { name: 'Like' }).tap());
    const longestFrame = await flick(page);
    const photos = await preparePhotos(page);
    return [
      { name: 'coming back to the feed', value: median(returns), limit: 200, unit: 'ms' },
      { name: 'a heart', value: heart, limit: 50, unit: 'ms' },
      { name: `the longest frame of a flick through ${POSTS} posts`, value: longestFrame, limit: 50, unit: 'ms' },
      { name: `${PHOTOS} photos of 12 megapixels, ready to post`, value: photos.ms / 1000, limit: 5, unit: 's' },
      { name: 'the longest frame meanwhile', value: photos.longest, limit: 100, unit: 'ms' },
    ];
  } finally {
    await browser.close();
    await platform.close();
    rmSync(dataDir, { recursive: true, force: true });
  }
}
