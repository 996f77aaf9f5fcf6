import { expect, type Locator, type Page } from '@playwright/test';
import { drag } from '../drag';
import { test } from '../test';
import { ALICE, BEN, signInAsAlice, startLongChat } from './longChat';
import { buttonOf, holdBack, openChat, pageWaits, press, shownPage, tap, write } from './people';

let chat: Awaited<ReturnType<typeof startLongChat>>;
test.beforeAll(async () => {
  chat = await startLongChat({ count: 1000 });
});
test.afterAll(() => chat.stop());

const row = (page: Page, text: string) => page.locator('[data-msg-id]').filter({ hasText: text });

test.beforeEach(async ({ page }) => {
  await signInAsAlice(page, chat.url);
  await openChat(page, 'Ben Castor');
  await expect(page.locator('[data-msg-id]').last()).toBeInViewport();
});

/** Scrolls up by touching nothing but the offset, and waits until the list rests. */
async function scrollUp(page: Page, px: number): Promise<void> {
  await page.locator('.vq-mlist__scroller').evaluate(async (list, distance) => {
    list.scrollTop -= distance;
    await new Promise((resolve) => setTimeout(resolve, 400));
  }, px);
}

/**
 * Follows the rows in the middle of the screen while something happens. Gives by how many pixels their distance to the
 * composer changed from frame to frame, as each frame was painted.
 */
async function movesDuring(page: Page, happening: () => Promise<unknown>): Promise<number[]> {
  const watch = await page.evaluateHandle(() => {
    const composer = document.querySelector('.vq-cmp');
    const list = document.querySelector('.vq-mlist__scroller');
    if (!composer || !list) throw new Error('no chat');
    const distanceOf = (row: Element) => composer.getBoundingClientRect().top - row.getBoundingClientRect().bottom;
    const middle = () => {
      const { left, top, width, height } = list.getBoundingClientRect();
      const elements = document.elementsFromPoint(left + width / 2, top + height / 2);
      return elements.find((element) => element.classList.contains('vq-mlist__item'));
    };
    const found = { moves: [] as number[], isOver: false };
    let row = middle();
    let distance = row ? distanceOf(row) : 0;
    // Sizes are told last in a frame, when all that belongs to it has been done: one that changes always is a clock.
    const clock = document.body.appendChild(document.createElement('i'));
    clock.style.cssText = 'position: fixed; height: 1px; width: 1px';
    new ResizeObserver(() => {
      if (row) found.moves.push(row.isConnected ? distanceOf(row) - distance : Number.POSITIVE_INFINITY);
      row = middle() ?? row;
      if (row) distance = distanceOf(row);
    }).observe(clock);
    const tick = () => {
      clock.style.width = clock.style.width === '1px' ? '2px' : '1px';
      if (found.isOver) clock.remove();
      else requestAnimationFrame(tick);
    };
    tick();
    return found;
  });
  await happening();
  const moves = await watch.evaluate((found) => {
    found.isOver = true;
    return found.moves;
  });
  expect(moves.length).toBeGreaterThan(2);
  return moves;
}

const driftDuring = async (page: Page, happening: () => Promise<unknown>) =>
  Math.max(...(await movesDuring(page, happening)).map(Math.abs));

/** A finger that pulls the messages down and lets go of them at rest. */
const pull = (page: Page, px: number) => drag(page, { x: 195, y: 200 }, [0, px], { steps: px / 20, restMs: 200 });

const countOf = (page: Page) => page.locator('[data-msg-id]').count();

// On a slow network people wait for them at the oldest message.
for (const [place, px] of Object.entries({ 'near the oldest message': 300, 'at the oldest message': 0 })) {
  test(`the row that is read stays where it is while older messages load, ${place}`, async ({ page }) => {
    for (let round = 0; round < 4; round += 1) {
      const before = await countOf(page);
      await page.locator('.vq-mlist__scroller').evaluate((list, distance) => {
        list.scrollTop = -(list.scrollHeight - list.clientHeight - distance);
      }, px);
      const drift = await driftDuring(page, async () => {
        await expect.poll(() => countOf(page)).not.toBe(before);
        // the first rows of a page come at once, the others frame by frame
        await pageWaits(page, 300);
      });
      expect(drift).toBeLessThanOrEqual(1);
    }
  });
}

test('it stays while somebody writes, and a chip leads back down', async ({ page }) => {
  await scrollUp(page, 300);
  const chip = page.getByRole('button', { name: '15 new messages' });
  const drift = await driftDuring(page, async () => {
    for (let n = 0; n < 15; n += 1) {
      chat.write();
      await pageWaits(page, 30);
    }
    await expect(chip).toBeVisible();
    await pageWaits(page, 300);
  });
  expect(drift).toBeLessThanOrEqual(1);
  await tap(chip);
  await expect(row(page, '#1015')).toBeVisible();
  await expect(chip).toBeHidden();
});

