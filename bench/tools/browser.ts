import { type Browser, chromium, type Page } from '@playwright/test';

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, deviceScaleFactor: 2 };

export const launchBrowser = (): Promise<Browser> =>
  chromium.launch({
    executablePath: process.env.CHROMIUM_PATH || undefined,
    args: ['--no-sandbox', '--disable-background-networking', '--disable-component-update', '--disable-sync'],
  });

/** A page with storage of its own. */
export async function openPhone(browser: Browser): Promise<Page> {
  const page = await (await browser.newContext(PHONE)).newPage();
  // what the compiler puts around functions that are sent into the page
  await page.addInitScript('globalThis.__name = (value) => value');
  return page;
}

/** From the event that `act` brings about until the element is in a painted frame, in ms. */
export async function timeToPaint(
  page: Page,
  event: 'click' | 'keydown',
  selector: string,
  act: () => Promise<void>,
): Promise<number> {
  const painted = await page.evaluateHandle(
    ([name, wanted]) => {
      const found = { ms: 0 };
      const wait = (startedAt: number) => {
        const isThere = document.querySelector(wanted)?.checkVisibility({ visibilityProperty: true });
        if (!isThere) return void requestAnimationFrame(() => wait(startedAt));
        requestAnimationFrame(() => {
          setTimeout(() => {
            found.ms = performance.now() - startedAt;
          });
        });
      };
      addEventListener(name, ({ timeStamp }) => wait(timeStamp), { capture: true, once: true });
      return found;
    },
    [event, selector] as const,
  );
  await act();
  await page.waitForFunction((found) => found.ms > 0, painted);
  return painted.evaluate(({ ms }) => ms);
}

export const median = (values: number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
