import { expect } from '@playwright/test';
import { methods } from '../../../src/localdb/methods';
import { METHOD_CALLS } from './methodCalls';
import { expectedHistory, type HistoryRow, randomHistory } from './randomHistory';
import { OPENED, type Tab, test } from './tab';

/** Methods without the database's envelope, and those that open and close it. */
const OTHERS = [
  'setSqlWasmPath',
  'initDB',
  'close',
  'deleteDB',
  'exec',
  'getRowsModified',
  'exportDB',
  'getExistedTables',
];
const FILE_MAP = ['fileMapSet', 'fileMapClear', 'wasmOpen', 'wasmClose', 'wasmRead'];

test('every method answers', async ({ tab }) => {
  expect(await tab.call('getAllConversationList')).toMatchObject({ errCode: 10001 });
  const nothing = { jsonrpc: '2.0', id: expect.any(String) };
  expect(await tab.request('setSqlWasmPath', '/sql-wasm.wasm?v=1')).toEqual(nothing);
  expect(await tab.call('initDB', 'ann', '')).toEqual(OPENED);
  expect(await tab.call('initDB', 'ann', '')).toEqual(OPENED);

  const answers = await tab.answers(METHOD_CALLS.map(([method, params]) => [method, ...params]));
  for (const [index, [method, params, answer]] of METHOD_CALLS.entries()) {
    expect.soft(answers[index], `${method} ${JSON.stringify(params)}`).toMatchObject(answer);
  }
  const called = new Set([...METHOD_CALLS.map(([method]) => method), ...OTHERS, ...FILE_MAP]);
  expect(called).toEqual(new Set(Object.keys(methods)));

  expect(await tab.request('exec', 'CREATE TABLE extra (id); INSERT INTO extra VALUES (1)')).toEqual(nothing);
  expect(await tab.request('exec', 'no statement')).toEqual(nothing);
  expect(await tab.request('getRowsModified')).toEqual(nothing);
  expect((await tab.call('getExistedTables'))?.data).toContainEqual({ name: 'extra' });
  const file = await tab.page.evaluate(async () => {
    const { result } = await window.worker.request('exportDB');
    const bytes = await (await fetch(String(result))).arrayBuffer();
    return { start: new TextDecoder().decode(bytes.slice(0, 15)), pages: bytes.byteLength / 8192 };
  });
  expect(file.start).toBe('SQLite format 3');
  expect(file.pages % 1).toBe(0);
  expect(await tab.call('close')).toEqual({ data: '', errCode: 0, errMsg: '' });
});

test('the channel answers what is no database method', async ({ tab }) => {
  const unknown = await tab.request('getNormalMsgSeq', 'x');
  expect(unknown.error).toMatchObject({ code: -32601, message: 'Method not found', data: { params: ['x'] } });

  const read = await tab.page.evaluate(async () => {
    const { worker } = window;
    await worker.request('fileMapSet', 'id/a.txt', new File(['0123456789'], 'a.txt'));
    worker.notify('fileMapSet', 'id/b.txt', new File([''], 'b.txt'));
    const size = await worker.request('wasmOpen', 'id/a.txt');
    const slices = [0, 8, 12].map((offset) => worker.request('wasmRead', 'id/a.txt', offset, 4));
    const texts = (await Promise.all(slices)).map(({ result }) => new TextDecoder().decode(result as Uint8Array));
    await worker.request('wasmClose', 'id/a.txt');
    const closed = await worker.request('wasmOpen', 'id/a.txt');
    const notified = await worker.request('wasmOpen', 'id/b.txt');
    await worker.request('fileMapClear');
    const cleared = await worker.request('wasmRead', 'id/b.txt', 0, 1);
    return { size, texts, closed, notified, cleared, events: worker.events };
  });
  expect(read.size.result).toEqual({ data: 10, errCode: 0, errMsg: '' });
  expect(read.texts).toEqual(['0123', '89', '']);
  const notFound = { code: -32500, message: 'Application error', data: null };
  expect([read.closed.error, read.cleared.error]).toEqual([notFound, notFound]);
  expect(read.notified.result).toMatchObject({ data: 0 });
  expect(read.events).toEqual([{ event: 'syn:__rpc_connect_event', args: [] }]);
});

