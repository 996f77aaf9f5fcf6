/*
 * Checks that a long history is completed after the login and that searches find it without
 * needless reading. A stored server is filled once with one very long chat and many short ones,
 * and the tests share it and one device. How much work was done is judged by counting database
 * calls by method. The order matters, as the last test puts a reloaded device in place of the
 * first.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createTestDevice, startStoredServer, type TestDevice, type TestServer, textsOf } from './testDevices';

const OTHERS = 12;
/** More than a new device fetches of a chat at first. */
const LONG_CHAT = 2100;

let server: TestServer;
let device: TestDevice;

const post = (sendID: string, text: string) =>
  server.port().post({ sendID, recvID: 'ann', contentType: 101, content: { content: text } });

/**
 * The count runs on from test to test, so those that measure one search subtract the value from
 * before it.
 */
const calls = (method: string) => device.databaseCalls.filter((called) => called === method).length;

beforeAll(async () => {
  server = await startStoredServer();
  const port = server.port();
  for (const userID of ['ann', 'ben', 'old', ...Array.from({ length: OTHERS }, (_, n) => `other${n}`)]) {
    port.putUser({ userID, nickname: userID, faceURL: '' });
    if (userID !== 'ann') port.befriend(userID, 'ann');
    if (userID.startsWith('other')) post(userID, 'Wir sehen uns am Bahnhof');
  }
  post('old', 'the lighthouse');
  // Starts at 1 because the lighthouse message is the first of the 2,100 and thus the oldest, out
  // of reach of the first fetch.
  for (let n = 1; n < LONG_CHAT; n += 1) post('old', `${n}`);
  post('other0', 'ПРИвет');
  // 45 hits in a single chat are more than the 40 of a page, so the first page can be filled from
  // here, beginning with number 44.
  for (let n = 0; n < 45; n += 1) post('ben', `bahnhof ${n}`);
  device = await createTestDevice(server, 'ann');
  await device.login();
  await vi.waitFor(() => expect(calls('setCompleteHistories')).toBe(1), 20_000);
});

afterAll(async () => {
  device.end();
  await server.remove();
});

async function search(keyword: string) {
  const asked = { conversationID: '', keywordList: [keyword], messageTypeList: [101], searchTimePosition: 0 };
  const { isLacking, searchResultItems } = await device.call('searchLocalMessages', {
    ...{ ...asked, pageIndex: 1, count: 40 },
  });
  return { isLacking, texts: searchResultItems.flatMap(({ messageList }) => textsOf(messageList)) };
}

test('what is older than the newest 2,000 messages of a chat comes too, and is told to come until then', async () => {
  const { texts, isLacking } = await search('lighthouse');
  // Both outcomes are right, depending on how far the fetching has come: a hit, or the word that
  // something is still lacking.
  expect(isLacking || texts.length > 0).toBe(true);
  await vi.waitFor(
    async () => expect(await search('LIGHTHOUSE')).toEqual({ isLacking: false, texts: ['the lighthouse'] }),
    {
      timeout: 20_000,
    },
  );
});

test.each(['', 'searchNotedMessages'])(
  'a search in all chats reads no further than it must, in every alphabet; without "%s"',
  async (failing) => {
    device.failAlways = failing;
    const before = calls('searchMessageByKeyword');
    const { texts } = await search('BAHNHOF');
    expect(texts).toHaveLength(40);
    expect(texts[0]).toBe('bahnhof 44');
    // Only when the search in the notes fails may the slower search by keyword step in, and then
    // for two calls at most.
    expect(calls('searchMessageByKeyword') - before).toBeLessThanOrEqual(failing ? 2 : 0);
    expect((await search('привет')).texts).toEqual(['ПРИвет']);
    device.failAlways = '';
  },
);

test('the next letter ends the search for the letters before it', async () => {
  const before = calls('searchMessageByKeyword');
  device.failAlways = 'searchNotedMessages';
  device.databaseMs = 20;
  // Both start together, with the database slowed, so that the second comes while the first is
  // still at work.
  const found = await Promise.all([search('not there'), search('not there either')]);
  device.databaseMs = 0;
  device.failAlways = '';
  expect(found.flatMap(({ texts }) => texts)).toEqual([]);
  // There are 14 chats with messages. At one call for each, two full searches would make 28;
  // staying below 18 shows that one was given up early.
  expect(calls('searchMessageByKeyword') - before).toBeLessThan(OTHERS + 6);
});

test('a start looks only for what is new in histories that were complete', async () => {
  device.end();
  post('other3', 'something new');
  device = device.reload();
  await device.login();
  await vi.waitFor(() => expect(calls('setCompleteHistories')).toBe(1), 20_000);
  expect((await search('something')).texts).toEqual(['something new']);
  // Looking through every chat again would take far more lookups than two.
  expect(calls('getAlreadyExistSeqList')).toBeLessThan(3);
});
