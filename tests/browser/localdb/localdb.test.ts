import { expect } from '@playwright/test';
import { METHOD_CALLS } from './methodCalls';
import { expectedHistory, type HistoryRow, randomHistory } from './randomHistory';
import { OPENED, test } from './tab';

test('every method answers', async ({ tab }) => {
  const called = new Set<string>();
  const call = (method: string, ...params: unknown[]) => {
    called.add(method);
    return tab.call(method, ...params);
  };

  expect((await call('getAllConversationList')).errCode).toBe(10001);
  called.add('setSqlWasmPath');
  expect(await tab.request('setSqlWasmPath', '/sql-wasm.wasm?v=1')).toEqual({ jsonrpc: '2.0', id: expect.any(String) });
  expect(await call('initDB', 'ann', '')).toEqual(OPENED);
  expect(await call('initDB', 'ann', '')).toEqual(OPENED);
  for (const [method, params, answer] of METHOD_CALLS) {
    expect.soft(await call(method, ...params), `${method} ${JSON.stringify(params)}`).toMatchObject(answer);
  }
  expect((await call('getExistedTables')).data).toContainEqual({ name: 'chat_logs_si_ann_ben' });
  expect(await call('close')).toEqual({ data: '', errCode: 0, errMsg: '' });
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

test('pages of any history come in order, without gap or repeat', async ({ tab }) => {
  await tab.call('initDB', 'ann', '');
  for (let seed = 1; seed <= 25; seed++) {
    const chat = `sg_${seed}`;
    const { writes, pageSize } = randomHistory(seed);
    await tab.callAll(writes.map(([method, ...params]) => [method, chat, ...params]));

    for (const isReverse of [false, true]) {
      const listed: string[] = [];
      let last: HistoryRow | undefined;
      for (;;) {
        const cursor = last ? [last.sendTime, last.seq, last.clientMsgID] : [0, 0, ''];
        const { data } = await tab.call('getMessageList', chat, pageSize, ...cursor, isReverse);
        const rows = data as HistoryRow[];
        listed.push(...rows.map(({ clientMsgID }) => clientMsgID));
        last = rows.at(-1);
        if (rows.length < pageSize) break;
      }
      const expected = expectedHistory(writes);
      expect(listed, `history ${seed}`).toEqual(isReverse ? expected : expected.toReversed());
    }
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
  expect((await tab.call('getAllFriendList', 'ann')).data).toMatchObject([
    { userID: 'ben', nickname: 'Ben', remark: null },
  ]);
  await tab.call('insertConversation', JSON.stringify({ conversationID: chat, latestMsgSendTime: 0 }));
  await tab.call('setConversationDraft', chat, "it's a dr\0aft");
  expect(await tab.call('getConversation', chat)).toMatchObject({ data: { draftText: "it's a draft" } });
});
