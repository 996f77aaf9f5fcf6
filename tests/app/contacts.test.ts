/*
 * Drives several phones, each a page signed in to an account, against one test platform and checks
 * that what one person does to a friendship shows on the other's screen. The tests share that
 * platform, so the outcome of the race in the second one is still there in the third. The first
 * test is a chain: a step starts on the pages where the one before left both people, so leaving
 * out or moving a Back breaks what follows. Checks that something is absent mostly come after one
 * that proves the page has caught up.
 */
import { type Browser, expect, type Page } from '@playwright/test';
import { test } from '../test';
import { bubble, choose, confirm, openPhone, press, reload, shownPage, signUp, tap, write } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

async function signIn(browser: Browser, account: string): Promise<Page> {
  const page = await openPhone(browser, platform.url, account);
  await tap(page.getByTestId('tab-contacts'));
  return page;
}

/**
 * The name matches as a part of the row's text, without regard to case, so 'Tomas' finds the row
 * under the nickname as well as under the remark.
 */
const friend = (page: Page, name: string) => page.getByTestId('friend-row').filter({ hasText: name });
const request = (page: Page, name: string) => page.getByTestId('friend-request-row').filter({ hasText: name });
const refused = (page: Page) => shownPage(page).locator('[data-vq-role="brow-failed"]');

/**
 * Waits for the path and not just the tap, so that the next press does not land on the page that
 * is being left.
 */
async function openContacts(page: Page): Promise<void> {
  await tap(page.getByTestId('tab-contacts'));
  await expect(shownPage(page)).toHaveAttribute('data-path', '/contacts');
}

/**
 * Looks the account up through the search field, which is sent with Enter, and ends on that
 * person's page, where a caller finds Add friend.
 */
async function findPerson(page: Page, account: string): Promise<void> {
  await openContacts(page);
  await press(page, 'New');
  await choose(page, 'Add friend');
  await shownPage(page).getByRole('searchbox').fill(account);
  await shownPage(page).getByRole('searchbox').press('Enter');
  await tap(page.getByTestId('contacts-add-user-row'));
}

/**
 * Leaves the page two steps of Back above the contact list, which the test with two phones relies
 * on when it returns there.
 */
async function ask(page: Page, account: string, message: string): Promise<void> {
  await findPerson(page, account);
  await press(page, 'Add friend');
  await shownPage(page).getByRole('textbox').fill(message);
  await press(page, 'Send');
}

