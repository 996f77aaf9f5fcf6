import { expect, type Page } from '@playwright/test';
import { drag } from '../../drag';
import { test } from '../../test';
import type { Kit } from './gallery';
import { openGallery } from './openGallery';

declare const kit: Kit;

let gallery: Awaited<ReturnType<typeof openGallery>>;
test.beforeAll(async () => {
  gallery = await openGallery();
});
test.afterAll(() => gallery.close());

async function open(page: Page, query: string) {
  await page.goto(gallery.url(query));
  await page.locator('#vq-shell').waitFor();
}

const dialog = (page: Page) => page.getByRole('alertdialog');
const focused = (page: Page) => page.locator(':focus');

test('no tap reaches the page below a layer that opens, stands or closes', async ({ page }) => {
  await open(page, 'page=layers');
  const ground = page.getByTestId('ground');
  await ground.tap({ position: { x: 20, y: 200 } });
  await expect(ground).toHaveText('1');

  // Every tap below falls into the time in which the dialog comes or goes, or on its backdrop.
  await page.evaluate(async () => {
    const tapGround = () =>
      document.elementFromPoint(20, 200)?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    const nextFrame = () => new Promise(requestAnimationFrame);
    const answer = kit.showConfirm({ title: 'Leave?', dismissible: false });
    await nextFrame();
    await nextFrame();
    tapGround();
    await new Promise((resolve) => setTimeout(resolve, 300));
    tapGround();
    kit.cancelConfirm();
    await answer;
    await nextFrame();
    tapGround();
  });
  await expect(dialog(page)).toHaveCount(0);
  await expect(ground).toHaveText('1');
  await ground.tap({ position: { x: 20, y: 200 } });
  await expect(ground).toHaveText('2');
});

test('focus goes into a layer and returns; Escape and back close the one on top', async ({ page }) => {
  await open(page, 'page=layers');
  await page.getByTestId('opener').tap();
  await expect(dialog(page).getByRole('button', { name: 'OK' })).toBeFocused();

  // An overlay that opens later lies below the dialog: keys and taps still belong to the dialog.
  await page.evaluate(() => void kit.showOverlay({ title: 'Below', closeLabel: 'Close', content: 'text' }));
  await expect(focused(page)).toHaveText('OK');
  await page.keyboard.press('Escape');
  await expect(dialog(page)).toHaveCount(0);
  const panel = page.getByRole('dialog', { name: 'Below' });
  await expect(panel.getByRole('button', { name: 'Close' })).toBeFocused();

  await page.evaluate(() => void kit.showConfirm({ title: 'Above' }));
  await expect(dialog(page)).toBeVisible();
  await page.evaluate(() => kit.handleBack());
  await expect(dialog(page)).toHaveCount(0);
  await expect(panel).toBeVisible();
  await page.evaluate(() => kit.handleBack());
  await expect(panel).toHaveCount(0);
  await expect(page.getByTestId('opener')).toBeFocused();
});

test('a menu opened by a long press ignores the finger that opened it', async ({ page, context }) => {
  await open(page, 'page=swipes');
  const finger = await context.newCDPSession(page);
  const row = await page.getByTestId('one').boundingBox();
  if (!row) throw new Error('no row');
  const at = { x: row.x + 100, y: row.y + 30 };
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at] });
  await expect(page.getByRole('dialog')).toBeVisible();
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.getByRole('button', { name: 'Unread' }).tap();
  await expect(page.getByTestId('log')).toHaveText('press-one unread');
});

test('a swipe reveals the actions of a row; a tap elsewhere only closes it', async ({ page }) => {
  await open(page, 'page=swipes');
  const row = await page.getByTestId('one').boundingBox();
  if (!row) throw new Error('no row');
  const start = { x: row.x + row.width - 40, y: row.y + 30 };
  const pin = page.getByRole('button', { name: 'Pin' });

  await drag(page, start, [-160, 0]);
  await expect(pin).toBeVisible();
  await page.getByTestId('two').tap();
  await expect(pin).toHaveCount(0);
  // at once, while the row still slides shut and the finger may land on one of its actions
  await drag(page, start, [-160, 0]);
  await pin.tap();
  await expect(pin).toHaveCount(0);
  await page.getByTestId('two').tap();
  await expect(page.getByTestId('log')).toHaveText('pin-one tap-two');
});

test('a list pulled down far enough refreshes', async ({ page }) => {
  await open(page, 'page=contacts');
  await expect(page.locator('.vq-ixl .vq-lrow').first()).toBeVisible();
  const refreshes = () => page.evaluate(() => kit.refreshes);
  await drag(page, { x: 150, y: 200 }, [0, 120]);
  await drag(page, { x: 150, y: 200 }, [150, 140]);
  expect(await refreshes()).toBe(0);
  await drag(page, { x: 150, y: 200 }, [0, 140]);
  await expect.poll(refreshes).toBe(1);
  await expect(page.locator('[data-vq-ptr="root"]')).toHaveAttribute('data-phase', 'idle');
});

test('nothing is cut, rewritten or sent while an input method composes', async ({ page, context }) => {
  await page.clock.install();
  await open(page, 'page=fields');
  const keyboard = await context.newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });

  const name = page.getByTestId('name');
  await name.fill('');
  const pinyin = 'zhongguorenminyinhangzonghang';
  await compose(pinyin);
  await expect(name).toHaveValue(pinyin);
  await keyboard.send('Input.insertText', { text: '中国'.repeat(20) });
  await expect(name).toHaveValue('中国'.repeat(12));

  const phone = page.getByTestId('phone');
  await phone.focus();
  await compose('１３８ ');
  await expect(phone).toHaveValue('１３８ ');
  await keyboard.send('Input.insertText', { text: '１３８ 00' });
  await expect(phone).toHaveValue('13800');

  const amount = page.getByTestId('amount');
  await amount.fill('');
  await compose('１２。５');
  await expect(amount).toHaveValue('１２。５');
  await keyboard.send('Input.insertText', { text: '１２。５' });
  await expect(amount).toHaveValue('12.5');

  await page.getByTestId('search').focus();
  await compose('lin');
  await page.clock.runFor(400);
  await keyboard.send('Input.insertText', { text: '林' });
  // the pause after the letters is searched as well: many phones compose every word until the blank
  await expect.poll(() => page.evaluate(() => kit.queries)).toEqual(['lin', '林']);
});

test('a list of 2,000 people keeps at most 60 rows in the document', async ({ page }) => {
  await open(page, 'page=contacts');
  const rows = page.locator('.vq-ixl .vq-lrow');
  await expect(rows.first()).toBeVisible();
  const most = await page.evaluate(async () => {
    const scroller = document.querySelector('.vq-ixl__scroll');
    let most = 0;
    for (let step = 0; scroller && step < 60; step++) {
      scroller.scrollTop += 900;
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      most = Math.max(most, document.querySelectorAll('.vq-ixl .vq-lrow').length);
    }
    return most;
  });
  expect(most).toBeGreaterThan(20);
  expect(most).toBeLessThanOrEqual(60);

  await page.locator('[data-vq-role="ixl-letter"]', { hasText: 'M' }).tap();
  await expect(page.locator('[data-letter="M"] .vq-lrow').first()).toBeInViewport();

  await page.locator('[data-vq-role="ixl-letter"]', { hasText: 'Z' }).tap();
  await page.locator('.vq-ixl__scroll').evaluate((scroller) => scroller.scrollTo(0, scroller.scrollHeight));
  await expect(rows.last()).toBeInViewport();
  await page.evaluate(() => kit.shortenList(150));
  await expect(rows.last()).toBeInViewport();
});
