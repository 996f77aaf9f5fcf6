/*
 * Acts on messages through their menus and checks the outcome on the pages of both sides. Alice
 * and Ben sign in once and keep their pages for all the tests, so a test that uses them leaves its
 * chats at the end for the next one to start from the chat list. The platform is shared as well,
 * and changes stay: messages that Alice deletes for herself in the group are gone for whatever
 * runs later, which makes the order of the tests matter.
 */
import { type Browser, expect, type Page } from '@playwright/test';
import { test } from '../test';
import {
  chooseInMenu,
  confirm,
  hold,
  holdAndChoose,
  leaveChat,
  openChat,
  openPhone,
  press,
  pressKey,
  shownPage,
  tap,
} from './people';
import { startTestPlatform, type TestPlatform } from './platform';

const GROUP = 'Sunday Hikers';

let platform: TestPlatform;
let alice: Page;
let ben: Page;

/**
 * Reading the clipboard back in the copy test needs the permission; without it the browser would
 * refuse or ask.
 */
const signIn = (browser: Browser, account: string) =>
  openPhone(browser, platform.url, account, { permissions: ['clipboard-read', 'clipboard-write'] });

test.beforeAll(async ({ browser }) => {
  platform = await startTestPlatform();
  [alice, ben] = await Promise.all([signIn(browser, 'alice'), signIn(browser, 'ben')]);
});
test.afterAll(async () => {
  // The pages close first, so that none of them is still talking to the platform when it stops.
  await Promise.all([alice, ben].map((page) => page.context().close()));
  await platform.stop();
});

const chatOf = (page: Page) => page.locator('[data-vq-role="message-list-scroller"]');
/**
 * Searches within the message list only, so that the same words elsewhere on the page don't match.
 */
const bubbles = (page: Page) => chatOf(page).locator('[data-vq-role="message-bubble"]');
/** The message itself; answers that quote it come later. */
const bubble = (page: Page, text: string) => bubbles(page).filter({ hasText: text }).first();
const pinnedBar = (page: Page) => page.locator('[data-vq-role="pinned-bar"]');
/**
 * Hands back the promise of the check, so a caller has to await it or nothing is verified.
 */
const toast = (page: Page, text: string) => expect(page.getByText(text, { exact: true })).toBeVisible();

const choose = (page: Page, text: string, action: string) => holdAndChoose(bubble(page, text), action);

/**
 * Expects a picker with nobody ticked yet: one tick makes the button read "Send (1)". The closing
 * wait for the toast means the forward has gone through before the caller moves on.
 */
async function sendTo(page: Page, name: string): Promise<void> {
  await tap(page.locator('[data-async-slot="picker-list"]').getByRole('checkbox', { name }).first());
  await tap(page.getByRole('button', { name: 'Send (1)' }));
  await confirm(page, 'Send');
  await toast(page, 'Sent');
}

test('copy, answer, forward and save one message', async () => {
  await openChat(alice, GROUP);
  await openChat(ben, GROUP);

  await choose(alice, 'Soup at the hut', 'Copy');
  await toast(alice, 'Copied');
  // The message was found by a part of its text, but the whole text must be on the clipboard.
  expect(await alice.evaluate(() => navigator.clipboard.readText())).toBe('Soup at the hut is on me');

  await choose(alice, 'Soup at the hut', 'Reply');
  await alice.locator('[data-vq-role="composer-input"]').fill('Then I bring bread');
  await tap(alice.locator('[data-vq-role="composer-send"]'));
  await expect(bubble(ben, 'Then I bring bread')).toContainText('Soup at the hut is on me');

  await choose(ben, 'Then I bring bread', 'Forward');
  await sendTo(ben, 'Alice Moor');
  await leaveChat(ben);
  await openChat(ben, 'Alice Moor');
  await expect(bubbles(ben).last()).toContainText('Then I bring bread');

  await choose(alice, 'Open since Friday', 'Save');
  await toast(alice, 'Saved');
  await leaveChat(alice);
  await openChat(alice, 'Saved messages');
  await expect(bubbles(alice).last()).toContainText('Open since Friday');
  await leaveChat(alice);
  await press(alice, 'Search');
  // Written in other capitals than "Open since Friday", so a hit also shows that the search
  // ignores case.
  await shownPage(alice).getByRole('searchbox').fill('SINCE friday');
  // The same sentence stands in the group it was saved from, so the row is chosen by its chat.
  await tap(alice.getByTestId('search-message-row').filter({ hasText: 'Saved messages' }));
  await expect(bubble(alice, 'Open since Friday')).toBeInViewport();
  // One step from the chat to the search, another from there to the chat list.
  await press(alice, 'Back');
  await press(alice, 'Back');
  await openChat(alice, 'Ben Castor');
  await expect(bubbles(alice).last()).toContainText('Then I bring bread');
  await Promise.all([leaveChat(alice), leaveChat(ben)]);
});

