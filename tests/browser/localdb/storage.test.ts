/*
 * Puts the database worker through trouble in real browser pages: a file held elsewhere, a tab
 * closed while it writes, a full quota, lost connections, deleted and damaged files. The tests
 * open the database of `ann` and compare the answers with what the same worker, or a new one,
 * reads back afterwards. Faults come from closing pages, from the devtools protocol, or from
 * IndexedDB prototypes patched inside the worker. Two rules run through it: a write answered with
 * errCode 0 has to be there later, and a refused one must leave nothing behind.
 */
import { expect } from '@playwright/test';
import { OPENED, Tab, test } from './tab';

/**
 * The greatest seq doubles as a message count below, since batches are written from number 0
 * without gaps.
 */
const CHAT = 'si_ann_ben';
/**
 * Batch 2 holds seq 201 to 300. 7919 and 100 share no divisor, so the IDs run `0-2`, `19-2`,
 * `38-2` and so on without a repeat inside the batch; a size divisible by 7919 would make messages
 * overwrite each other.
 */
const BATCH = 100;

/** Messages that fill many pages of the file, and those of different batches the same ones. */
const batch = (number: number) =>
  JSON.stringify(
    Array.from({ length: BATCH }, (_, index) => ({
      clientMsgID: `${(index * 7919) % BATCH}-${number}`,
      seq: number * BATCH + index + 1,
      sendTime: index,
      status: 2,
      content: 'x'.repeat(400),
    })),
  );

test('a file that another worker holds is refused at once', async ({ tab, context, harnessUrl }) => {
  expect(await tab.call('initDB', 'ann', '')).toEqual(OPENED);
  const other = await Tab.open(await context.newPage(), harnessUrl);
  // Pages of one context share their storage, so this worker meets the file that the first tab
  // still holds. It has to answer with an error, not wait for the file.
  expect(await other.call('initDB', 'ann', '')).toMatchObject({ errCode: 10001 });
  expect(await other.call('getAllConversationList')).toMatchObject({ errCode: 10001 });
  // Answered although this worker has no database open.
  expect((await other.request('fileMapClear')).result).toMatchObject({ errCode: 0 });

  // Closing gives the file up while the tab lives on, and the next worker can take it.
  await tab.call('close');
  const next = await Tab.open(await context.newPage(), harnessUrl);
  expect(await next.call('initDB', 'ann', '')).toEqual(OPENED);
  // The second argument is part of which file is meant: with `t1-` the first tab opens one of its
  // own while the other page holds the plain one.
  expect(await tab.call('initDB', 'ann', 't1-')).toEqual(OPENED);
});

test('a tab killed while it writes leaves whole batches', async ({ context, harnessUrl }) => {
  let stored = 0;
  for (let round = 0; round < 5; round++) {
    const tab = await Tab.open(await context.newPage(), harnessUrl);
    expect(await tab.call('initDB', 'ann', '')).toEqual(OPENED);
    const history = await tab.call('getMessageListNoTime', CHAT, 1e6, true);
    const seqs = ((history?.data ?? []) as { seq: number }[]).map(({ seq }) => seq);
    expect(seqs.length % BATCH).toBe(0);
    // More than `stored` is fine: batches that were not waited for may have been committed before
    // the page closed.
    expect(seqs.length).toBeGreaterThanOrEqual(stored);
    // Seqs must run 1, 2, 3 and so on, which shows a batch lost in the middle as well as a wrong
    // order.
    expect(seqs).toEqual(seqs.map((_, index) => index + 1));

    // With 300 messages there, `first` is 3 and the next batch starts at seq 301.
    const first = seqs.length / BATCH;
    const batches = Array.from({ length: 8 }, (_, index) => batch(first + index));
    // The tab goes as soon as some of the batches have been answered; those must be there afterwards.
    const answered = await tab.page.evaluate(
      async ([chat, list, wanted]) => {
        // All eight are sent without waiting, so that later ones can still be under way when the
        // page closes.
        const replies = list.map((messages) => window.worker.request('batchInsertMessageList', chat, messages));
        // Round 0 waits for one answer, round 4 for five. Earlier batches are counted as answered
        // too, which relies on the worker answering in order.
        await replies[wanted];
        return wanted + 1;
      },
      [CHAT, batches, round] as const,
    );
    // The least that the next round must find: 300 messages before and three answers make 600.
    stored = seqs.length + answered * BATCH;
    await tab.page.close();
  }
});

