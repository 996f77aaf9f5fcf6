import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { ALICE, BEN, startLongChat } from './longChat';
import {
  chatRow,
  composerInput,
  holdAndChoose,
  openApp,
  openChat,
  openPhone,
  pageWaits,
  reload,
  seeResting,
  tap,
} from './people';
import { translatePage } from './translatePage';

const OLIVE = '200000005';
const INES = '200000006';

let chat: Awaited<ReturnType<typeof startLongChat>>;
test.beforeAll(async () => {
  chat = await startLongChat({ count: 0 });
});
test.afterAll(() => chat.stop());

const say = (sendID: string, content: string) =>
  chat.im.post({ sendID, recvID: ALICE, contentType: 101, content: { content } });
const rows = (page: Page) => page.locator('[data-vq-role="conversation-row"]');

/** Who is furthest down among those whom one chats with alone: when they write, all others give way. */
async function lowestPerson(page: Page): Promise<string> {
  const ids = await rows(page).evaluateAll((list) => list.map((row) => row.getAttribute('data-conversation-id') ?? ''));
  const people = ids.filter((id) => id.startsWith('si_')).map((id) => id.split('_').slice(1));
  const person = people.map((pair) => pair.find((id) => /^2/.test(id) && id !== ALICE)).findLast(Boolean);
  if (!person) throw new Error('no chat with a person');
  return person;
}
const unreadSum = (page: Page) => page.getByTestId('tab-chats').locator('[data-vq-role="unread-badge"]');

const choose = (page: Page, name: string, action: string) => holdAndChoose(chatRow(page, name), action);

test('what is done with a chat on one phone shows on the other one', async ({ browser }) => {
  const [here, there] = await Promise.all([
    openPhone(browser, chat.url, 'alice'),
    openPhone(browser, chat.url, 'alice'),
  ]);
  say(INES, 'the tickets are here');
  for (const phone of [here, there]) await expect(rows(phone).nth(1)).toContainText('the tickets are here');
  await choose(here, 'Ines Duarte', 'Pin');
  await expect(rows(there).first()).toContainText('Ines Duarte');

  const sum = Number(await unreadSum(there).textContent());
  await choose(here, 'Ines Duarte', 'Mark as read');
  for (const phone of [here, there]) await expect(unreadSum(phone)).toHaveText(`${sum - 1}`);
  await choose(here, 'Ben Castor', 'Mute');
  for (const phone of [here, there]) await expect(unreadSum(phone)).toHaveText(`${sum - 3}`);

  await choose(here, 'Olive Hart', 'Delete chat');
  await tap(here.getByRole('alertdialog').getByRole('button', { name: 'Delete chat' }));
  for (const phone of [here, there]) await expect(chatRow(phone, 'Olive Hart')).toHaveCount(0);
  say(OLIVE, 'are you there?');
  for (const phone of [here, there]) await expect(chatRow(phone, 'Olive Hart')).toContainText('are you there?');
});

test('a page that the browser has translated shows what is newer all the same', async ({ page }) => {
  await page.addInitScript(translatePage);
  await openApp(page, chat.url, 'alice');
  say(BEN, 'bonjour');
  await expect(chatRow(page, 'Ben Castor')).toContainText('bonjour');
  say(BEN, 'au revoir');
  await expect(chatRow(page, 'Ben Castor')).toContainText('au revoir');
});

test('a sign-in asks for people twice at most: for oneself and for everybody else', async ({ page }) => {
  const requests: string[] = [];
  page.on('request', (request) => {
    if (/user\/(find\/full|get_users_info)/.test(request.url())) requests.push(request.postData() ?? '');
  });
  // what is half a minute old is asked for again, which a slow machine may take for all this
  await page.clock.setFixedTime(Date.now());
  await openApp(page, chat.url, 'alice');
  await tap(page.getByTestId('tab-contacts'));
  await tap(page.getByTestId('friend-row').filter({ hasText: 'Ines Duarte' }));
  await tap(page.getByRole('button', { name: 'Message' }));
  await expect(composerInput(page)).toBeVisible();
  // what screens ask for is gathered for a moment
  await pageWaits(page, 200);
  expect(requests.join()).toContain(INES);
  expect(requests.length).toBeLessThanOrEqual(2);
});

