/*
 * Tests how messages become items of the media browser and how pages of them are fetched and
 * merged. The local search is replaced by a function that answers from an array, with the same
 * arguments for time, page and count that the real call is given. With it the tests follow the
 * paging through long histories, through deletions between two pages, and through many messages of
 * the same moment.
 */
import { expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';

/**
 * vi.mock is moved above the imports, so the function that its factory uses has to be created by
 * vi.hoisted to exist by then.
 */
const searchLocalMessages = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: { searchLocalMessages } }));

import { fetchMediaItems, mediaItemsOf, mergeMediaItems, NEWEST_MEDIA } from './chatMediaItems';
import { mediaKindByKey } from './chatMediaKinds';

const text = (clientMsgID: string, content: string) =>
  ({ clientMsgID, contentType: 101, textElem: { content } }) as ImMessage;
/**
 * Wraps a message as the saved chat stores it: the original sits as JSON inside a custom message
 * that has an ID of its own.
 */
const saved = (clientMsgID: string, originalMsg: ImMessage) =>
  ({
    clientMsgID,
    sendID: 'me',
    recvID: 'me',
    contentType: 110,
    customElem: { data: JSON.stringify({ customType: 300, originalMsg }), extension: '', description: '' },
  }) as ImMessage;
const picture = { clientMsgID: 'p', contentType: 102, pictureElem: {} } as unknown as ImMessage;
const file = (fileName: string) =>
  ({ clientMsgID: 'f', contentType: 105, fileElem: { fileName, sourceUrl: '/object/a/walk.pdf' } }) as ImMessage;

// Each case gives the kind of list, the message, and the expected ID and title; undefined stands
// for a message that yields no item.
test.each([
  [
    'a text with a link',
    'links',
    text('a', 'See https://example.org/walk, it is short'),
    ['a', 'https://example.org/walk'],
  ],
  ['a text without one', 'links', text('a', 'See you'), undefined],
  [
    'a file whose name hides what it is',
    'files',
    file('walk.pdf\u202Efdp.exe'),
    ['f', expect.not.stringContaining('\u202E')],
  ],
  ['a picture among files', 'files', picture, undefined],
  ['a picture', 'photosVideos', picture, ['p', '']],
  ['a saved picture, by its place in the saved chat', 'photosVideos', saved('s', picture), ['s', '']],
  [
    'a forged message without what its type promises',
    'links',
    { clientMsgID: 'x', contentType: 101 } as ImMessage,
    undefined,
  ],
] as const)('%s', (_, key, message, expected) => {
  // An empty result leaves `item` undefined, and `&&` passes that on to the comparison.
  const [item] = mediaItemsOf(message, mediaKindByKey(key));
  expect(item && [item.id, item.title]).toEqual(expected);
});

test('an answer with two links has a row for each', () => {
  // The link written twice is listed once, and the one that occurs only in the quoted message is
  // not listed at all.
  const quoteElem = { text: 'https://a.io or b.com, I like https://a.io', quoteMessage: text('q', 'https://c.com') };
  const answer = { clientMsgID: 'a', contentType: 114, quoteElem } as unknown as ImMessage;
  expect(mediaItemsOf(answer, mediaKindByKey('links')).map(({ title }) => title)).toEqual(['https://a.io', 'b.com']);
});

/** The search answers with what there is of these messages. */
const holds = (messages: ImMessage[]) =>
  searchLocalMessages.mockImplementation(
    async (asked: { searchTimePosition: number; pageIndex: number; count: number }) => {
      const { searchTimePosition, pageIndex, count } = asked;
      // Seconds are compared with milliseconds, and the limit is inclusive: position 951 still
      // admits a message sent at 951000, so a page may begin with the message that ended the
      // previous one.
      const before = messages.filter(({ sendTime }) => sendTime <= searchTimePosition * 1000);
      const messageList = before.slice((pageIndex - 1) * count, pageIndex * count);
      return { data: { searchResultItems: messageList.length > 0 ? [{ messageList }] : [] } };
    },
  );
/**
 * Links allow up to six searches in one call, even outside the saved chat.
 */
const fetchLinks = (from = NEWEST_MEDIA) =>
  fetchMediaItems({ conversationID: 'c', kind: mediaKindByKey('links'), isSaved: false }, from);

test('links are looked for over several pages at once', async () => {
  // One message a second, the only link being the oldest. Because neighbouring searches share one
  // message, the first call's six searches cover 50 + 5 × 49 = 295 messages, t0 to t294, and find
  // nothing. The second call starts at t294 and meets t399 in its third search, which returns 8
  // messages and so ends the history.
  const sendTimes = Array.from({ length: 400 }, (_, index) => 1_000_000 - 1000 * index);
  holds(sendTimes.map((sendTime, index) => ({ ...text(`t${index}`, index < 399 ? 'Hi' : 'https://a.io'), sendTime })));
  const first = await fetchLinks();
  expect(first).toMatchObject({ items: [], hasMore: true });
  const second = await fetchLinks(first.next);
  expect(second).toMatchObject({ items: [{ id: 't399' }], hasMore: false });
});

test.each([
  ['one a second', (index: number) => 1_000_000 - 1000 * index],
  ['a hundred a second', (index: number) => 1_000_000 - 10 * index],
  ['all at once', () => 1_000_000],
])('no link is skipped when others are deleted meanwhile, with %s', async (_, sendTimeOf) => {
  // At one a second, the first page ends with t49 at 951000, and the next begins at second 951
  // whatever was deleted above it. At a hundred a second, t49 lies at 999510, which rounds up to
  // second 1000; that second holds more than one page, so the page index has to rise within it.
  const messages = Array.from({ length: 200 }, (_, index) => ({
    ...text(`t${index}`, 'https://a.io'),
    sendTime: sendTimeOf(index),
  }));
  holds(messages);
  // Read before the deletion, so the 20 messages removed next are already among these items and
  // still count towards the 200.
  const first = await fetchLinks();
  // Of one moment they can only be counted.
  const left = messages.slice(_ === 'all at once' ? 0 : 20);
  holds(left);
  let items = first.items;
  // The body fetches, then the update clause merges, and only then is hasMore checked, so the
  // items of the last page are merged too.
  for (let page = first; page.hasMore; items = mergeMediaItems(items, page.items)) page = await fetchLinks(page.next);
  expect(items).toHaveLength(200);
});

test('pages that overlap because something new arrived list nothing twice', () => {
  // "b" comes with time 4 in the first list and 5 in the second. The copy already listed stays, so
  // the order is new (9), a (5), b (4).
  const items = (...ids: string[]) =>
    ids.map((id, index) => ({ id, sendTime: id === 'new' ? 9 : 5 - index, title: '', message: text(id, '') }));
  expect(mergeMediaItems(items('a', 'b'), items('b', 'new')).map(({ id }) => id)).toEqual(['new', 'a', 'b']);
});
