/*
 * Posts are written, liked, commented on and deleted in real pages against one shared platform,
 * with each test signing in its own people. Several tests step between page and server: they fail
 * one upload, drop answers after the server has acted, or hold a picture back. What counts then is
 * how often a post, comment or upload exists afterwards. Posts are found by text they contain and
 * stay on the platform between tests, so each test uses wording of its own.
 */
import { expect, type Page } from '@playwright/test';
import sharp from 'sharp';
import { test } from '../test';
import { goBack, holdBack, openPhone, reload, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

/**
 * These bytes serve for both pictures of the first post, so two equal files under different names
 * must still count as two.
 */
const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
);
const picture = (name: string) => ({ name: `${name}.png`, mimeType: 'image/png', buffer: PIXEL });

/**
 * Matches any text in the card, its comments included, not just the words of the post.
 */
const post = (page: Page, text: string) => page.locator('[data-vq-role="moment-card"]').filter({ hasText: text });
const dot = (page: Page) => page.getByTestId('tab-me').locator('.vq-dot');

async function openMoments(page: Page): Promise<void> {
  await tap(page.getByTestId('tab-me'));
  await tap(page.getByTestId('mine-moments'));
  // Waiting for a post that is there from the start shows that the feed has loaded. Only then does
  // a later check that some post is missing mean anything.
  await expect(post(page, 'Welcome to Moments!')).toBeVisible();
}

async function startPost(page: Page, text: string): Promise<void> {
  await tap(page.getByTestId('moments-post'));
  await page.getByPlaceholder("What's on your mind?").fill(text);
}

async function addPhotos(page: Page, files: { name: string; mimeType: string; buffer: Buffer }[]): Promise<void> {
  await tap(page.getByRole('button', { name: 'Add photo', exact: true }));
  // Starts waiting before the tap that opens the chooser and is awaited after it; the other way
  // round the event could be missed.
  const chooser = page.waitForEvent('filechooser');
  await tap(page.getByRole('button', { name: 'Photos', exact: true }));
  await (await chooser).setFiles(files);
}

const submit = (page: Page) => tap(page.getByRole('button', { name: 'Post', exact: true }));

async function comment(page: Page, on: string, text: string): Promise<void> {
  await tap(post(page, on).getByRole('button', { name: 'Comment', exact: true }));
  await page.getByPlaceholder('Add a comment…').fill(text);
  await tap(page.getByRole('button', { name: 'Send', exact: true }));
  // The bar closing is the sign that the comment was taken, so the next step doesn't run into an
  // open bar.
  await expect(page.getByPlaceholder('Add a comment…')).toHaveCount(0);
}

test('friends see a post, like and comment on it; its author hears of it; a stranger sees nothing', async ({
  browser,
}) => {
  const alice = await openPhone(browser, platform.url, 'alice');
  await openMoments(alice);
  await startPost(alice, 'First snow');
  await addPhotos(alice, [picture('one'), picture('two')]);
  await expect(alice.locator('[data-vq-role="upload-cell"]')).toHaveCount(2);

  // the second picture breaks off: the next try goes on with it
  const uploads: string[] = [];
  // The second upload gets an ordinary HTTP answer whose body carries an error code, so the page
  // has to read the failure from the body. The others pass through.
  await alice.route('**/object/upload', (route) => {
    uploads.push(route.request().url());
    const json = { errCode: 1702, errMsg: '', errDlt: '', data: {} };
    return uploads.length === 2 ? route.fulfill({ json }) : route.continue();
  });
  await submit(alice);
  await expect(alice.getByText('Post failed — draft saved')).toBeVisible();
  await tap(alice.getByRole('button', { name: 'Retry', exact: true }));
  await expect(post(alice, 'First snow').getByRole('button', { name: 'Image', exact: true })).toHaveCount(2);
  // One upload succeeds, one fails, and the retry repeats only the failed one: 3 in all. Starting
  // over with both pictures would make 4.
  expect(uploads).toHaveLength(3);

  const [ben, dana] = await Promise.all(['ben', 'dana'].map((name) => openPhone(browser, platform.url, name)));
  // Taking items out of a mapped array may yield undefined as far as the types know; this check
  // narrows both to pages.
  if (!ben || !dana) throw new Error('nobody came');
  await expect(dot(ben)).toBeVisible();
  await Promise.all([openMoments(ben), openMoments(dana)]);
  await tap(post(ben, 'First snow').getByRole('button', { name: 'Like', exact: true }));
  await comment(ben, 'First snow', 'Sledges out!');
  // Dana's feed has already shown the welcome post, so the missing one is really withheld and not
  // just late.
  await expect(post(dana, 'First snow')).toHaveCount(0);
  await expect(post(alice, 'First snow')).toContainText('Sledges out!');

  await tap(alice.locator('[data-vq-role="moments-notify-pill"]'));
  await tap(alice.getByRole('button', { name: 'Ben Castor commented on your post' }).first());
  await tap(post(alice, 'First snow').getByRole('button', { name: 'Ben Castor: Sledges out!' }));
  await alice.getByPlaceholder('Reply to Ben Castor…').fill('At three');
  await tap(alice.getByRole('button', { name: 'Send', exact: true }));
  await expect(post(alice, 'First snow')).toContainText('Alice Moor replied to Ben Castor: At three');

  await tap(post(alice, 'First snow').getByRole('button', { name: 'More', exact: true }));
  await tap(alice.getByRole('dialog').getByRole('button', { name: 'Delete' }));
  await tap(alice.getByRole('alertdialog').getByRole('button', { name: 'Delete' }));
  await expect(post(alice, 'First snow')).toHaveCount(0);
  // Ben's page still shows the card that Alice deleted. His comment finds the post gone, and the
  // card has to leave his feed as well.
  await comment(ben, 'First snow', 'Where are you?');
  await expect(post(ben, 'First snow')).toHaveCount(0);
});