test('two new people find each other, write, name, block and part', async ({ browser }) => {
  test.slow();
  // The second person uses the app in Chinese and in dark colours, so one run covers both
  // languages; the buttons on that phone have to be named in Chinese below.
  const [nora, tomas] = await Promise.all([
    signUp(browser, platform, { account: 'nora5', nickname: 'Nora Vale', phone: '13812340001' }),
    signUp(browser, platform, {
      account: 'tomas5',
      nickname: 'Tomas Reed',
      phone: '13812340002',
      locale: 'zh-CN',
      dark: true,
    }),
  ]);

  await test.step('ask and accept', async () => {
    await ask(nora, 'tomas5', 'Hello from the 👩‍👩‍👧 at the lake house');
    await expect(nora.getByText('Request sent')).toBeVisible();
    await openContacts(tomas);
    await expect(shownPage(tomas).getByRole('button', { name: /新的朋友/ })).toContainText('1');
    await tap(shownPage(tomas).getByRole('button', { name: /新的朋友/ }));
    await press(tomas, '查看');
    // The message is cut by visible characters. 'Hello from the ' is 15, the family is 1 and ' at'
    // makes 19. In UTF-16 units the family alone is 8, so 15 + 8 would already pass 20 and ' at'
    // would be lost.
    await expect(tomas.getByTestId('process-message')).toHaveText('Hello from the 👩‍👩‍👧 at');
    await press(tomas, '同意');
    await expect(request(tomas, 'Nora Vale')).toContainText('已同意');
    await press(tomas, '返回');
    await expect(friend(tomas, 'Nora Vale')).toBeVisible();
    // Nothing was pressed here since the request went out: the page of the person changes by
    // itself once the other side accepts.
    await expect(shownPage(nora).getByRole('button', { name: 'Message' })).toBeVisible();
  });

  await test.step('write to each other', async () => {
    await press(nora, 'Message');
    await write(nora, 'there you are');
    await tap(friend(tomas, 'Nora Vale'));
    await press(tomas, '发消息');
    await expect(bubble(tomas, 'there you are')).toBeVisible();
    await write(tomas, 'here I am');
    await expect(bubble(nora, 'here I am')).toBeVisible();
    // Back to the person's page, since the next step starts with its Remark button.
    await press(nora, 'Back');
  });

  await test.step('give a friend a name of the own', async () => {
    await press(nora, 'Remark');
    await shownPage(nora).getByRole('textbox').fill('Tomas from the lake');
    await press(nora, 'Save');
    // A remark keeps 16 characters: 'Tomas from the ' is 15 and the 'l' is the last that fits. The
    // person's own nickname stays readable in a line of its own.
    await expect(nora.getByTestId('profile-name')).toHaveText('Tomas from the l');
    await expect(nora.getByTestId('profile-nick-line')).toHaveText('Nickname: Tomas Reed');
  });

  await test.step('block and unblock', async () => {
    await press(tomas, '返回');
    await press(tomas, '更多');
    await choose(tomas, '加入黑名单');
    // The same words name the menu entry and the button that confirms it, so the two calls are
    // separate steps and not a repetition.
    await confirm(tomas, '加入黑名单');
    await press(nora, 'Message');
    await write(nora, 'can you read this?');
    // The blocked sender does get to see the message in the chat, but marked as failed.
    await expect(refused(nora)).toBeVisible();

    await press(tomas, '返回');
    await expect(friend(tomas, 'Nora Vale')).toHaveCount(0);
    await press(tomas, '黑名单');
    // A tap on the row is what lifts the block; the text for an empty list then shows that it was
    // the last entry.
    await tap(tomas.getByTestId('blacklist-row').filter({ hasText: 'Nora Vale' }));
    await expect(tomas.getByText('黑名单为空')).toBeVisible();
    await press(tomas, '返回');
    await expect(friend(tomas, 'Nora Vale')).toBeVisible();
    // The sender has stayed in the chat all the while, so this also shows that writing works again
    // without opening it anew.
    await write(nora, 'and this?');
    await tap(friend(tomas, 'Nora Vale'));
    await press(tomas, '发消息');
    await expect(bubble(tomas, 'and this?')).toBeVisible();
    // Has to come after the later message is seen. Before that, a count of 0 could merely mean
    // that nothing had arrived yet. What was refused during the block is not delivered afterwards.
    await expect(bubble(tomas, 'can you read this?')).toHaveCount(0);
  });

  await test.step('part: the chat goes with the friend', async () => {
    await press(nora, 'Back');
    await press(nora, 'More');
    await choose(nora, 'Delete contact');
    await confirm(nora, 'Delete');
    // Deleting from the person's page stays on that page; the contact list lies one Back below it.
    // The last step shows the other case.
    await expect(shownPage(nora)).toHaveAttribute('data-path', '/contacts-add/user');
    await press(nora, 'Back');
    await expect(shownPage(nora)).toHaveAttribute('data-path', '/contacts');
    await expect(friend(nora, 'Tomas')).toHaveCount(0);
    await tap(nora.getByTestId('tab-chats'));
    await expect(nora.getByTestId('conversation-row').filter({ hasText: 'Tomas' })).toHaveCount(0);
    // Still in the chat from the step before. The deletion happened on the other phone alone, yet
    // writing is refused here, and the chat itself offers to send a new request.
    await write(tomas, 'are you there?');
    await expect(refused(tomas)).toBeVisible();
    await press(tomas, '发送好友申请');
    await press(tomas, '发送');
    await openContacts(nora);
    await tap(shownPage(nora).getByRole('button', { name: 'New friends' }));
    await press(nora, 'View');
    await press(nora, 'Accept');
    // More than one row may carry this name by now, and an expectation on text fails when its
    // locator matches several; the first one is taken.
    await expect(request(nora, 'Tomas Reed').first()).toContainText('Approved');
    await write(tomas, 'friends again');
    await press(nora, 'Back');
    await tap(friend(nora, 'Tomas Reed'));
    await press(nora, 'Message');
    await expect(bubble(nora, 'friends again')).toBeVisible();
  });

  // Here the person's page was opened from the chat title. After the deletion the app goes
  // straight to the contact list, because the chat underneath is gone too.
  await test.step('part from within the chat, which nobody returns to', async () => {
    await tap(shownPage(nora).locator('[data-vq-role="chat-title"]'));
    await press(nora, 'More');
    await choose(nora, 'Delete contact');
    await confirm(nora, 'Delete');
    await expect(shownPage(nora)).toHaveAttribute('data-path', '/contacts');
  });
});

