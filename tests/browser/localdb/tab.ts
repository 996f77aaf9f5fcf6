import type { Page } from '@playwright/test';
import { test as base } from '../../test';
import { serveSources } from '../serveSources';

interface DbResult {
  data: unknown;
  errCode: number;
  errMsg: string;
}

type Call = [method: string, ...params: unknown[]];

export const OPENED = { data: Array(18).fill([]), errCode: 0, errMsg: '' };

/** A browser tab with a database worker of its own, spoken to over the worker's channel. */
export class Tab {
  constructor(readonly page: Page) {}

  static async open(page: Page, url: string): Promise<Tab> {
    await page.goto(url);
    await page.waitForFunction(() => 'worker' in window);
    return new Tab(page);
  }

  request(method: string, ...params: unknown[]) {
    return this.page.evaluate(([name, ...args]) => window.worker.request(name, ...args), [method, ...params] as const);
  }

  /** What the methods answer, with lists and records read from their JSON text. */
  async answers(calls: Call[]): Promise<DbResult[]> {
    const replies = await this.page.evaluate(
      (list) => Promise.all(list.map(([method, ...params]) => window.worker.request(method, ...params))),
      calls,
    );
    return replies.map(({ result }) => {
      const answer = result as DbResult;
      const isJson = typeof answer.data === 'string' && /^[[{]/.test(answer.data);
      return isJson ? { ...answer, data: JSON.parse(String(answer.data)) } : answer;
    });
  }

  async call(...call: Call): Promise<DbResult | undefined> {
    const [answer] = await this.answers([call]);
    return answer;
  }
}

/** Tests get the address of the test page, and a tab that has it open. */
export const test = base.extend<{ tab: Tab }, { harnessUrl: string }>({
  harnessUrl: [
    async ({ canSuspend }, use) => {
      const harness = await serveSources('localdb', canSuspend);
      await use(harness.url);
      await harness.close();
    },
    { scope: 'worker' },
  ],
  tab: async ({ page, harnessUrl }, use) => use(await Tab.open(page, harnessUrl)),
});
