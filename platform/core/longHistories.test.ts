import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createTestDevice, startStoredServer, type TestDevice, type TestServer, textsOf } from './testDevices';

const OTHERS = 12;

let server: TestServer;
let device: TestDevice;

const post = (sendID: string, text: string) =>
  server.port().post({ sendID, recvID: 'ann', contentType: 101, content: { content: text } });

const calls = (method: string) => device.databaseCalls.filter((called) => called === method).length;

beforeAll(async () => {
  server = await startStoredServer();
  const port = server.port();
  for (const userID of ['ann', 'ben', ...Array.from({ length: OTHERS }, (_, n) => `other${n}`)]) {
    port.putUser({ userID, nickname: userID, faceURL: '' });
    if (userID !== 'ann') port.befriend(userID, 'ann');
    if (userID.startsWith('other')) post(userID, 'Wir sehen uns am Bahnhof');
  }
  post('other0', 'ПРИвет');
  for (let n = 0; n < 45; n += 1) post('ben', `bahnhof ${n}`);
  device = await createTestDevice(server, 'ann');
  await device.login();
  await vi.waitFor(() => expect(calls('batchInsertNotificationSeq')).toBe(1), 20_000);
});

afterAll(async () => {
  device.end();
  await server.remove();
});

async function search(keyword: string) {
  const asked = { conversationID: '', keywordList: [keyword], messageTypeList: [101], searchTimePosition: 0 };
  const found = await device.call('searchLocalMessages', { ...asked, pageIndex: 1, count: 40 });
  return found.searchResultItems.flatMap(({ messageList }) => textsOf(messageList));
}

test('a search in all chats reads no further than it must, in every alphabet', async () => {
  const before = calls('searchMessageByKeyword');
  const hits = await search('BAHNHOF');
  expect(hits).toHaveLength(40);
  expect(hits[0]).toBe('bahnhof 44');
  expect(calls('searchMessageByKeyword') - before).toBe(1);
  expect(await search('привет')).toEqual(['ПРИвет']);
});

test('the next letter ends the search for the letters before it', async () => {
  const before = calls('searchMessageByKeyword');
  device.databaseMs = 20;
  const [early, late] = await Promise.all([search('not there'), search('not there either')]);
  device.databaseMs = 0;
  expect([early, late]).toEqual([[], []]);
  expect(calls('searchMessageByKeyword') - before).toBeLessThan(OTHERS + 5);
});

test('a start looks only for what is new in histories that were complete', async () => {
  device.end();
  post('other3', 'something new');
  device = device.reload();
  await device.login();
  await vi.waitFor(() => expect(calls('setNotificationSeq')).toBe(1), 20_000);
  expect(await search('something')).toEqual(['something new']);
  expect(calls('getAlreadyExistSeqList')).toBeLessThan(3);
});
