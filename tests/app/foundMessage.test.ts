import { expect, type Page, test } from '@playwright/test';
import { rowOfBen, signInAsAlice, startLongChat } from './longChat';
import { leaveChat, pageWaits, press, shownPage } from './people';

const MESSAGES = 2000;
const HITS = Number(process.env.HITS ?? 8);

let chat: Awaited<ReturnType<typeof startLongChat>>;
test.beforeAll(async () => {
  chat = await startLongChat({ count: MESSAGES });
});
test.afterAll(() => chat.stop());

test.beforeEach(async ({ page }) => {
  await signInAsAlice(page, chat.url);
  await rowOfBen(page).click();
  await expect(shownPage(page).getByText(`#${MESSAGES}`)).toBeVisible();
});

/** Where a message stands, from the upper edge of the list; nothing when it cannot be seen as a whole. */
const placeOf = (page: Page, text: string) =>
  shownPage(page)
    .locator('.vq-mlist__scroller')
    .evaluate((list, wanted) => {
      const bubbles = [...list.querySelectorAll('[data-msg-id]')];
      const row = bubbles.find((bubble) => bubble.querySelector('.vq-msgtext')?.textContent?.endsWith(wanted));
      const [view, place] = [list.getBoundingClientRect(), row?.getBoundingClientRect()];
      return place && place.top >= view.top && place.bottom <= view.bottom
        ? Math.round(place.top - view.top)
        : undefined;
    }, text);

async function expectToStay(page: Page, text: string): Promise<void> {
  await expect(shownPage(page).locator('[data-highlight]').filter({ hasText: text })).toBeVisible();
  const place = await placeOf(page, text);
  expect(place, text).toBeDefined();
  await pageWaits(page, 700);
  expect(await placeOf(page, text), text).toBe(place);
}

test('each hit of a search in a long chat stands on the screen, marked, and stays there', async ({ page }) => {
  await press(page, 'Chat info');
  await press(page, 'Search in chat');
  const numbers = Array.from({ length: HITS }, (_, n) => 21 + Math.floor((n * (MESSAGES - 22)) / (HITS - 1)));
  // every twelfth is a picture
  for (const number of numbers.map((n) => (n % 12 === 0 ? n - 1 : n))) {
    await shownPage(page).getByRole('searchbox').fill(`#${number}`);
    // the oldest: later ones begin with the same number
    const hit = shownPage(page).getByTestId('search-message-row').last();
    await expect(hit.locator('[data-vq-role="search-snippet"]')).toHaveText(new RegExp(`#${number}$`));
    await hit.click();
    await expectToStay(page, `#${number}`);
    await leaveChat(page);
  }
});
