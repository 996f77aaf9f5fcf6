import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'libsql';
import { WORD_TABLES } from '@/localdb/messageWords';
import { STORAGE_SETTINGS } from '@/localdb/openSqlite';
import { serveSources } from '../tests/browser/serveSources';
import type { BrowserWork, Work } from './localdb/worker';
import { launchBrowser } from './tools/browser';

/** What else the machine does only adds to a time, and not to both sides alike: the fastest run tells most. */
const fastest = (times: number[]) => Math.min(...times);

/** Triggers name the app's own function, which they never call here: any other one with two arguments does. */
const withNativeFunctions = (statement: string) => statement.replaceAll('vq_words(', 'ifnull(');

/** Runs the same statements over the same rows in SQLite as Node.js has it. */
function replay(work: Work[]): Work[] {
  const folder = mkdtempSync(join(tmpdir(), 'vrelmoot-bench-'));
  const database = new Database(join(folder, 'native.sqlite'));
  try {
    database.exec(STORAGE_SETTINGS);
    for (const table of WORD_TABLES) database.exec(table);
    return work.map(({ name, statements }) => {
      const known = statements.map(withNativeFunctions);
      const start = performance.now();
      for (const statement of known) {
        if (/^\s*select/i.test(statement)) database.prepare(statement).raw().all();
        else database.exec(statement);
      }
      return { name, statements, time: performance.now() - start };
    });
  } finally {
    database.close();
    rmSync(folder, { recursive: true });
  }
}

async function workInBrowser(): Promise<BrowserWork> {
  const harness = await serveSources('localdb');
  const browser = await launchBrowser();
  try {
    const page = await browser.newPage();
    await page.goto(harness.url);
    return await page.evaluate(
      () =>
        new Promise<BrowserWork>((resolve, reject) => {
          const worker = new Worker('/bench/localdb/worker.ts', { type: 'module' });
          worker.onmessage = ({ data }) => resolve(data);
          worker.onerror = ({ message }) => reject(new Error(message));
        }),
    );
  } finally {
    await browser.close();
    await harness.close();
  }
}

/** The database in the browser beside SQLite in Node.js, in a chat of 100,000 messages. */
export async function benchLocalDb() {
  const { work: inBrowser, openingShare } = await workInBrowser();
  const native = replay(inBrowser);
  const compare = (name: Work['name'], label: string, limit: number) => {
    const [browserTime, nativeTime] = [inBrowser, native].map((work) =>
      fastest(work.filter((entry) => entry.name === name).map(({ time }) => time)),
    );
    const times = `${browserTime?.toFixed(2)} ms in the browser, ${nativeTime?.toFixed(2)} ms native`;
    return { name: `${label} (${times})`, value: (browserTime ?? 0) / (nativeTime || 1), limit, unit: 'times native' };
  };
  return [
    compare('page', 'local database: a page of 20 messages', 15),
    compare('batch', 'local database: a batch of 500 messages', 5),
    { name: 'local database: read to open a file of 100 MB', value: openingShare, limit: 1, unit: '% of its pages' },
  ];
}