test('a full storage is told, and what was stored stays', async ({ tab, context }) => {
  const devtools = await context.newCDPSession(tab.page);
  const { origin } = new URL(tab.page.url());
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1_000_000 });
  await tab.call('initDB', 'ann', '');
  let stored = 0;
  // `stored` counts the accepted batches and so is also the number of the refused one. That same
  // batch is tried again below, which keeps the seqs free of gaps.
  while ((await tab.call('batchInsertMessageList', CHAT, batch(stored)))?.errCode === 0) stored++;
  expect(stored).toBeGreaterThan(0);
  // Not even what a failed commit leaves to be cleared up finds room.
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  expect(await tab.call('batchInsertMessageList', CHAT, batch(stored))).toMatchObject({ errCode: 10001 });
  // After batches 0 to 4, `stored` is 5 and the greatest seq 500.
  expect(await tab.call('getConversationNormalMsgSeq', CHAT)).toMatchObject({ data: stored * BATCH });

  // Without a `quotaSize` the override is lifted.
  await devtools.send('Storage.overrideQuotaForOrigin', { origin });
  // The browser may go by the old size for a moment.
  await expect.poll(async () => (await tab.call('batchInsertMessageList', CHAT, batch(stored)))?.errCode).toBe(0);
  expect(await tab.call('getConversationNormalMsgSeq', CHAT)).toMatchObject({ data: (stored + 1) * BATCH });
});

test('a connection that the browser closes is opened anew', async ({ tab }) => {
  await tab.call('initDB', 'ann', '');
  await tab.call('batchInsertMessageList', CHAT, batch(0));
  const loseConnection = () =>
    tab.page.workers()[0]?.evaluate(() => {
      // Patches the worker, not the page: the next transaction finds its connection closed, and
      // `transaction` throws on a closed connection.
      const begin = IDBDatabase.prototype.transaction;
      IDBDatabase.prototype.transaction = function (...given) {
        // Put back before the call, so that the connection opened in its place works.
        IDBDatabase.prototype.transaction = begin;
        this.close();
        return begin.apply(this, given);
      };
    });
  await loseConnection();
  expect(await tab.call('batchInsertMessageList', CHAT, batch(1))).toMatchObject({ errCode: 0 });
  // Once more, this time with a read as the next call.
  await loseConnection();
  const history = await tab.call('getMessageListNoTime', CHAT, 1e6, true);
  expect(history?.data).toHaveLength(2 * BATCH);
});

test('a file that is deleted while it is open is told as damaged, and no part of it is stored', async ({
  tab,
  context,
  harnessUrl,
}) => {
  await tab.call('initDB', 'ann', '');
  await tab.call('batchInsertMessageList', CHAT, batch(0));
  const devtools = await context.newCDPSession(tab.page);
  const { origin } = new URL(harnessUrl);
  await devtools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
  const damaged = { errCode: 10001, errMsg: '"database disk image is malformed"' };
  expect(await tab.call('batchInsertMessageList', CHAT, batch(1))).toMatchObject(damaged);
  // Asked twice, because the worker must not recover by starting a new file that would hold just
  // the later pages.
  expect(await tab.call('batchInsertMessageList', CHAT, batch(1))).toMatchObject(damaged);
  expect(await tab.page.evaluate(() => indexedDB.databases())).toEqual([]);
});

test('what was told as failed is not there, even if the browser has stored it', async ({ tab, harnessUrl }) => {
  await tab.call('initDB', 'ann', '');
  await tab.call('batchInsertMessageList', CHAT, batch(0));
  await tab.page.workers()[0]?.evaluate(() => {
    const { commit } = IDBTransaction.prototype;
    // The first two commits after the patch are made to look aborted; the second puts the real
    // method back.
    let tries = 2;
    IDBTransaction.prototype.commit = function () {
      tries -= 1;
      if (tries === 0) IDBTransaction.prototype.commit = commit;
      this.addEventListener('complete', (event) => {
        // The data is stored, but listeners added after this one do not hear of it, and the abort
        // handler runs in place of them.
        event.stopImmediatePropagation();
        this.onabort?.(event);
      });
      commit.call(this);
    };
  });
  expect(await tab.call('batchInsertMessageList', CHAT, batch(1))).toMatchObject({ errCode: 10001 });
  expect(await tab.call('getConversationNormalMsgSeq', CHAT)).toMatchObject({ data: BATCH });

  // Loading the page again ends the old worker, so the new one answers from storage and not from
  // memory.
  const next = await Tab.open(tab.page, harnessUrl);
  expect(await next.call('initDB', 'ann', '')).toEqual(OPENED);
  expect((await next.call('getMessageListNoTime', CHAT, 1e6, true))?.data).toHaveLength(BATCH);
});

