import { test as base } from '@playwright/test';

export interface BrowserOptions {
  /** whether the browser can suspend WebAssembly: if not, the app's database holds its file in memory */
  canSuspend: boolean;
}

/**
 * What every test here is written with. All that it opened is closed after it: phones that stay on look for their
 * ended server as long as the browser runs, and a few dozen of them keep a whole machine busy.
 */
export const test = base.extend<{ phonesEnd: undefined }, BrowserOptions>({
  canSuspend: [true, { scope: 'worker', option: true }],
  phonesEnd: [
    async ({ browser }, use) => {
      const earlier = new Set(browser.contexts());
      await use(undefined);
      const opened = browser.contexts().filter((context) => !earlier.has(context));
      await Promise.all(opened.map((context) => context.close()));
    },
    { auto: true },
  ],
});