/** The row in the middle and where it stands. */
const reading = (page: Page) =>
  page
    .locator('.vq-mlist__scroller')
    .first()
    .evaluate((view) => {
      const { left, top, width, height } = view.getBoundingClientRect();
      const rows = document.elementsFromPoint(left + width / 2, top + height / 2);
      const read = rows.find((element) => element.matches('.vq-mlist__item'))?.querySelector('[data-msg-id]');
      return read && [read.getAttribute('data-msg-id'), Math.round(read.getBoundingClientRect().top)];
    });

test('it is there again after a look at an old message from the search', async ({ page }) => {
  await scrollUp(page, 2500);
  const before = await reading(page);
  expect(before).toBeTruthy();
  await press(page, 'Chat info');
  await press(page, 'Search in chat');
  const old = 'Not today #125';
  // A new device is still fetching what is old.
  await expect(async () => {
    const field = shownPage(page).getByRole('searchbox');
    await field.fill('');
    await field.fill(old);
    await shownPage(page).getByTestId('search-message-row').filter({ hasText: old }).click({ timeout: 5000 });
  }).toPass();
  await expect(shownPage(page).locator('[data-highlight]').filter({ hasText: old })).toBeVisible();
  await press(page, 'Back');
  await expect(shownPage(page).getByRole('searchbox')).toBeVisible();
  await press(page, 'Back');
  await expect(buttonOf(page, 'Search in chat')).toBeVisible();
  await press(page, 'Back');
  await expect(buttonOf(page, 'Chat info')).toBeVisible();
  await pageWaits(page, 500);
  expect(await reading(page)).toEqual(before);
  await expect(page.getByRole('button', { name: /new message/ })).toBeHidden();
  await write(page, 'Then tomorrow');
  await expect(row(page, 'Then tomorrow')).toBeInViewport();
});

test('it stays while the keyboard opens and the text grows', async ({ page }) => {
  await scrollUp(page, 900);
  const input = page.locator('[data-vq-role="composer-input"]');
  const drift = await driftDuring(page, async () => {
    await input.focus();
    await page.setViewportSize({ width: 390, height: 500 });
    await expect(page.locator('html[data-kb="open"]')).toHaveCount(1);
    await input.fill('one\ntwo\nthree');
    await pageWaits(page, 300);
    await input.blur();
    await page.setViewportSize({ width: 390, height: 844 });
    await pageWaits(page, 300);
  });
  expect(drift).toBeLessThanOrEqual(1);
});

/** Scrolls frame by frame. Gives the most that the row in the middle moved by anything else, in pixels. */
async function driftOfFlick(page: Page, steps: readonly number[]): Promise<number> {
  const { worst, followed } = await page.locator('.vq-mlist__scroller').evaluate(async (list, distances) => {
    const middle = () => {
      const { left, top, width, height } = list.getBoundingClientRect();
      const rows = document.elementsFromPoint(left + width / 2, top + height / 2);
      return rows.find((element) => element.classList.contains('vq-mlist__item'));
    };
    const off: number[] = [];
    for (const distance of distances) {
      const row = middle();
      // the lower edge: above it the time may go, once the message before is there
      const before = row?.getBoundingClientRect().bottom ?? 0;
      const offset = list.scrollTop;
      list.scrollTop += distance;
      const moved = offset - list.scrollTop;
      // as it is painted: until then the list may still be put in its place
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      if (row?.isConnected) off.push(Math.abs(row.getBoundingClientRect().bottom - before - moved));
    }
    return { worst: Math.max(...off), followed: off.length };
  }, steps);
  expect(followed).toBeGreaterThan(steps.length * 0.8);
  return worst;
}

test('a flick up and back down moves the rows by just as much as the finger does', async ({ page }) => {
  const steps = Array.from({ length: 600 }, (_, frame) => (frame < 300 ? -120 : 120));
  expect(await driftOfFlick(page, steps)).toBeLessThanOrEqual(1);
  await expect(row(page, 'Not today')).not.toHaveCount(0);
});