test('a chat that could not be stored at first is found by the search once it is', async ({ tab }) => {
  await tab.call('initDB', 'ann', '');
  await tab.page.workers()[0]?.evaluate(() => {
    const { commit } = IDBTransaction.prototype;
    IDBTransaction.prototype.commit = function () {
      IDBTransaction.prototype.commit = commit;
      // `error` is a getter on the prototype, so a plain assignment would not take; the own
      // property makes the abort look like a lack of room.
      Object.defineProperty(this, 'error', { value: new DOMException('no room', 'QuotaExceededError') });
      this.abort();
    };
  });
  const message = (seq: number) =>
    JSON.stringify([{ clientMsgID: `${seq}`, seq, sendTime: seq, status: 2, contentType: 101, content: 'hello' }]);
  expect(await tab.call('batchInsertMessageList', CHAT, message(1))).toMatchObject({ errCode: 10001 });
  expect(await tab.call('batchInsertMessageList', CHAT, message(1))).toMatchObject({ errCode: 0 });
  expect(await tab.call('noteMessages', 1000)).toMatchObject({ data: 0 });
  await tab.call('batchInsertMessageList', CHAT, message(2));
  const found = await tab.call('searchNotedMessages', CHAT, '[101]', '["hello"]', 9, 0, 9);
  // Message 1 was refused at first, so it is missing here if the search took it for known after
  // the failure.
  expect(found?.data).toMatchObject({ messages: [{ seq: 1 }, { seq: 2 }] });
});

test('nothing is stored of a batch when the browser refuses one of its pages', async ({ tab, harnessUrl }) => {
  await tab.call('initDB', 'ann', '');
  await tab.call('batchInsertMessageList', CHAT, batch(0));
  await tab.page.workers()[0]?.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    let taken = 0;
    IDBObjectStore.prototype.put = function (...given) {
      taken += 1;
      // Three pages pass and the fourth throws, within one batch. The patch stays in place, which
      // is why the check needs a new worker.
      if (taken > 3) throw new DOMException('out of memory', 'DataCloneError');
      return put.apply(this, given);
    };
  });
  expect(await tab.call('batchInsertMessageList', CHAT, batch(1))).toMatchObject({ errCode: 10001 });

  const next = await Tab.open(tab.page, harnessUrl);
  expect(await next.call('initDB', 'ann', '')).toEqual(OPENED);
  expect((await next.call('getMessageListNoTime', CHAT, 1e6, true))?.data).toHaveLength(BATCH);
});

test('a damaged file is told, and can be replaced', async ({ tab }) => {
  await tab.call('initDB', 'ann', '');
  await tab.call('close');
  await tab.page.evaluate(async () => {
    const opening = indexedDB.open('ann.sqlite');
    await new Promise((resolve) => {
      opening.onsuccess = resolve;
    });
    const transaction = opening.result.transaction('pages', 'readwrite');
    // Overwrites the start of the file, where SQLite expects its header.
    transaction.objectStore('pages').put(new Uint8Array(8192).fill(7), 0);
    // The put counts once the transaction completes; opening earlier could still meet the intact
    // file.
    await new Promise((resolve) => {
      transaction.oncomplete = resolve;
    });
    opening.result.close();
  });
  expect(await tab.call('initDB', 'ann', '')).toMatchObject({ errCode: 10001, errMsg: '"file is not a database"' });
  expect(await tab.call('getAllConversationList')).toMatchObject({ errCode: 10001 });
  // Deleting has to work although the database could not be opened.
  await tab.call('deleteDB', 'ann', '');
  expect(await tab.call('initDB', 'ann', '')).toEqual(OPENED);
});

test('each browser gets the build that it can run', async ({ page, harnessUrl, canSuspend }) => {
  // Waiting starts before the page is opened, or the response could be missed.
  const module = page.waitForResponse(canSuspend ? '**/sql-wasm.wasm' : '**/sql-wasm-sync.wasm');
  const tab = await Tab.open(page, harnessUrl);
  expect(await tab.call('initDB', 'ann', '')).toEqual(OPENED);
  expect((await module).ok()).toBe(true);
});
