/*
 * Measures the IM server without a browser: a steady stream of texts between pairs of users, and
 * the first sync of a user with many chats. The module plays two parts. benchImServer forks this
 * same file, and the child fills a database, serves it and sends back its URL; the parent then
 * connects as the clients, first for the texts and afterwards for the sync, so neither disturbs
 * the other.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { connect, startTestServer, type TestDevice, text } from '@platform/server/im/testServer';
import type { SyncPart } from '@platform/wire';

interface BenchRow {
  name: string;
  value: number;
  limit: number;
  unit: string;
}

const PAIRS = 100;
const TEXTS_A_SECOND = 1000;
const SECONDS = 10;
const CHATS = 1000;
const TICK_MS = 10;
const SERVE = 'serve-im';

const pairOf = (n: number) => [`left${n}`, `right${n}`] as const;

/** The IM server alone, in a process of its own, with its database on disk. */
export async function benchImServer(): Promise<BenchRow[]> {
  const folder = mkdtempSync(join(tmpdir(), 'im-bench-'));
  // The child runs this TypeScript source too, so it needs the tsx loader.
  const server = fork(import.meta.filename, [SERVE, join(folder, 'im.db')], { execArgv: ['--import', 'tsx'] });
  try {
    const [url] = await once(server, 'message');
    return [...(await texts(String(url))), await firstSync(String(url))];
  } finally {
    server.kill();
    // The folder goes after the process has ended, as the server keeps its database there.
    await once(server, 'exit');
    rmSync(folder, { recursive: true });
  }
}

async function texts(url: string): Promise<BenchRow[]> {
  const pairs = await Promise.all(
    Array.from({ length: PAIRS }, (_, n) => Promise.all(pairOf(n).map((userID) => connect(url, userID)))),
  );
  const devices = pairs.flat();
  const arrivals = devices.map(watchTexts);
  const total = TEXTS_A_SECOND * SECONDS;
  const start = performance.now();
  const answers: Promise<unknown>[] = [];
  for (let sent = 0; sent < total; sent += 1) {
    // Text n is due n ms after the start, so text 5000 at 5 s. Counting from the start keeps small
    // delays from adding up: a loop that is behind sends without waiting, and one up to 10 ms
    // ahead doesn't sleep.
    const ahead = start + (sent / TEXTS_A_SECOND) * 1000 - performance.now();
    if (ahead > TICK_MS) await wait(ahead);
    // Devices lie as left0, right0, left1, right1 and so on: sender 7 is right3 and writes to
    // left3.
    const sender = sent % devices.length;
    const [left, right] = pairOf(Math.floor(sender / 2));
    // Carries the sender's own count and the time of sending for watchTexts. With 200 devices,
    // text 2500 is number 12 of its sender.
    const message = text(`${Math.floor(sent / devices.length)} ${performance.now()}`);
    const recvID = sender % 2 ? left : right;
    const request = devices[sender]?.ask('sendMessage', { recvID, groupID: '', message });
    if (request) answers.push(request);
  }
  await Promise.all(answers);
  // One more round trip per device gives texts still under way time to arrive before they are
  // counted.
  for (const device of devices) await device.ask('setAppBackgroundStatus', false);

  const delays = arrivals.flatMap(({ delays }) => delays).sort((a, b) => a - b);
  const misplaced = arrivals.reduce((sum, { misplaced }) => sum + misplaced, 0);
  for (const device of devices) device.close();
  return [
    {
      name: `lost of ${total} texts, ${TEXTS_A_SECOND} a second`,
      value: total - delays.length,
      limit: 0,
      unit: 'texts',
    },
    { name: 'of these out of order', value: misplaced, limit: 0, unit: 'texts' },
    {
      name: '95 of 100 handed over within',
      value: delays[Math.floor(delays.length * 0.95)] ?? 0,
      limit: 100,
      unit: 'ms',
    },
  ];
}

/** Notes every text that arrives: how long it took, and whether it was the next one of its sender. */
function watchTexts(device: TestDevice) {
  const seen = { delays: [] as number[], misplaced: 0 };
  let next = 0;
  device.onEvent((event) => {
    const content = event.k === 'message' ? event.d.message.textElem?.content : undefined;
    if (!content) return;
    const [number, sentAt] = content.split(' ').map(Number);
    seen.delays.push(performance.now() - Number(sentAt));
    if (number !== next) seen.misplaced += 1;
    // Counting goes on from what arrived, so a gap is noted once: 0, 1, 3, 4 gives one misplaced
    // text. This relies on a device having a single partner who writes to it.
    next = Number(number) + 1;
  });
  return seen;
}

async function firstSync(url: string): Promise<BenchRow> {
  const start = performance.now();
  const device = await connect(url, 'busy');
  const parts: SyncPart[] = ['friends', 'blacks', 'friendRequests', 'groups', 'groupRequests', 'adminRequests'];
  const counts = await Promise.all(
    [...parts, 'conversations' as const, 'signals' as const].map((part) => fetchPart(device, part)),
  );
  const value = performance.now() - start;
  device.close();
  // Index 6 is the conversations, which follow the six other parts.
  if (counts[6] !== CHATS) throw new Error(`${counts[6]} chats instead of ${CHATS}`);
  return { name: `first sync of ${CHATS} chats, the server's part`, value, limit: 3000, unit: 'ms' };
}

async function fetchPart(device: TestDevice, part: SyncPart): Promise<number> {
  let offset = 0;
  for (;;) {
    const { items, gone, more } = await device.ask('sync', { part, since: 0, offset });
    // Removed entries take up places in the paging too, so they move the offset along with the
    // items.
    offset += items.length + gone.length;
    if (!more) return offset;
  }
}

async function serve(file: string) {
  const people = Array.from({ length: PAIRS }, (_, n) => pairOf(n));
  const friends = Array.from({ length: CHATS }, (_, n) => `friend${n}`);
  const { url, db, port } = await startTestServer(file, ['busy', ...people.flat(), ...friends]);
  db.transact(() => {
    for (const [left, right] of people) port.befriend(left, right);
    for (const friend of friends) {
      port.befriend('busy', friend);
      for (const content of ['hello', 'are you there?', 'call me']) {
        port.post({ sendID: friend, recvID: 'busy', contentType: 101, content: { content } });
      }
    }
  });
  // Sent after the data is written, so that clients find it complete.
  process.send?.(url);
}

// An ordinary import lacks this argument and starts nothing. The line must stay below the
// constants, which serve reads as soon as it is called.
if (process.argv[2] === SERVE) await serve(process.argv[3] ?? '');
