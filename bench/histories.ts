/*
 * Measures the core for a user whose browser already stores a long history: the computing that a
 * start costs, searches for rare and common words, and a text sent during a search. benchHistories
 * writes the history into the server's database, starts chen once to bring it into the browser,
 * and starts the same page again for the measurement. The same second start of dora, who is given
 * no chats here, is the baseline that is subtracted.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startTestServer } from '@platform/server/im/testServer';
import type { CDPSession, Page } from '@playwright/test';
import { DAY_MS } from '@/base/durations';
import type { ImMessage } from '@/im/types';
import type { CorePage } from '../tests/browser/core/harness';
import { startCore } from '../tests/browser/core/openCore';
import { serveSources } from '../tests/browser/serveSources';
import { launchBrowser } from './tools/browser';

declare const core: CorePage;

const CHATS = 1000;
const MESSAGES_PER_CHAT = 200;
const WORDS = 'shall we meet at the station tomorrow after work or is seven too late for dinner'.split(' ');

type Server = Awaited<ReturnType<typeof startTestServer>>;

const friendOf = (chat: number) => `friend${chat}`;

/** Ten years of texts: common words everywhere, and in one old chat a rare one. */
function writeHistories({ db, port }: Server) {
  const start = Date.now() - 10 * 365 * DAY_MS;
  // Chats take turns, 25 minutes apart, so two neighbouring texts of one chat are about 17 days
  // apart. The last one, seq 200 of chat 999, falls some 3,490 days after the start, which keeps
  // it in the past of a span of 3,650 days.
  const sentAt = (chat: number, seq: number) => start + (seq * CHATS + chat) * 1_500_000;
  // One transaction spares a commit for each of nearly 200,000 inserts.
  db.transact(() => {
    for (let chat = 0; chat < CHATS; chat += 1) {
      const friend = friendOf(chat);
      port.putUser({ userID: friend, nickname: `Friend ${chat}`, faceURL: '' });
      port.befriend(friend, 'chen');
      // Posting the first text gives the conversation's ID. The inserts below go on from seq 3 and
      // leave the lower numbers to what the port writes.
      const { conversationID } = port.post({
        ...{ sendID: friend, recvID: 'chen', contentType: 101 },
        content: { content: 'first' },
      });
      for (let seq = 3; seq <= MESSAGES_PER_CHAT; seq += 1) {
        // Texts have 4 to 12 words and are the same in each run. The step of 5 through 16 words
        // repeats none within a text: chat 0, seq 3 starts with words 5, 10 and 15, "station is
        // dinner".
        const words = Array.from({ length: 4 + (seq % 9) }, (_, n) => WORDS[(seq * 7 + n * 5 + chat) % WORDS.length]);
        if (chat === 5 && seq === 9) words.push('lighthouse');
        const id = `${chat}-${seq}`;
        db.run(
          `insert into im_messages (conversationID, seq, sendID, clientMsgID, serverMsgID, platformID, contentType,
           content, ex, sendTime, createTime, quiet) values (?, ?, ?, ?, ?, 5, 101, ?, '', ?, ?, 0)`,
          ...[
            conversationID,
            seq,
            seq % 3 ? friend : 'chen',
            id,
            `s${id}`,
            JSON.stringify({ content: words.join(' ') }),
          ],
          ...[sentAt(chat, seq), sentAt(chat, seq)],
        );
      }
      // The inserts go past the port, so the conversation's highest number and last time are set
      // by hand; otherwise they would still describe the state before them.
      db.run(
        'update im_conversations set maxSeq = ?, lastTime = ? where conversationID = ?',
        ...[MESSAGES_PER_CHAT, sentAt(chat, MESSAGES_PER_CHAT), conversationID],
      );
    }
  });
}

/** Computing of all of the browser's processes so far, in s. */
async function computing(browser: CDPSession): Promise<number> {
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}

