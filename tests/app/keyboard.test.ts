/*
 * Alice works her chat without a pointer while Ben sits at a mouse, each on a page of their own
 * against one shared platform. Bare key presses go to whatever holds focus, so the focus checks
 * between the steps also secure the key press that follows. Her answer travels to Ben's chat list,
 * his reply comes back into her live region, and leaving the chat has to put focus back on the row
 * it was opened from.
 */
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { bubble, chatRow, composerInput, openPhone, pressKey, sendButton, tap } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

/**
 * Looked up anew at each use, so it follows focus from element to element.
 */
const focused = (page: Page) => page.locator(':focus');

test('a person without a pointer answers a message and finds the chat again; a screen reader says what arrives', async ({
  browser,
}) => {
  const [alice, ben] = await Promise.all([
    openPhone(browser, platform.url, 'alice'),
    // at a desk, with a mouse
    openPhone(browser, platform.url, 'ben', { hasTouch: false, isMobile: false }),
  ]);
  const { keyboard } = alice;

  await chatRow(alice, 'Ben Castor').focus();
  await keyboard.press('Enter');
  await expect(focused(alice)).toHaveAttribute('data-path', /^\/chat\//);
  await expect(bubble(alice, 'The green one')).toBeVisible();
  await alice.locator('[data-vq-role="message-list-scroller"]').focus();
  await keyboard.press('ArrowUp');
  await keyboard.press('ArrowUp');
  await expect(focused(alice)).toContainText('Do you still have the key to the shed?');
  await keyboard.press('Enter');
  await pressKey(alice.getByRole('dialog').getByRole('button', { name: 'Reply' }), 'Enter');
  await expect(composerInput(alice)).toBeFocused();
  // Names no field: the text lands in the composer only because Reply has moved focus there.
  await keyboard.type('In the blue jar');
  await pressKey(sendButton(alice), 'Enter');
  await expect(composerInput(alice)).toBeFocused();
  await expect(bubble(alice, 'In the blue jar')).toContainText('Do you still have the key');

  await expect(chatRow(ben, 'Alice Moor')).toContainText('In the blue jar');
  await tap(chatRow(ben, 'Alice Moor'));
  await expect(composerInput(ben)).toBeFocused();
  await composerInput(ben).fill('Found it');
  await tap(sendButton(ben));
  // Exactly one match: a second live region with the same words could be read out twice.
  await expect(alice.locator('[aria-live]').filter({ hasText: 'Ben Castor: Found it' })).toHaveCount(1);

  await pressKey(alice.getByRole('button', { name: 'Back', exact: true }), 'Enter');
  await expect(chatRow(alice, 'Ben Castor')).toBeFocused();
});
