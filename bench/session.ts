/*
 * Measures how far the page's JavaScript heap grows over many keepalives and forced reconnects,
 * and returns it as one result with a limit in MB. A built page is served by a platform with a
 * temporary data folder, opened as a phone and signed in; from then on the bench drives the page's
 * global `session`. The teardown also runs when a step of the measurement throws.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { startPlatform } from '../platform/server/main';
import { buildPage } from '../tests/browser/session/buildPage';
import type { SessionPage } from '../tests/browser/session/page/main';
import { launchBrowser, openPhone } from './tools/browser';

declare const session: SessionPage;

const BEATS = 100;
const RECONNECTS = 20;
const PASSWORD = 'Paper-lantern-8';

/**
 * Any state other than 'connected' counts as not connected, so waiting for `false` also ends in a
 * state between the two.
 */
const waitForConnection = (page: Page, isConnected: boolean) =>
  page.waitForFunction((wanted) => (session.connection().state === 'connected') === wanted, isConnected);

async function reconnect(page: Page): Promise<void> {
  await page.context().setOffline(true);
  // Without this wait the last one could pass at once on the old connection, and nothing would
  // have reconnected.
  await waitForConnection(page, false);
  await page.context().setOffline(false);
  await waitForConnection(page, true);
}

const beat = (page: Page, times: number) =>
  page.evaluate(async (count) => {
    // The loop runs inside the page and awaits each keepalive before the next, so they never
    // overlap.
    for (let n = 0; n < count; n += 1) await session.sendKeepalive();
  }, times);

/** What a long session leaves behind in the page. */
export async function benchSession() {
  const built = await buildPage();
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-bench-'));
  const settings = { demoPassword: PASSWORD, enforceDevices: false };
  const platform = await startPlatform({ port: 0, dataDir, appDir: built.dir, settings });
  const browser = await launchBrowser();
  try {
    const page = await openPhone(browser);
    await page.goto(`${platform.url}/index.html`);
    await page.waitForFunction(() => 'session' in window);
    await page.evaluate((password) => session.signIn('alice', password), PASSWORD);
    await waitForConnection(page, true);

    const devTools = await page.context().newCDPSession(page);
    const heapMB = async () => {
      // Collecting first leaves only what is still reachable in the figure.
      await devTools.send('HeapProfiler.collectGarbage');
      return (await devTools.send('Runtime.getHeapUsage')).usedSize / 2 ** 20;
    };
    // The first round loads and compiles what the others use.
    await beat(page, 10);
    await reconnect(page);
    const before = await heapMB();
    await beat(page, BEATS);
    for (let n = 0; n < RECONNECTS; n += 1) await reconnect(page);
    const growth = (await heapMB()) - before;
    return [
      { name: `heap after ${BEATS} heartbeats and ${RECONNECTS} reconnects`, value: growth, limit: 5, unit: 'MB' },
    ];
  } finally {
    await browser.close();
    await platform.close();
    built.remove();
    rmSync(dataDir, { recursive: true, force: true });
  }
}