/** Pages through the whole history in the browser, each page from the last row of the one before. */
const readHistory = (tab: Tab, chat: string, pageSize: number, isReverse: boolean) =>
  tab.page.evaluate(
    async ([conversationID, count, isReversed]) => {
      const listed: string[] = [];
      let cursor: unknown[] = [0, 0, ''];
      for (;;) {
        const { result } = await window.worker.request('getMessageList', conversationID, count, ...cursor, isReversed);
        const rows: HistoryRow[] = JSON.parse((result as { data: string }).data);
        listed.push(...rows.map(({ clientMsgID }) => clientMsgID));
        const last = rows.at(-1);
        if (!last || rows.length < count) return listed;
        cursor = [last.sendTime, last.seq, last.clientMsgID];
      }
    },
    [chat, pageSize, isReverse] as const,
  );

test('pages of any history come in order, without gap or repeat', async ({ tab }) => {
  await tab.call('initDB', 'ann', '');
  for (let seed = 1; seed <= 20; seed++) {
    const chat = `sg_${seed}`;
    const { writes, pageSize } = randomHistory(seed);
    const answers = await tab.answers(writes.map(([method, ...params]) => [method, chat, ...params]));
    expect(answers.filter(({ errCode }) => errCode !== 0)).toEqual([]);

    const expected = expectedHistory(writes);
    expect(await readHistory(tab, chat, pageSize, true), `history ${seed}`).toEqual(expected);
    expect(await readHistory(tab, chat, pageSize, false), `history ${seed}`).toEqual(expected.toReversed());
  }
});

test('any text is stored and found as it is', async ({ tab }) => {
  await tab.call('initDB', 'ann', '');
  const texts = [
    "it's",
    '100%',
    'a_b',
    'wow!',
    '😀 👩‍👩‍👧',
    "'); DROP TABLE local_friends; --",
    'two\nlines',
    '\\',
    '?1',
  ];
  const chat = "si_o'hara_x";
  const messages = texts.map((content, index) => ({
    clientMsgID: `${content}${index}`,
    content,
    contentType: 101,
    status: 2,
    seq: index + 1,
    sendTime: index,
  }));
  await tab.call('batchInsertMessageList', chat, JSON.stringify(messages));
  for (const message of messages) {
    expect(await tab.call('getMessage', chat, message.clientMsgID)).toMatchObject({ data: message });
    const search = [chat, '[101]', JSON.stringify([message.content]), 0, 0, 0, 0, 9];
    expect(await tab.call('searchMessageByKeyword', ...search)).toMatchObject({ data: [message] });
  }

  const friend = { ownerUserID: 'ann', userID: 'ben', nickname: 'B\0en' };
  const bad = { ...friend, userID: 'eve', 'name) VALUES (1); --': 1 };
  await tab.call('insertFriend', JSON.stringify(friend));
  expect(await tab.call('insertFriend', JSON.stringify(bad))).toMatchObject({ errCode: 10001 });
  await tab.call('updateColumnsFriend', '["ben"]', JSON.stringify({ "remark = 'x', ex": 'y' }));
  expect((await tab.call('getAllFriendList', 'ann'))?.data).toMatchObject([
    { userID: 'ben', nickname: 'Ben', remark: null },
  ]);
  await tab.call('insertConversation', JSON.stringify({ conversationID: chat, latestMsgSendTime: 0 }));
  await tab.call('setConversationDraft', chat, "it's a dr\0aft");
  expect(await tab.call('getConversation', chat)).toMatchObject({ data: { draftText: "it's a draft" } });
});