test('a post and a comment whose answers get lost are there once', async ({ browser }) => {
  const chen = await openPhone(browser, platform.url, 'chen');
  await openMoments(chen);
  for (const path of ['publish', 'comment/add']) {
    // Fetching carries the request out on the server; aborting then keeps the answer from the
    // page. The page sees a failure although the post or comment exists, so a repeated attempt
    // could create a second one.
    const loseAnswer = async (route: Parameters<Parameters<Page['route']>[1]>[0]) => {
      await route.fetch();
      await route.abort();
    };
    // Applies to one request for each path, so a further attempt gets its answer.
    await chen.route(`**/api/moment/${path}`, loseAnswer, { times: 1 });
  }
  await startPost(chen, 'Tea at four');
  // Going back with text written brings up a question; Keep editing must return to the text
  // unharmed, as the post is submitted next.
  await goBack(chen);
  await tap(chen.getByRole('button', { name: 'Keep editing' }));
  await submit(chen);
  await expect(post(chen, 'Tea at four')).toHaveCount(1);
  await comment(chen, 'Tea at four', 'Bring cups');
  await expect(post(chen, 'Tea at four').getByText('Bring cups')).toHaveCount(1);

  // a tap beside the bar loses nothing
  await tap(post(chen, 'Tea at four').getByRole('button', { name: 'Comment', exact: true }));
  await chen.getByPlaceholder('Add a comment…').fill('And a');
  await goBack(chen);
  await tap(post(chen, 'Tea at four').getByRole('button', { name: 'Comment', exact: true }));
  await expect(chen.getByPlaceholder('Add a comment…')).toBeFocused();
  // Typed at the caret rather than filled in: "And a" and " kettle" give "And a kettle" only if
  // the draft was kept and the caret stands at its end.
  await chen.keyboard.type(' kettle');
  await expect(chen.getByPlaceholder('Add a comment…')).toHaveValue('And a kettle');
  await goBack(chen);

  // the answer hangs: whoever discards the post by then finds it nowhere
  const isSent = new Promise<void>((resolve) => {
    // Resolves once the server has answered but never passes the answer on, so the page keeps
    // waiting for a post that already exists.
    void chen.route('**/api/moment/publish', (route) => route.fetch().then(() => resolve()), { times: 1 });
  });
  // The wait is set up early, because the request may leave as soon as Discard is tapped.
  const isWithdrawn = chen.waitForResponse('**/api/moment/withdraw');
  await startPost(chen, 'Never mind');
  await submit(chen);
  await isSent;
  await tap(chen.getByRole('button', { name: 'Cancel', exact: true }));
  await tap(chen.getByRole('button', { name: 'Discard', exact: true }));
  await isWithdrawn;
  // After a reload the feed comes from the server, so a post hidden merely on the page would show
  // up again.
  await reload(chen);
  await openMoments(chen);
  await expect(post(chen, 'Tea at four')).toBeVisible();
  await expect(post(chen, 'Never mind')).toHaveCount(0);
});

test('a long picture is still there for whoever comes back before its sharper copy, and then gets that', async ({
  browser,
}) => {
  const olive = await openPhone(browser, platform.url, 'olive');
  // Requests for the wide copy are held until the returned function is called, which fixes the
  // moment at which the sharper picture can appear.
  const send = await holdBack(olive, '**/object/**width=1024**');
  await openMoments(olive);
  await startPost(olive, 'All the way up');
  // Without "as const" the channels would widen to any number, which sharp's types don't accept.
  const create = { width: 700, height: 2100, channels: 3, background: 'seagreen' } as const;
  const buffer = await sharp({ create }).jpeg().toBuffer();
  await addPhotos(olive, [{ name: 'tower.jpg', mimeType: 'image/jpeg', buffer }]);
  await submit(olive);

  const shown = post(olive, 'All the way up').locator('img[data-shown][src*="/object/"]');
  await expect(shown).toHaveAttribute('src', /width=512/);
  await goBack(olive);
  // The card must have left the page, so that the next check concerns a newly built one and not
  // the old image.
  await expect(shown).toHaveCount(0);
  await tap(olive.getByTestId('mine-moments'));
  await expect(shown).toHaveAttribute('src', /width=512/);
  send();
  // During the change two images may match at once; taking the last avoids an error over several
  // matches.
  await expect(shown.last()).toHaveAttribute('src', /width=1024/);
});

test('whoever folds a long post again stays with it, whether or not the browser holds the place of a list', async ({
  browser,
}) => {
  const ben = await openPhone(browser, platform.url, 'ben');
  await openMoments(ben);
  // Turns off the browser's own scroll anchoring, so the app has to keep the reader's place by
  // itself.
  await ben.addStyleTag({ content: '* { overflow-anchor: none !important }' });
  // The title and eighty more lines are enough for the post to be folded and to reach well past
  // one screen.
  await startPost(ben, `Rivers\n${'and lakes\n'.repeat(80)}`);
  await submit(ben);
  const fold = (name: string) => post(ben, 'Rivers').getByRole('button', { name, exact: true });
  await tap(fold('Show more'));
  await tap(fold('Show less'));
  // Folding removes most of the height above the button. Finding it in view shows that the reader
  // has not been left somewhere further down the feed.
  await expect(fold('Show more')).toBeInViewport();
});
