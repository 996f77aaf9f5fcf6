import { expect, type Page, test } from '@playwright/test';
import { rowOfBen, signInAsAlice, startLongChat } from './longChat';

// One long chat serves all of them.
test.describe.configure({ mode: 'default' });

let chat: Awaited<ReturnType<typeof startLongChat>>;
test.beforeAll(async () => {
  chat = await startLongChat({ count: 1000 });
});
test.afterAll(() => chat.stop());

const row = (page: Page, text: string) => page.locator('[data-msg-id]').filter({ hasText: text });

test.beforeEach(async ({ page }) => {
  await signInAsAlice(page, chat.url);
  await rowOfBen(page).click();
  await expect(row(page, '#1000')).toBeVisible();
});

/** Scrolls up by touching nothing but the offset, and waits until the list rests. */
async function scrollUp(page: Page, px: number): Promise<void> {
  await page.locator('.vq-mlist__scroller').evaluate(async (list, distance) => {
    list.scrollTop -= distance;
    await new Promise((resolve) => setTimeout(resolve, 400));
  }, px);
}

/**
 * Follows a row in the middle of the screen while something happens. Gives by how many pixels its distance to the
 * composer changed at most, in any frame.
 */
async function driftDuring(page: Page, happening: () => Promise<unknown>): Promise<number> {
  const drift = await page.evaluateHandle(() => {
    const composer = document.querySelector('.vq-cmp');
    const list = document.querySelector('.vq-mlist__scroller')?.getBoundingClientRect();
    const rows = [...document.querySelectorAll('[data-msg-id]')];
    const row = rows.find((candidate) => list && candidate.getBoundingClientRect().bottom > list.top + list.height / 2);
    if (!composer || !row) throw new Error('no row to follow');
    const distance = () => composer.getBoundingClientRect().top - row.getBoundingClientRect().bottom;
    const start = distance();
    const found = { most: 0, frames: 0, isOver: false };
    const follow = () => {
      found.frames += 1;
      found.most = Math.max(found.most, row.isConnected ? Math.abs(distance() - start) : Number.POSITIVE_INFINITY);
      if (!found.isOver) requestAnimationFrame(follow);
    };
    requestAnimationFrame(follow);
    return found;
  });
  await happening();
  return drift.evaluate((found) => {
    found.isOver = true;
    return found.frames > 2 ? found.most : Number.POSITIVE_INFINITY;
  });
}

const countOf = (page: Page) => page.locator('[data-msg-id]').count();

test('the row that is read stays where it is while older messages load', async ({ page }) => {
  for (let round = 0; round < 4; round += 1) {
    const before = await countOf(page);
    await page.locator('.vq-mlist__scroller').evaluate((list) => {
      list.scrollTop = -(list.scrollHeight - list.clientHeight - 300);
    });
    const drift = await driftDuring(page, async () => {
      await expect.poll(() => countOf(page)).not.toBe(before);
      // the first rows of a page come at once, the others frame by frame
      await page.waitForTimeout(300);
    });
    expect(drift).toBeLessThanOrEqual(1);
  }
});

test('it stays while somebody writes, and a chip leads back down', async ({ page }) => {
  await scrollUp(page, 300);
  const chip = page.getByRole('button', { name: '15 new messages' });
  const drift = await driftDuring(page, async () => {
    for (let n = 0; n < 15; n += 1) {
      chat.write();
      await page.waitForTimeout(30);
    }
    await expect(chip).toBeVisible();
    await page.waitForTimeout(300);
  });
  expect(drift).toBeLessThanOrEqual(1);
  await chip.click();
  await expect(row(page, '#1015')).toBeVisible();
  await expect(chip).toBeHidden();
});

test('it stays while the keyboard opens and the text grows', async ({ page }) => {
  await scrollUp(page, 900);
  const input = page.locator('[data-vq-role="composer-input"]');
  const drift = await driftDuring(page, async () => {
    await input.focus();
    await page.setViewportSize({ width: 390, height: 500 });
    await expect(page.locator('html[data-kb="open"]')).toHaveCount(1);
    await input.fill('one\ntwo\nthree');
    await page.waitForTimeout(300);
    await input.blur();
    await page.setViewportSize({ width: 390, height: 844 });
    await page.waitForTimeout(300);
  });
  expect(drift).toBeLessThanOrEqual(1);
});

test('a flick up and back down moves the rows by just as much as the finger does', async ({ page }) => {
  const moves = await page.locator('.vq-mlist__scroller').evaluate(async (list) => {
    const middle = () => {
      const { left, top, width, height } = list.getBoundingClientRect();
      const rows = document.elementsFromPoint(left + width / 2, top + height / 2);
      return rows.find((element) => element.classList.contains('vq-mlist__item'));
    };
    const off: number[] = [];
    for (let frame = 0; frame < 600; frame += 1) {
      const row = middle();
      // the lower edge: above it the time may go, once the message before is there
      const before = row?.getBoundingClientRect().bottom ?? 0;
      const offset = list.scrollTop;
      list.scrollTop += frame < 300 ? -120 : 120;
      const moved = offset - list.scrollTop;
      await new Promise(requestAnimationFrame);
      if (row?.isConnected) off.push(Math.abs(row.getBoundingClientRect().bottom - before - moved));
    }
    return { worst: Math.max(...off), followed: off.length };
  });
  expect(moves.worst).toBeLessThanOrEqual(1);
  expect(moves.followed).toBeGreaterThan(500);
  await expect(row(page, 'Not today')).not.toHaveCount(0);
});
