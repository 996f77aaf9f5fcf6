/*
 * Opens messages deep in a chat of 2000 by different ways and checks that each stands whole on the
 * screen, is marked and does not move afterwards. The chat is written once and shared by the
 * tests, while each test signs in anew and starts at the newest messages. expectToLead does the
 * central check, with placeOf measuring where a message stands. The order matters, because the
 * tests also write to the chat.
 */
import { expect, type Locator, type Page } from '@playwright/test';
import { test } from '../test';
import { ALICE, BEN, signInAsAlice, startLongChat } from './longChat';
import {
  chatRow,
  confirm,
  hasStored,
  holdAndChoose,
  leaveChat,
  openChat,
  pageWaits,
  press,
  shownPage,
  tap,
  write,
} from './people';

const MESSAGES = 2000;
const EARLY = 1000;
/**
 * At least 2, because the spacing of the search hits divides by HITS - 1.
 */
const HITS = Number(process.env.HITS ?? 8);

let chat: Awaited<ReturnType<typeof startLongChat>>;
// The link and the file lie between two blocks of 1000 messages, far from either end, so a jump to
// them has to leave what is loaded first. The quote comes last and is on the screen when the chat
// opens.
test.beforeAll(async () => {
  chat = await startLongChat({ count: EARLY });
  const fromBen = { sendID: BEN, recvID: ALICE, quiet: true };
  const text = 'All of it stands on https://chapel.example/path';
  const link = chat.im.post({ ...fromBen, contentType: 101, content: { content: text } });
  const file = { sourceUrl: '', fileName: 'Plan.pdf', fileSize: 2000, fileType: 'application/pdf' };
  chat.im.post({ ...fromBen, contentType: 105, content: file });
  for (let n = EARLY; n < MESSAGES; n += 1) chat.write(true);
  // A quote carries the message it refers to, so the link is read back by its number in the
  // conversation. A missing one stops the setup here and not in some later test.
  const quoteMessage = chat.im.message(ALICE, link.conversationID, link.seq);
  if (!quoteMessage) throw new Error('no message to quote');
  chat.im.post({ ...fromBen, contentType: 114, content: { text: 'Have you read it?', quoteMessage } });
});
test.afterAll(() => chat.stop());

test.beforeEach(async ({ page }) => {
  await signInAsAlice(page, chat.url);
  await openChat(page, 'Ben Castor');
  await expect(shownPage(page).getByText(`#${MESSAGES}`)).toBeVisible();
});

/** Where a message stands, from the upper edge of the list; nothing when it cannot be seen as a whole. */
const placeOf = (page: Page, text: string) =>
  shownPage(page)
    .locator('.vq-mlist__scroller')
    .evaluate((list, wanted) => {
      const bubbles = [...list.querySelectorAll('[data-msg-id]')];
      // Where a bubble has a text element, just that is compared, so words found elsewhere in the
      // bubble do not count. Other bubbles are compared as a whole.
      const row = bubbles.find((bubble) =>
        (bubble.querySelector('.vq-msgtext') ?? bubble).textContent?.includes(wanted),
      );
      const [view, place] = [list.getBoundingClientRect(), row?.getBoundingClientRect()];
      // With the list at 100 and the row at 340 the place is 240. A row that is cut off at an edge
      // or not in the page gives undefined.
      return place && place.top >= view.top && place.bottom <= view.bottom
        ? Math.round(place.top - view.top)
        : undefined;
    }, text);

/** What was done leads to a message, which is marked for a moment. */
async function expectToLead(page: Page, open: () => Promise<void>, text: string): Promise<void> {
  // Begun before the action, since the mark lasts a moment and could be gone by the time anybody
  // looked. Pages that are not visible are left out.
  const isMarked = page.waitForFunction((wanted) => {
    const marked = [...document.querySelectorAll('[data-visible="true"] [data-highlight]')];
    return marked.some(({ textContent }) => textContent.includes(wanted));
  }, text);
  await open();
  await isMarked;
  const place = await placeOf(page, text);
  expect(place, text).toBeDefined();
  // Content that loads late could push the message away. The same rounded distance after the
  // pause, such as 240 and again 240, shows that it stayed.
  await pageWaits(page, 700);
  expect(await placeOf(page, text), text).toBe(place);
}