/** Starts the core, and gives what that costs until nothing more happens. */
async function startCost(browser: CDPSession, start: () => Promise<void>): Promise<number> {
  const before = await computing(browser);
  await start();
  // Looks every 3 s until less than 0.1 s of computing was added. With 10 s before the start and
  // readings of 13, 14 and 14.05 s, it stops at the last and gives 4.05 s.
  for (let last = await computing(browser); ; ) {
    await new Promise((resolve) => setTimeout(resolve, 3000));
    const now = await computing(browser);
    if (now - last < 0.1) return now - before;
    last = now;
  }
}

/** How long a search in all chats takes, in ms. */
const search = (page: Page, word: string, expected: number) =>
  page.evaluate(
    async ([keyword, count]) => {
      const startedAt = performance.now();
      const asked = { conversationID: '', keywordList: [keyword], messageTypeList: [101], searchTimePosition: 0 };
      const found = (await core.call('searchLocalMessages', { ...asked, pageIndex: 1, count: 40 })) as {
        searchResultItems: { messageList: ImMessage[] }[];
      };
      const hits = found.searchResultItems.flatMap(({ messageList }) => messageList).length;
      // A search that is fast but finds the wrong number must not pass. A common word is expected
      // to give 40 hits, as many as one page of results holds.
      if (hits !== count) throw new Error(`${hits} hits for "${keyword}"`);
      return performance.now() - startedAt;
    },
    [word, expected] as const,
  );

async function textTime(from: Page, to: Page, recvID: string, text: string): Promise<number> {
  // Sending and arrival are noted in the pages, so polling doesn't count. The text must be new to
  // the receiver, or an earlier arrival would end the wait at once.
  const sentAt = await from.evaluate(([id, content]) => core.say(id, content), [recvID, text] as const);
  return Number(await (await to.waitForFunction((content) => core.arrivals.get(content), text)).jsonValue()) - sentAt;
}

/** A person with 1,000 chats of 200 texts, all of them stored in the browser. */
export async function benchHistories() {
  const dataDir = mkdtempSync(join(tmpdir(), 'histories-bench-'));
  const served = await serveSources('core');
  const server = await startTestServer(join(dataDir, 'im.sqlite'));
  const browser = await launchBrowser();
  const devtools = await browser.newBrowserCDPSession();
  const newPage = async () => (await browser.newContext()).newPage();
  const start = (page: Page, userID: string) =>
    startCore(page, served.url, { userID, imToken: userID, wsAddr: server.url, apiAddr: '' });
  try {
    writeHistories(server);
    const [chen, dora, friend] = [await newPage(), await newPage(), await newPage()];
    // The cost of this start is dropped, since it includes fetching the whole history.
    await startCost(devtools, () => start(chen, 'chen'));
    await start(dora, 'dora');
    const empty = await startCost(devtools, () => start(dora, 'dora'));
    const full = await startCost(devtools, () => start(chen, 'chen'));
    const rareAtFirst = await search(chen, 'Lighthouse', 1);
    const rareLater = await search(chen, 'Lighthouse', 1);
    const common = await search(chen, 'station', 40);
    // The friend's core starts after the costs are taken, because computing() adds up the
    // processes of all pages.
    await start(friend, friendOf(7));
    // Nothing of the texts is in memory yet.
    await start(chen, 'chen');
    // Left running on purpose while the text is sent; awaiting it later still brings up a wrong
    // number of hits.
    const searching = search(chen, 'Lighthouse', 1);
    const text = await textTime(chen, friend, friendOf(7), 'sent while searching');
    await searching;
    const seconds = (name: string, ms: number, limit: number) => ({ name, value: ms / 1000, limit, unit: 's' });
    return [
      {
        name: 'a start with 200,000 messages, beyond an empty one',
        value: full - empty,
        limit: 2,
        unit: 's of computing',
      },
      seconds('a rare word in 1,000 chats with 200,000 messages, the first search after a start', rareAtFirst, 0.6),
      seconds('the same word again', rareLater, 0.15),
      seconds('a common word', common, 0.4),
      seconds('a text that is sent while all of them are searched', text, 1),
    ];
  } finally {
    await browser.close();
    await server.stop();
    await served.close();
    rmSync(dataDir, { recursive: true });
  }
}
