/*
 * Measures the chat screen in a phone-like page: opening a long chat, flicking up through it,
 * typing while texts come in, and the heap left after visits to many chats. benchChat starts the
 * platform and a browser, takes its measurements one after the other on the same page, and returns
 * rows with a value and its limit. The heap is read before the long chat is tapped; typing and
 * flicking share the chat that is opened last.
 */
import type { CDPSession, Page } from '@playwright/test';
import { rowOfBen, signInAsAlice, startLongChat } from '../tests/app/longChat';
import { chatRow } from '../tests/app/people';
import { launchBrowser, median, openPhone, timeToPaint } from './tools/browser';

const MESSAGES = 20_000;
const FLICK_MESSAGES = 2000;
const OTHER_CHATS = 30;
const ROUNDS = 5;
/** Faster than anybody types. */
const KEY_MS = 40;

/**
 * Waits until the list has left the document, so that a later wait for a message row can't be met
 * by the chat just left.
 */
async function leaveChat(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Back' }).click();
  await page.locator('.vq-mlist').waitFor({ state: 'detached' });
}

/** From the tap on a chat until its rows are in a painted frame, in ms. */
const openingTime = (page: Page) => timeToPaint(page, 'click', '[data-msg-id]', () => rowOfBen(page).tap());

/** Each time in a page that has shown no chat yet. */
async function openingTimes(page: Page, cdp: CDPSession, slowedBy: number): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    await page.reload();
    await rowOfBen(page).waitFor();
    await page.waitForTimeout(2000);
    // The slowing covers just the tap and the paint. It starts after the load has had two seconds
    // to settle and is lifted before the way back.
    await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowedBy });
    times.push(await openingTime(page));
    await cdp.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    await leaveChat(page);
  }
  return median(times);
}

/** Scrolls up as fast as a hard flick; gives the longest time between two frames, in ms. */
const flick = (page: Page, messages: number) =>
  page.locator('.vq-mlist__scroller').evaluate(async (list, count) => {
    const oldestNumber = () => {
      const texts = [...list.querySelectorAll('.vq-msgtext')].map(
        (text) => /#(\d+)$/.exec(text.textContent ?? '')?.[1],
      );
      return Number(texts.find(Boolean));
    };
    // The first text that ends in a number counts as the oldest. From #19990 with a count of 2000
    // the goal is 17990, and scrolling stops once that number or a lower one comes first.
    const goal = oldestNumber() - count;
    let longest = 0;
    let last = await new Promise<number>(requestAnimationFrame);
    while (oldestNumber() > goal) {
      list.scrollTop -= 150;
      const now = await new Promise<number>(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }, messages);

/** The longest time from a key to the frame that shows its letter, while the other person writes too. */
async function typingTime(page: Page, answer: () => void): Promise<number> {
  const input = page.locator('[data-vq-role="composer-input"]');
  const slowest = await input.evaluateHandle((element) => {
    const found = { ms: 0 };
    // A frame callback runs before painting and the timeout set in it afterwards, so the time
    // includes layout and paint. Event timestamps and performance.now() count from the same
    // origin.
    element.addEventListener('input', ({ timeStamp }) =>
      requestAnimationFrame(() =>
        setTimeout(() => {
          found.ms = Math.max(found.ms, performance.now() - timeStamp);
        }),
      ),
    );
    return found;
  });
  await input.focus();
  for (const letter of 'Bring the ladder on Thursday, and the key to the shed.') {
    if (letter === ' ') answer();
    await page.keyboard.type(letter, { delay: KEY_MS });
  }
  // The last letter's frame and timeout must have run before the result is read.
  await page.waitForTimeout(200);
  return slowest.evaluate(({ ms }) => ms);
}

async function heapAfterChats(page: Page, cdp: CDPSession, names: string[]): Promise<number> {
  for (const [index, name] of names.entries()) {
    // Rows are taken as 72 px high, so index 10 scrolls to 720 px and brings that chat into view
    // for the tap.
    await page.locator('[data-vq-role="chats-scroller"]').evaluate((list, rows) => {
      list.scrollTop = rows * 72;
    }, index);
    await chatRow(page, name).tap();
    await page.locator('[data-msg-id]').first().waitFor();
    await leaveChat(page);
  }
  await page.locator('[data-vq-role="chats-scroller"]').evaluate((list) => {
    list.scrollTop = 0;
  });
  // Garbage goes first, so that the figure shows what is still held.
  await cdp.send('HeapProfiler.collectGarbage');
  return (await cdp.send('Runtime.getHeapUsage')).usedSize / 1024 / 1024;
}

export async function benchChat() {
  const chat = await startLongChat({ count: MESSAGES });
  const browser = await launchBrowser();
  try {
    const names = Array.from({ length: OTHER_CHATS }, (_, n) => `Group ${n}`);
    for (const name of names) chat.found(name, 200);
    chat.write(true);
    const page = await openPhone(browser);
    const cdp = await page.context().newCDPSession(page);
    await signInAsAlice(page, chat.url);
    // heapAfterChats scrolls by position, so the names must come in the order of the list: the
    // group founded last goes first.
    const heap = await heapAfterChats(page, cdp, names.toReversed());
    // This time is dropped; the rounds that count follow an opening in the same browser.
    await openingTime(page);
    await leaveChat(page);
    const opening = await openingTimes(page, cdp, 1);
    const slowOpening = await openingTimes(page, cdp, 4);

    await rowOfBen(page).tap();
    await page.locator('[data-msg-id]').first().waitFor();
    const typing = await typingTime(page, () => chat.write());
    const longestFrame = await flick(page, FLICK_MESSAGES);
    await page.waitForTimeout(1000);
    const rows = await page.locator('[data-msg-id]').count();
    return [
      { name: `opening a chat of ${MESSAGES} messages`, value: opening, limit: 200, unit: 'ms' },
      { name: 'the same with the CPU slowed 4 times', value: slowOpening, limit: 700, unit: 'ms' },
      {
        name: `the longest frame of a flick through ${FLICK_MESSAGES} messages`,
        value: longestFrame,
        limit: 50,
        unit: 'ms',
      },
      { name: 'rows in the document once the list rests', value: rows, limit: 240, unit: 'rows' },
      { name: 'the slowest letter while somebody else writes', value: typing, limit: 50, unit: 'ms' },
      { name: `heap after ${OTHER_CHATS} chats`, value: heap, limit: 120, unit: 'MB' },
    ];
  } finally {
    await browser.close();
    await chat.stop();
  }
}
