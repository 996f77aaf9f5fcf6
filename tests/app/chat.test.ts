import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { ALICE, BEN, startLongChat } from './longChat';
import { bubble, chatRow, composerInput, leaveChat, openApp, openChat, openPhone, reload, tap, write } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

const unreadMark = (page: Page, name: string) => chatRow(page, name).locator('[data-vq-role="unread-badge"]');

/** The last texts of the open chat, each with how far it has come when it is an own one. */
const lastTexts = (page: Page, count: number) =>
  page.locator('[data-vq-role="message-row"]').evaluateAll(
    (rows, most) =>
      rows.slice(-most).map((row) => {
        const state = row.querySelector('[data-place] [data-state]')?.getAttribute('data-state');
        return [row.querySelector('.vq-msgtext')?.textContent, state].filter(Boolean).join(' · ');
      }),
    count,
  );

test('two people write to each other, and both see the same, also after a reload and a restart', async ({
  browser,
}) => {
  const [alice, ben] = await Promise.all([
    openPhone(browser, platform.url, 'alice'),
    openPhone(browser, platform.url, 'ben'),
  ]);
  await openChat(alice, 'Ben Castor');
  await expect(unreadMark(ben, 'Alice Moor')).toHaveCount(0);

  // Ben is elsewhere: his list shows what arrives, and that Alice writes on.
  await write(alice, 'one');
  await write(alice, 'two');
  await expect(unreadMark(ben, 'Alice Moor')).toHaveText('2');
  await expect(chatRow(ben, 'Alice Moor')).toContainText('two');
  await expect.poll(() => lastTexts(alice, 2)).toEqual(['one · sent', 'two · sent']);

  await openChat(ben, 'Alice Moor');
  await expect(ben.getByRole('separator')).toHaveText('New messages');
  await expect.poll(() => lastTexts(alice, 2)).toEqual(['one · read', 'two · read']);

  await composerInput(alice).pressSequentially('thr');
  await expect(ben.getByText('typing…')).toBeVisible();
  await composerInput(alice).fill('');

  for (const n of [3, 4, 5]) {
    await write(ben, `ben ${n}`);
    await write(alice, `alice ${n}`);
  }
  const talk = (own: string) =>
    ['ben 3', 'alice 3', 'ben 4', 'alice 4', 'ben 5', 'alice 5'].map((text) =>
      text.startsWith(own) ? `${text} · read` : text,
    );
  await expect.poll(() => lastTexts(ben, 6)).toEqual(talk('ben'));
  await expect.poll(() => lastTexts(alice, 6)).toEqual(talk('alice'));

  await reload(ben);
  await expect.poll(() => lastTexts(ben, 6)).toEqual(talk('ben'));
  await leaveChat(ben);
  await expect(chatRow(ben, 'Alice Moor')).toContainText('alice 5');
  await expect(unreadMark(ben, 'Alice Moor')).toHaveCount(0);

  await platform.restart();
  await write(alice, 'after the restart');
  await expect(unreadMark(ben, 'Alice Moor')).toHaveText('1');
  await openChat(ben, 'Alice Moor');
  await expect.poll(() => lastTexts(ben, 2)).toEqual(['alice 5', 'after the restart']);
  await expect.poll(() => lastTexts(alice, 2)).toEqual(['alice 5 · read', 'after the restart · read']);
});

test('what could not be sent says so, and is sent once when it is tried again', async ({ page }) => {
  const chat = await startLongChat({ count: 1 });
  await openApp(page, chat.url, 'alice');
  await openChat(page, 'Ben Castor');
  chat.im.request(BEN, 'addBlack', { toUserID: ALICE });
  await write(page, 'are you there?');
  await tap(page.getByRole('button', { name: 'Not sent. Tap to resend.' }));
  chat.im.request(BEN, 'removeBlack', ALICE);
  await tap(page.getByRole('button', { name: 'Resend', exact: true }));
  await expect(page.getByRole('button', { name: 'Not sent. Tap to resend.' })).toHaveCount(0);
  await expect.poll(() => lastTexts(page, 1)).toEqual(['are you there? · sent']);
  await chat.stop();
});

test('a text of a thousand lines hides nothing of the chat', async ({ page }) => {
  const chat = await startLongChat({ count: 3 });
  await openApp(page, chat.url, 'alice');
  await openChat(page, 'Ben Castor');
  const content = `${'Ah\n'.repeat(1000)}That was all`;
  chat.im.post({ sendID: BEN, recvID: ALICE, contentType: 101, content: { content } });
  const tower = bubble(page, 'That was all');
  await expect(tower).toBeVisible();
  const height = async () => (await tower.boundingBox())?.height ?? 0;
  await expect(tower.getByRole('button', { name: 'Show more' })).toBeVisible();
  expect(await height()).toBeLessThan(600);
  await tap(tower.getByRole('button', { name: 'Show more' }));
  await expect.poll(height).toBeGreaterThan(10_000);
  await tower.getByRole('button', { name: 'Show less' }).press('Enter');
  await expect.poll(height).toBeLessThan(600);
  await chat.stop();
});
