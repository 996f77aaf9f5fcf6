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
  pageWaits,
  reload,
  sendButton,
  tap,
} from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

const signIn = (browser: Browser, account: string) =>
  openPhone(browser, platform.url, account, { permissions: ['microphone'] });

const role = (page: Page, name: string) => page.locator(`[data-vq-role="${name}"]`);
const panelTab = (page: Page, name: string) => page.locator(`[data-vq="chat.emoji_panel.tab_${name}"]`);
const openEmoji = (page: Page) => tap(page.getByRole('button', { name: 'Emoji', exact: true }));
const sticker = '[data-vq-role="sticker-message"]';
const barsOf = (page: Page) =>
  role(page, 'vbub')
    .last()
    .locator('i')
    .evaluateAll((bars) => bars.map((bar) => bar.style.height));

test('two people answer each other with emoji, stickers and their voices', async ({ browser }) => {
  const [alice, ben] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'ben')]);
  await Promise.all([openChat(alice, 'Ben Castor'), openChat(ben, 'Alice Moor')]);

  await openEmoji(alice);
  await tap(role(alice, 'emoji-key').filter({ hasText: '😄' }).first());
  await tap(role(alice, 'emoji-key').filter({ hasText: '🤣' }).first());
  await tap(role(alice, 'emoji-bksp'));
  await tap(sendButton(alice));
  await expect(bubble(ben, '😄')).toBeVisible();

  await tap(panelTab(alice, 'pack').last());
  await tap(role(alice, 'stk-cell').last());
  await expect(role(ben, 'message-bubble').last().locator(sticker)).toBeVisible();
  await holdAndChoose(ben.locator(sticker).last(), 'Add to stickers');
  await expect(ben.getByText('Added to stickers')).toBeVisible();
  await openEmoji(ben);
  await tap(panelTab(ben, 'my_stickers'));
  await expect(role(ben, 'stk-cell')).toHaveCount(1);
  const seen = await alice.locator(sticker).count();
  await tap(role(ben, 'stk-cell'));
  await expect(alice.locator(sticker)).toHaveCount(seen + 1);

  await tap(alice.getByRole('button', { name: 'Switch to voice input' }));
  await role(alice, 'vrec-bar').hover();
  await alice.mouse.down();
  await expect(role(alice, 'vrec')).toHaveAttribute('data-phase', 'recording');
  await pageWaits(alice, 1500);
  await alice.mouse.up();
  const voice = role(ben, 'message-bubble').last().locator('[data-vq-role="vbub"]');
  await expect(voice).toHaveAttribute('data-status', 'idle');
  expect(await barsOf(ben)).toEqual(await barsOf(alice));
  expect(new Set(await barsOf(ben)).size).toBeGreaterThan(1);
  await tap(role(ben, 'panel-shield'));
  await tap(voice);
  await expect(voice).toHaveAttribute('data-status', 'playing');
});

test('who is called by name in a group hears of it, also when the text waited as a draft', async ({ browser }) => {
  const [alice, chen] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'chen')]);
  await openChat(alice, 'Sunday Hikers');
  await composerInput(alice).pressSequentially('Bring tea, @');
  await role(alice, 'at-member-sheet').getByRole('searchbox').fill('知遥');
  await expect(alice.getByTestId('group-member-row')).toHaveCount(1);
  await tap(alice.getByTestId('group-member-row'));
  await expect(composerInput(alice)).toHaveValue('Bring tea, @陈知遥 ');
  await leaveChat(alice);
  await openChat(alice, 'Sunday Hikers');
  await reload(alice);
  await tap(sendButton(alice));
  await expect(bubble(alice, 'Bring tea').locator('[data-vq-role="mention"]')).toHaveText('@陈知遥');
  await expect(chatRow(chen, 'Sunday Hikers')).toContainText('[@you]');

  const laptop = await signIn(browser, 'alice');
  await openChat(laptop, 'Sunday Hikers');
  await composerInput(alice).fill('And cups, @陈知遥, for @Everyone ');
  await expect(composerInput(laptop)).toHaveValue('And cups, @陈知遥, for @Everyone ');
  await tap(sendButton(laptop));
  await expect(bubble(laptop, 'And cups').locator('[data-vq-role="mention"]')).toHaveText(['@陈知遥', '@Everyone']);
});