/** Another app comes before this one, or goes away again. */
const setInFront = (page: Page, isInFront: boolean) =>
  page.evaluate((isShown) => {
    Object.defineProperty(document, 'visibilityState', { value: isShown ? 'visible' : 'hidden', configurable: true });
    Object.defineProperty(document, 'hidden', { value: !isShown, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  }, isInFront);

for (const [place, px] of Object.entries({ 'just above the newest message': 300, 'far up': 4000 })) {
  test(`a look into another app moves no row, nor does the way down after it, ${place}`, async ({ page }) => {
    await scrollUp(page, px);
    const chip = page.getByRole('button', { name: '1 new message' });
    const unread = page.locator(`[data-conversation-id="si_${ALICE}_${BEN}"] [data-vq-role="unread-badge"]`);
    const drift = await driftDuring(page, async () => {
      await setInFront(page, false);
      chat.write();
      await expect(chip).toBeVisible();
      await expect(unread).toHaveText('1');
      await setInFront(page, true);
      await expect(unread).toHaveCount(0);
      await pageWaits(page, 300);
    });
    expect(drift).toBeLessThanOrEqual(1);
    await expect(chip).toBeVisible();
    const steps = Array.from({ length: px / 50 - 2 }, () => 50);
    expect(await driftOfFlick(page, steps)).toBeLessThanOrEqual(1);
  });
}

/** An iPhone's page begins anew after a while in another app. */
async function lookAway(page: Page, meanwhile = () => {}): Promise<void> {
  await setInFront(page, false);
  meanwhile();
  const isAnew = page.waitForEvent('load');
  await page.evaluate(() => {
    const later = Date.now() + 6000;
    Date.now = () => later;
    Object.defineProperty(navigator, 'userAgent', { value: 'iPhone' });
  });
  await setInFront(page, true);
  await isAnew;
}

test('an iPhone comes back to it with the chip after a while in another app', async ({ page }) => {
  await scrollUp(page, 2500);
  const [before] = (await reading(page)) ?? [];
  expect(before).toBeTruthy();
  chat.write();
  await expect(page.getByRole('button', { name: '1 new message' })).toBeVisible();
  for (const name of ['2 new messages', '3 new messages']) {
    await lookAway(page, chat.write);
    await expect(page.getByRole('button', { name })).toBeVisible();
    await expect.poll(async () => (await reading(page))?.[0]).toBe(before);
  }
  await press(page, '3 new messages');
  await expect(page.locator('.vq-mlist')).toHaveAttribute('data-at-bottom', 'true');
});

test('far up an iPhone counts nothing as new, and once the chat is closed it opens at its end', async ({ page }) => {
  // from so far up that only what is around it is loaded, to where all that follows is
  for (const [px, times] of [
    [1600, 25],
    [-1600, 8],
  ] as const) {
    for (let n = 0; n < times; n += 1) await scrollUp(page, px);
    const [before] = (await reading(page)) ?? [];
    expect(before).toBeTruthy();
    await lookAway(page);
    await expect.poll(async () => (await reading(page))?.[0]).toBe(before);
    await expect(page.getByRole('button', { name: /new message/ })).toBeHidden();
  }
  const letGo = await holdBack(page, '**/assets/sdk.worker-*');
  await lookAway(page);
  await press(page, 'Back');
  letGo();
  await openChat(page, 'Ben Castor');
  await expect(page.locator('.vq-mlist')).toHaveAttribute('data-at-bottom', 'true');
});

test('a folded text goes on below its first lines when it is opened, and folds up above its end', async ({ page }) => {
  const content = Array.from({ length: 120 }, (_, n) => `Verse ${n + 1}`).join('\n');
  chat.im.post({ sendID: BEN, recvID: ALICE, contentType: 101, content: { content } });
  const edgesOf = async (locator: Locator) => {
    const box = await locator.boundingBox();
    return { top: Math.round(box?.y ?? 0), bottom: Math.round((box?.y ?? 0) + (box?.height ?? 0)) };
  };
  const text = row(page, 'Verse 120');
  const toggle = text.getByRole('button', { name: /^Show/ });
  await expect(toggle).toHaveText('Show more');
  await pageWaits(page, 300);
  const folded = await edgesOf(text);
  await tap(toggle);
  await expect(toggle).toHaveText('Show less');
  await pageWaits(page, 300);
  const open = await edgesOf(text);
  expect(open.top).toBe(folded.top);
  expect(open.bottom).toBeGreaterThan(folded.bottom + 1000);

  await toggle.scrollIntoViewIfNeeded();
  await pageWaits(page, 300);
  const end = (await edgesOf(toggle)).bottom;
  await tap(toggle);
  await expect(toggle).toHaveText('Show more');
  await pageWaits(page, 300);
  expect((await edgesOf(toggle)).bottom).toBe(end);
});

// Last: it writes so much that the others would no longer find theirs.
test('a finger moves the rows by just as much as itself, while more of them arrive', async ({ page }) => {
  const writing = setInterval(() => chat.write(true), 50);
  try {
    for (let round = 0; round < 6; round += 1) {
      const moves = await movesDuring(page, () => pull(page, 400));
      // at the newest message the rows go up until the finger moves
      const pulled = moves.slice(moves.findIndex((move) => move < 0));
      expect(Math.max(...pulled)).toBeLessThanOrEqual(1);
      const moved = pulled.reduce((sum, move) => sum - move, 0);
      // a browser guesses a step ahead, and a busy one misses some of the finger's moves
      expect(moved).toBeGreaterThan(200);
      expect(moved).toBeLessThanOrEqual(420);
    }
  } finally {
    clearInterval(writing);
  }
});
