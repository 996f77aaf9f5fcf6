import { type Browser, expect, type Page } from '@playwright/test';
import { test } from '../test';
import {
  bubble,
  chatRow,
  composerInput,
  holdAndChoose,
  leaveChat,
  openChat,
  openPhone,
  reload,
  sendButton,
  tap,
  write,
} from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

const replyBar = (page: Page) => page.locator('[data-vq-role="reply-bar"]');
const signIn = (browser: Browser, account: string) => openPhone(browser, platform.url, account);

test('a draft stays with its chat, over other chats and a reload', async ({ browser }) => {
  const alice = await signIn(browser, 'alice');
  await openChat(alice, 'Ben Castor');
  await composerInput(alice).fill('half a thought');
  await leaveChat(alice);
  await expect(chatRow(alice, 'Ben Castor')).toContainText('half a thought');
  await openChat(alice, 'Oskar Lind');
  await expect(composerInput(alice)).toHaveValue('');
  await leaveChat(alice);

  await openChat(alice, 'Ben Castor');
  await expect(composerInput(alice)).toHaveValue('half a thought');
  await composerInput(alice).pressSequentially(' more');
  await reload(alice);
  await expect(composerInput(alice)).toHaveValue('half a thought more');

  await tap(sendButton(alice));
  await expect(bubble(alice, 'half a thought more').getByRole('img', { name: 'Delivered' })).toBeVisible();
  await reload(alice);
  await expect(bubble(alice, 'half a thought more')).toBeVisible();
  await expect(composerInput(alice)).toHaveValue('');
});

test('a text that was sent leaves the field of the other device, over a line that stalls', async ({ browser }) => {
  const [phone, laptop] = await Promise.all([signIn(browser, 'dana'), signIn(browser, 'dana')]);
  for (const device of [phone, laptop]) await openChat(device, 'Olive Hart');
  await write(laptop, 'Coming soon');
  await holdAndChoose(bubble(laptop, 'Coming soon'), 'Reply');
  await composerInput(phone).fill('On my way');
  await expect(composerInput(laptop)).toHaveValue('On my way');
  await expect(replyBar(laptop)).toBeVisible();
  let stalled = 0;
  await phone.route('**/conversation/set_draft', async (route) => {
    stalled += 1;
    if (stalled > 2) await route.continue();
    else await route.abort('timedout');
  });
  await tap(sendButton(phone));
  await expect(bubble(laptop, 'On my way')).toBeVisible();
  await expect(composerInput(laptop)).toHaveValue('');
  // or the next text would answer the old message
  await expect(replyBar(laptop)).toHaveCount(0);
  expect(stalled).toBeGreaterThan(2);
});

test('the word that an input method is still composing is sent too, and Enter sends nothing', async ({ browser }) => {
  const ben = await signIn(browser, 'ben');
  await openChat(ben, 'Olive Hart');
  await tap(composerInput(ben));
  await ben.keyboard.type('first line');
  await ben.keyboard.press('Enter');
  const keyboard = await ben.context().newCDPSession(ben);
  await keyboard.send('Input.imeSetComposition', { text: 'second', selectionStart: 6, selectionEnd: 6 });
  await sendButton(ben).dblclick();
  await expect(bubble(ben, 'first line\nsecond')).toHaveCount(1);
  await expect(composerInput(ben)).toHaveValue('');
  await expect(composerInput(ben)).toBeFocused();
});

test('an answer carries what it answers, for both sides', async ({ browser }) => {
  const [alice, chen] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'chen')]);
  await openChat(alice, '陈知遥');
  await write(alice, 'Which tea?');
  await openChat(chen, 'Alice Moor');
  await holdAndChoose(bubble(chen, 'Which tea?'), 'Reply');
  await expect(replyBar(chen)).toContainText('Replying to Alice Moor');
  await expect(composerInput(chen)).toBeFocused();
  await composerInput(chen).fill('The green one');
  await reload(chen);
  await expect(replyBar(chen)).toContainText('Replying to Alice Moor');
  await tap(sendButton(chen));
  await expect(replyBar(chen)).toHaveCount(0);
  for (const page of [alice, chen]) {
    await expect(bubble(page, 'The green one').locator('[data-vq-role="quote-block"]')).toContainText('Which tea?');
  }
});

test('an operator changes a text; what was being written is there again afterwards', async ({ browser }) => {
  const olive = await signIn(browser, 'olive');
  await openChat(olive, 'Alice Moor');
  await write(olive, 'Dinner at six');
  await composerInput(olive).fill('and bring');
  await holdAndChoose(bubble(olive, 'Dinner at six'), 'Edit');
  await expect(composerInput(olive)).toHaveValue('Dinner at six');
  await write(olive, 'Dinner at seven');
  await expect(bubble(olive, 'Dinner at seven')).toContainText('Edited');
  await expect(composerInput(olive)).toHaveValue('and bring');

  const alice = await signIn(browser, 'alice');
  await openChat(alice, 'Olive Hart');
  await expect(bubble(alice, 'Dinner at seven')).toBeVisible();
});

test('where one cannot write, the chat says why', async ({ browser }) => {
  const alice = await signIn(browser, 'alice');
  await openChat(alice, 'Vrelmoot Official');
  await expect(alice.locator('[data-vq-role="readonly-footer"]')).toHaveText('Official notifications only');
  await expect(composerInput(alice)).toHaveCount(0);
});

test('a pasted picture is looked at before it is sent; a dropped file does not open in place of the app', async ({
  browser,
}) => {
  const ben = await signIn(browser, 'ben');
  await openChat(ben, '陈知遥');
  await composerInput(ben).evaluate(async (input) => {
    const clipboardData = new DataTransfer();
    const picture = await new OffscreenCanvas(30, 20).getContext('2d')?.canvas.convertToBlob();
    clipboardData.items.add(new File(picture ? [picture] : [], 'image.png', { type: 'image/png' }));
    input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  await tap(ben.locator('[data-vq-role="isp-send"]').getByRole('button', { name: 'Send' }));
  await expect(ben.locator('[data-vq-role="image-message"]')).toHaveCount(1);

  const isOpenedByBrowser = await ben
    .locator('main')
    .last()
    .evaluate((target) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(['Meet at nine'], 'plan.txt', { type: 'text/plain' }));
      return target.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
    });
  expect(isOpenedByBrowser).toBe(false);
  await expect(bubble(ben, 'plan.txt').getByRole('img', { name: 'Delivered' })).toBeVisible();
});