test('pins of a group are the same for everybody, also when two take one away at once', async () => {
  await openChat(alice, GROUP);
  await openChat(ben, GROUP);
  // The demo group starts with one pin, a picture. The rest of the test counts on it as the older
  // of two.
  await expect(pinnedBar(alice)).toContainText('Oskar Lind: [Image]');

  await choose(alice, 'Soup at the hut', 'Pin');
  await confirm(alice, 'Pin');
  await expect(pinnedBar(ben)).toContainText('Soup at the hut is on me');
  await expect(chatOf(ben).getByText('Alice Moor pinned a message')).toBeVisible();

  // A tap shows the place of the message and goes on to the one before it.
  await tap(ben.getByRole('button', { name: /^Pinned message, / }));
  await expect(pinnedBar(ben)).toContainText('Pinned message #1');
  await tap(ben.getByRole('button', { name: /^Pinned message #1, / }));
  // The older pin is a picture and has no text to look for, so it is recognised by an image inside
  // the highlighted message.
  await expect(chatOf(ben).locator('[data-highlight] img').first()).toBeInViewport();

  // Both menus are opened before either person chooses. If one unpinned first, the other's menu
  // might no longer offer Unpin, and the two requests would not meet.
  await Promise.all([alice, ben].map((page) => hold(bubble(page, 'Soup at the hut'))));
  await Promise.all([alice, ben].map((page) => chooseInMenu(page, 'Unpin')));
  // Two requests for the same pin may remove just that one: of two pins, the picture has to remain
  // on both pages.
  for (const page of [alice, ben]) await expect(pinnedBar(page)).toContainText('Oskar Lind: [Image]');
  await tap(alice.getByRole('button', { name: 'Unpin this message' }));
  await confirm(alice, 'Unpin');
  for (const page of [alice, ben]) await expect(pinnedBar(page)).toHaveCount(0);
  await Promise.all([leaveChat(alice), leaveChat(ben)]);
});

test('forward several messages as one, and delete them for oneself', async () => {
  await openChat(alice, GROUP);
  await openChat(ben, GROUP);
  // The hold ticks the first message and starts the selection, the tap adds the second. It is
  // called twice, because forwarding ends the selection.
  const selectBoth = async () => {
    await choose(alice, 'Soup at the hut', 'Select');
    await tap(alice.getByRole('checkbox', { name: 'Open since Friday' }));
    await expect(alice.getByRole('heading', { name: '2 selected' })).toBeVisible();
  };
  await selectBoth();
  await tap(alice.getByRole('button', { name: 'Combine and forward' }));
  await sendTo(alice, 'Ben Castor');

  await selectBoth();
  await tap(alice.getByRole('button', { name: 'Delete' }));
  await confirm(alice, 'Delete');
  await toast(alice, 'Deleted');
  await expect(bubbles(alice).filter({ hasText: 'Open since Friday' })).toHaveCount(0);
  // Together with the count of 0 on Alice's page this shows that the deletion concerns only her
  // own view.
  await expect(bubble(ben, 'Open since Friday')).toBeVisible();

  await leaveChat(ben);
  await openChat(ben, 'Alice Moor');
  await expect(bubbles(ben).last()).toContainText('Chat history in Sunday Hikers');
  await Promise.all([leaveChat(alice), leaveChat(ben)]);
});

test('what was saved together opens as it did in its chat, a picture over the list and back to it', async () => {
  await openChat(alice, 'Ben Castor');
  const film = chatOf(alice).locator('[data-vq-role="video-message"]');
  await holdAndChoose(film, 'Select');
  const rows = alice.locator('[data-selectable="true"]');
  // Takes the last row that holds such a part, as a chat may have several.
  const withPart = (role: string) => rows.filter({ has: alice.locator(`[data-vq-role="${role}"]`) }).last();
  // The film that was held counts as one, and these three taps bring the selection to 4, however
  // many pictures the album has.
  for (const part of ['imggroup', 'vbub', 'file-body']) await tap(withPart(part));
  // an album is one thing to whoever ticks it
  await expect(alice.getByRole('heading', { name: '4 selected' })).toBeVisible();
  await tap(alice.getByRole('button', { name: 'Delete', exact: true }));
  await expect(alice.getByRole('alertdialog')).toContainText('Delete 4 messages?');
  // Cancelling must keep the ticks, since Save works on the same selection right afterwards.
  await confirm(alice, 'Cancel');
  await tap(alice.getByRole('button', { name: 'Save', exact: true }));
  await toast(alice, 'Saved');
  await leaveChat(alice);

  await openChat(alice, 'Saved messages');
  await tap(bubbles(alice).last().locator('[data-vq-role="card-merge"]'));
  const sheet = alice.locator('.vq-merge');
  for (const part of ['vbub', 'video-message', 'file-body']) {
    await expect(sheet.locator(`[data-vq-role="${part}"]`)).toBeVisible();
  }
  await tap(sheet.locator('[data-vq-role="imggroup"] button').first());
  const viewer = alice.locator('.pswp');
  await expect(viewer.locator('img').first()).toBeVisible();
  // Hidden but not closed: the sheet has to be there again when the viewer goes. The first Escape
  // therefore closes only the viewer, and a second one the sheet.
  await expect(sheet).toBeHidden();
  await pressKey(viewer, 'Escape');
  await expect(viewer).toHaveCount(0);
  await expect(sheet.locator('[data-vq-role="file-body"]')).toBeVisible();
  await alice.keyboard.press('Escape');
  await expect(sheet).toHaveCount(0);
  await leaveChat(alice);
});

test('an operator deletes a message for everyone', async ({ browser }) => {
  const olive = await signIn(browser, 'olive');
  await openChat(alice, 'Olive Hart');
  await openChat(olive, 'Alice Moor');
  // Seen first on purpose: the count of 0 at the end would also hold for a message that had never
  // loaded.
  await expect(bubble(alice, 'Thank you, all fine so far')).toBeVisible();
  await choose(olive, 'Thank you, all fine so far', 'Delete for everyone');
  await confirm(olive, 'Delete');
  for (const page of [alice, olive]) {
    await expect(bubbles(page).filter({ hasText: 'Thank you, all fine so far' })).toHaveCount(0);
  }
});