test('a quote, a pinned message, a link and a file lead to their message, and a text back to the newest', async ({
  page,
}) => {
  const link = 'All of it stands on';
  // A new device fetches the newest first. The text before the link tells that it is there: the quote holds a copy of it.
  await expect.poll(() => hasStored(page, `#${EARLY}`)).toBe(true);
  await expectToLead(page, () => tap(page.locator('[data-vq-role="quote-block"]')), link);
  // all of it has been read
  await expect(shownPage(page).getByRole('button', { name: /new message/ })).toHaveCount(0);

  await holdAndChoose(shownPage(page).locator('.vq-msgtext').filter({ hasText: link }), 'Pin');
  await confirm(page, 'Pin');
  // Writing from far up takes the list back to the newest. The quote was the last message before
  // this one, so seeing it proves that the list really went there.
  await write(page, 'Now I have');
  await expect(shownPage(page).getByText('Now I have')).toBeVisible();
  await expect(shownPage(page).getByText('Have you read it?')).toBeVisible();
  await expectToLead(page, () => press(page, /^Pinned message, /), link);

  await press(page, 'Chat info');
  for (const [kind, title, text] of [
    ['Links', /chapel/, link],
    ['Files', /Plan/, 'Plan.pdf'],
  ] as const) {
    await press(page, kind);
    const entry = shownPage(page).getByTestId('chat-media-row').filter({ hasText: title }).first();
    await expectToLead(page, () => tap(entry), text);
    await press(page, 'Back');
    // One Back leaves the chat for the list of links or files, the other returns to the chat info,
    // where the next kind is pressed.
    await press(page, 'Back');
  }
  await press(page, 'Back');
  // where it was left
  await expect(shownPage(page).locator('.vq-msgtext').filter({ hasText: link })).toBeInViewport();
  // The list stands at an old message, so a new one does not move it; a chip counts it instead.
  // The numbering goes on from 2000, which makes this one #2001.
  chat.write();
  await press(page, '1 new message');
  const newest = shownPage(page)
    .locator('.vq-msgtext')
    .filter({ hasText: `#${MESSAGES + 1}` });
  await expect(newest).toBeInViewport();
});

test('each hit of a search in a long chat stands on the screen, marked, and stays there', async ({ page }) => {
  await press(page, 'Chat info');
  await press(page, 'Search in chat');
  // Spreads the hits evenly from near the oldest to near the newest. With 8 hits the numbers are
  // 21, 303, 586, 868, 1151, 1433, 1716 and 1999; 1716 is divisible by 12, so 1715 is sought in
  // its place.
  const numbers = Array.from({ length: HITS }, (_, n) => 21 + Math.floor((n * (MESSAGES - 22)) / (HITS - 1)));
  // every twelfth is a picture
  for (const number of numbers.map((n) => (n % 12 === 0 ? n - 1 : n))) {
    const field = shownPage(page).getByRole('searchbox');
    // the oldest: later ones begin with the same number
    const hit = shownPage(page).getByTestId('search-message-row').last();
    // A new device is still fetching what is old.
    await expect(async () => {
      // Emptied first, so that each attempt changes the field and searches again; filling in the
      // same text would change nothing.
      await field.fill('');
      await field.fill(`#${number}`);
      const snippet = hit.locator('[data-vq-role="search-snippet"]');
      // The end of the text is part of the pattern, so that #21 is not mistaken for #210.
      await expect(snippet).toHaveText(new RegExp(`#${number}$`), { timeout: 5000 });
    }).toPass();
    await expectToLead(page, () => tap(hit), `#${number}`);
    // Comes back to the search, whose field the next round needs.
    await leaveChat(page);
  }
});

test('whoever has scrolled down and searches again sees the first hits', async ({ page }) => {
  const field = shownPage(page).getByRole('searchbox');
  const scrollDown = async (list: Locator) => {
    await list.evaluate((element) => element.scrollTo(0, element.scrollHeight));
    // Proves that the list was long enough to scroll; otherwise the first hits would be in view
    // without the app doing anything.
    await expect.poll(() => list.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
  };
  await holdAndChoose(shownPage(page).locator('.vq-msgtext').last(), 'Forward');
  await scrollDown(shownPage(page).locator('[data-vq-role="ixl-scroll"]'));
  await field.fill('a');
  await expect(shownPage(page).getByText('Saved messages')).toBeInViewport();
  await press(page, 'Back');

  await press(page, 'Chat info');
  await press(page, 'Search in chat');
  await field.fill('the');
  const hits = shownPage(page).getByTestId('search-message-row');
  // Waits for the hits to be there before scrolling, since a shorter list might not scroll.
  await expect(hits).toHaveCount(40);
  await scrollDown(shownPage(page).locator('[data-vq-role="search-body"]'));
  await field.fill('the neighbours');
  // The hits of the earlier search mark just 'the', so this waits for the new ones before their
  // position is judged.
  await expect(hits.first().locator('mark')).toHaveText('the neighbours');
  await expect(hits.first()).toBeInViewport();
});

// Last: it writes so much that the others would no longer find theirs.
test('whoever begins at the first of hundreds of unread messages is led past them by a chip', async ({ page }) => {
  // Out of the chat, so that what comes now counts as unread.
  await leaveChat(page);
  for (let n = 0; n < 200; n += 1) chat.write();
  const newest = 'That was all';
  chat.im.post({ sendID: BEN, recvID: ALICE, contentType: 101, content: { content: newest } });
  // The row shows the last message, which tells that the 201 have arrived before the chat is
  // opened. The chip stops counting at 99.
  await expect(chatRow(page, 'Ben Castor')).toContainText(newest);
  await openChat(page, 'Ben Castor');
  // The chat opens where the unread messages begin, not at the newest one, which is why the chip
  // is needed.
  await expect(shownPage(page).getByRole('separator')).toBeInViewport();
  await press(page, '99+ new messages');
  await expect(shownPage(page).getByText(newest)).toBeInViewport();
});
