/*
 * Measures the IM core in browser pages against a test server: the delay of single texts between
 * two users, and the first sync of a user with many chats. benchCore opens alice and ben for the
 * texts, then writes the friends of chen before opening that page, so that they arrive in its
 * first sync. Both results come back as rows with a limit.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startTestServer } from '@platform/server/im/testServer';
import type { Page } from '@playwright/test';
import type { CorePage } from '../tests/browser/core/harness';
import { startCore } from '../tests/browser/core/openCore';
import { serveSources } from '../tests/browser/serveSources';
import { launchBrowser } from './tools/browser';

declare const core: CorePage;

const TEXTS = 100;
const CHATS = 1000;

/** From the call to the event in the other browser, in ms; both pages have the clock of this machine. */
async function textTimes(from: Page, to: Page, recvID: string): Promise<number[]> {
  const times: number[] = [];
  for (let n = 0; n < TEXTS; n += 1) {
    const text = `bench ${n}`;
    const startedAt = await from.evaluate(([id, content]) => core.say(id, content), [recvID, text] as const);
    // The page itself noted the arrival, so the polling here adds nothing to the time. Texts
    // differ by number because they are the keys of the arrivals, and the next one waits for this
    // one.
    const arrivedAt = await (await to.waitForFunction((content) => core.arrivals.get(content), text)).jsonValue();
    times.push(Number(arrivedAt) - startedAt);
  }
  // In ascending order, index 94 of 100 is the time that 95 texts kept to.
  return times.sort((a, b) => a - b);
}

/** Two browsers, the IM server and the core between them. */
export async function benchCore() {
  const dataDir = mkdtempSync(join(tmpdir(), 'core-bench-'));
  const served = await serveSources('core');
  const server = await startTestServer(join(dataDir, 'im.sqlite'));
  const browser = await launchBrowser();
  const open = async (userID: string) => {
    // A context of its own gives the user separate browser storage.
    const page = await (await browser.newContext()).newPage();
    await startCore(page, served.url, { userID, imToken: userID, wsAddr: server.url, apiAddr: '' });
    return page;
  };
  try {
    server.port.befriend('alice', 'ben');
    const [alice, ben] = await Promise.all([open('alice'), open('ben')]);
    const times = await textTimes(alice, ben, 'ben');

    for (let n = 0; n < CHATS; n += 1) {
      const userID = `friend${n}`;
      server.port.putUser({ userID, nickname: `Friend ${n}`, faceURL: '' });
      server.port.befriend(userID, 'chen');
    }
    const chen = await open('chen');
    const list = await chen.evaluate(() => core.call('getConversationListSplit', { offset: 0, count: 5000 }));
    // Asking for 5,000 leaves room for all 1,000 chats in one answer; a sync that missed some must
    // not yield a time.
    if (!Array.isArray(list) || list.length !== CHATS) throw new Error('the first sync left chats out');
    return [
      {
        name: 'from send to received in the other browser, 95 of 100 texts',
        value: times[94] ?? 0,
        limit: 100,
        unit: 'ms',
      },
      {
        name: `a first sync of ${CHATS} chats`,
        value: (await chen.evaluate(() => core.firstSyncMs())) / 1000,
        limit: 3,
        unit: 's',
      },
    ];
  } finally {
    await browser.close();
    await server.stop();
    await served.close();
    rmSync(dataDir, { recursive: true });
  }
}