test('a request that is sent twice and answered on two phones ends the same for everybody', async ({ browser }) => {
  test.slow();
  // The same account is signed in twice, as a phone and a tablet, so that both can answer one
  // request.
  const [dana, phone, tablet] = await Promise.all([
    signIn(browser, 'dana'),
    signIn(browser, 'alice'),
    signIn(browser, 'alice'),
  ]);

  await ask(dana, 'alice', 'second try');
  await expect(dana.getByText('Request sent')).toBeVisible();
  for (const page of [phone, tablet]) {
    await tap(shownPage(page).getByRole('button', { name: 'New friends' }));
    await expect(request(page, 'Dana Whitlock')).toHaveCount(1);
    await expect(request(page, 'Dana Whitlock')).toContainText('second try');
    await press(page, 'View');
  }

  // Both at once: a click that waits for its button to stand still can find the request answered by the other phone.
  const buttons = await Promise.all([
    shownPage(phone).getByRole('button', { name: 'Accept' }).elementHandle(),
    shownPage(tablet).getByRole('button', { name: 'Reject' }).elementHandle(),
  ]);
  // The events are sent inside the pages to buttons found beforehand. Playwright's own click would
  // first wait until the button can be used, and by then the other device could have answered.
  await Promise.all(
    buttons.map((button) =>
      button?.evaluate((element) => element.dispatchEvent(new MouseEvent('click', { bubbles: true }))),
    ),
  );
  // The answer may show on the page of the request or, if that has closed, in the row of the list,
  // so either element will do.
  const outcomes = [phone, tablet].map((page) =>
    page.locator('[data-testid="process-done"], [data-testid="friend-request-row"]').first(),
  );
  // Waits here until both answers are settled, because textContent below reads once and does not
  // try again.
  for (const outcome of outcomes) await expect(outcome).toContainText(/Approved|Declined/);
  const texts = await Promise.all(outcomes.map((outcome) => outcome.textContent()));
  const [first, second] = texts.map((text) => /Approved|Declined/.exec(text ?? '')?.[0]);
  // Without this, two pages with neither word would both give undefined and count as equal.
  expect(first).toBeDefined();
  expect(second).toBe(first);

  // Either device may win. Approved gives 1 row on both of Alice's devices and on Dana's; Declined
  // gives 0 on all three.
  const friends = first === 'Approved' ? 1 : 0;
  await press(dana, 'Back');
  await press(dana, 'Back');
  for (const page of [phone, tablet]) {
    await page.goto(`${platform.url}/#/contacts`);
    // The goto may change no more than the part after '#', which does not load the page anew. The
    // reload makes the list come up afresh.
    await reload(page);
    // A friend who is there in any case proves that the list has loaded; otherwise a count of 0
    // for Dana could pass on an empty page.
    await expect(friend(page, 'Ben Castor')).toBeVisible();
    await expect(friend(page, 'Dana Whitlock')).toHaveCount(friends);
  }
  await expect(friend(dana, 'Alice Moor')).toHaveCount(friends);
});

test('a search finds people and messages, and opens them', async ({ browser }) => {
  // Dana may have become a friend of Alice above.
  const ben = await signIn(browser, 'ben');
  await tap(friend(ben, 'Alice Moor'));
  await press(ben, 'Message');
  await write(ben, 'the walrus is back at the pond');
  await expect(bubble(ben, 'the walrus')).toBeVisible();
  await press(ben, 'Back');
  await press(ben, 'Back');

  await press(ben, 'Search');
  // A locator is looked up at each use, so this one still works after a chat has been opened and
  // left again.
  const field = shownPage(ben).getByRole('searchbox');
  await field.fill('moor');
  // The search ignores case, and the mark keeps the spelling of the name: 'moor' marks 'Moor'.
  await expect(ben.getByTestId('search-friend-row').locator('mark')).toHaveText('Moor');
  await field.fill('WALRUS');
  // Ends on All so that the message hit below is in the list whatever the other tabs leave out.
  for (const tab of ['Friends', 'Messages', 'All']) await tap(shownPage(ben).getByRole('tab', { name: tab }));
  await tap(ben.getByTestId('search-message-row').filter({ hasText: 'the walrus' }));
  await expect(bubble(ben, 'the walrus is back').last()).toBeInViewport();
  await press(ben, 'Back');
  // Neither capitals nor the accent keep this from finding 'The view from the barn'. The message
  // holds a picture, so the check looks for the image inside the marked one.
  await field.fill('VIEW from the bárn');
  await tap(ben.getByTestId('search-message-row').filter({ hasText: 'The view from the barn' }));
  await expect(shownPage(ben).locator('[data-highlight] img')).toBeInViewport();
  await press(ben, 'Back');
  await field.fill('dana');
  await press(ben, 'Add dana as a friend');
  await expect(ben.getByTestId('contacts-add-user-row')).toContainText('Dana Whitlock');
});