test('an open group chat follows what becomes of the own membership', async ({ page }) => {
  const { im } = chat;
  const groupInfo = { groupName: 'Boat club', groupType: 2 };
  const { groupID } = im.request(BEN, 'createGroup', { groupInfo, memberUserIDs: [ALICE, INES] });
  im.post({ sendID: BEN, groupID, contentType: 101, content: { content: 'welcome aboard' } });
  await openApp(page, chat.url, 'alice');
  await openChat(page, 'Boat club');
  const closed = page.locator('[data-vq-role="readonly-footer"]');
  await expect(composerInput(page)).toBeVisible();

  im.request(BEN, 'changeGroupMemberMute', { groupID, userID: ALICE, mutedSeconds: 600 });
  await expect(closed).toContainText("You're muted until");
  im.request(BEN, 'changeGroupMemberMute', { groupID, userID: ALICE, mutedSeconds: 0 });
  await expect(composerInput(page)).toBeVisible();

  im.request(BEN, 'kickGroupMember', { groupID, reason: '', userIDList: [ALICE] });
  await expect(closed).toContainText("You're no longer in this group");
  await reload(page);
  await expect(closed).toContainText("You're no longer in this group");
  im.addMember(groupID, ALICE);
  await expect(composerInput(page)).toBeVisible();

  im.dismiss(groupID);
  await expect(closed).toContainText('This group has been disbanded');
  await reload(page);
  await expect(closed).toContainText('This group has been disbanded');
});

test('a tap opens the chat it was aimed at, though another one has just moved there', async ({ page }) => {
  await openApp(page, chat.url, 'alice');
  // below the pinned ones, which stay; a row that has only just come there is not what anybody aims at
  await seeResting(rows(page).nth(3));
  const aimed = await rows(page).nth(3).getAttribute('data-conversation-id');
  const isTapped = page.evaluate(
    (aimedID) =>
      new Promise<void>((resolve) => {
        const row = document.querySelector(`[data-conversation-id="${aimedID}"]`);
        const { x, y } = row?.getBoundingClientRect() ?? { x: 0, y: 0 };
        const place = { bubbles: true, detail: 1, clientX: x + 100, clientY: y + 20 };
        const watch = new MutationObserver(() => {
          const there = document
            .elementFromPoint(place.clientX, place.clientY)
            ?.closest('[data-testid="conversation-row"]');
          if (!there || row?.contains(there)) return;
          watch.disconnect();
          for (const type of ['pointerdown', 'pointerup']) there.dispatchEvent(new PointerEvent(type, place));
          there.dispatchEvent(new MouseEvent('click', place));
          resolve();
        });
        watch.observe(document.body, { subtree: true, childList: true, attributes: true });
      }),
    aimed,
  );
  say(await lowestPerson(page), 'here I come');
  await isTapped;
  await expect(page).toHaveURL(new RegExp(`${aimed}`));
});

test('the chats that one has scrolled to stay in their places while another one moves to the top', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 420 });
  await openApp(page, chat.url, 'alice');
  const scroller = page.locator('[data-vq-role="chats-scroller"]');
  await scroller.evaluate((list) => list.scrollTo(0, 200));
  const id = await rows(page).nth(4).getAttribute('data-conversation-id');
  const place = () => page.locator(`[data-vq-role="conversation-row"][data-conversation-id="${id}"]`).boundingBox();
  const before = await place();
  say(await lowestPerson(page), 'up we go');
  await expect.poll(() => scroller.evaluate((list) => list.scrollTop)).toBeGreaterThan(250);
  expect(await place()).toEqual(before);
});
