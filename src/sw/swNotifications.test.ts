import { readFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';

const packOf = (language: string) =>
  JSON.parse(readFileSync(new URL(`../res/lang/translation.${language}.json`, import.meta.url), 'utf8'));

interface Shown {
  title: string;
  body: string;
  icon: string;
  tag: string;
  silent: boolean;
  data: { mergedCount: number };
  close(): void;
}

let shown: Shown[] = [];
let endpoint = '';
const opened: string[] = [];
/** the answers of the open pages to "does anybody look at you?" */
let pages: { visible: boolean; conversationID: string }[] = [];

vi.stubGlobal('SW_TEXT_PACKS', { en: packOf('en'), zh: packOf('zh') });
const setAppBadge = vi.fn();
vi.stubGlobal('navigator', { language: 'en-GB', setAppBadge });
vi.stubGlobal('caches', { open: async () => stateCache });
const stored = new Map<string, string>();
const stateCache = {
  match: async (path: string) => (stored.has(path) ? new Response(stored.get(path)) : undefined),
  put: async (path: string, response: Response) => stored.set(path, await response.text()),
  delete: async (path: string) => stored.delete(path),
};
vi.stubGlobal('registration', {
  scope: 'https://example.org/chat/',
  pushManager: { getSubscription: async () => (endpoint ? { endpoint } : null) },
  getNotifications: async ({ tag }: { tag: string }) => shown.filter((notification) => notification.tag === tag),
  showNotification: async (title: string, options: Omit<Shown, 'title' | 'close'>) => {
    const notification: Shown = {
      ...options,
      title,
      close: () => {
        shown = shown.filter((other) => other !== notification);
      },
    };
    shown = [...shown.filter(({ tag }) => tag !== options.tag), notification];
  },
});
vi.stubGlobal('clients', {
  matchAll: async () =>
    pages.map((answer) => ({ postMessage: (_: object, [port]: MessagePort[]) => port?.postMessage(answer) })),
  openWindow: async (url: string) => opened.push(url),
});
vi.spyOn(console, 'log').mockImplementation(() => {});

const { handleNotificationClick, handlePush, retractNotification } = await import('./swNotifications');
const { saveDisplayNames, savePendingNavigation, saveShowDetail, takePendingNavigation } = await import('./swState');

const push = (data: object, payload: object = {}) =>
  handlePush({ data: { json: () => ({ ...payload, data }), text: () => '' } } as unknown as Parameters<
    typeof handlePush
  >[0]);
const texts = () => shown.map(({ title, body }) => [title, body]);

beforeEach(async () => {
  shown = [];
  pages = [];
  endpoint = '';
  stored.clear();
  await saveShowDetail(true);
  await saveDisplayNames({ 7: 'Ann', 10000: 'Not the official one', 8: '' });
});

test('a missed call takes the place of the one that rang', async () => {
  const call = { senderID: '7', contentType: 110, customType: 205, conversationID: 'si_1_7' };
  await push({ ...call, isRinging: true });
  expect(texts()).toEqual([['Ann', '[Call]']]);
  await push(call);
  expect(texts()).toEqual([['Ann', '[Call]']]);
  await push(call);
  expect(shown[0]?.data.mergedCount).toBe(2);
});

test.each([
  ['a known person', { senderID: '7', text: 'hi' }, {}, ['Ann', 'hi']],
  ['the official account', { senderID: '10000', contentType: 105 }, {}, ['Vrelmoot Official', '[File]']],
  ['a group', { contentType: 102 }, { title: 'Hikers' }, ['Hikers', '[Image]']],
  [
    'nobody known',
    { titleI18nKey: 'newMessagePush', customType: 931 },
    { title: 'x' },
    ['You have a new message', '[Transfer]'],
  ],
  ['an empty push', {}, {}, ['You have a new message', 'You have a new message']],
])('%s', async (_, data, payload, expected) => {
  await push(data, payload);
  expect(texts()).toEqual([expected]);
});

test('messages stay hidden until a page allows them to be shown', async () => {
  stored.clear();
  await push({ conversationID: 'c', text: 'secret' }, { title: 'Ann' });
  await push({ conversationID: 'c', text: 'secret' }, { title: 'Ann' });
  expect(texts()).toEqual([['Ann', 'Sent you 2 messages']]);
});

test('pushes that arrive together make one notification with the right count', async () => {
  await Promise.all(['a', 'b', 'c'].map((text) => push({ conversationID: 'c', senderID: '7', text })));
  expect(texts()).toEqual([['Ann', '[3 messages] c']]);
});

test('who looks at the app is not disturbed', async () => {
  pages = [
    { visible: false, conversationID: '' },
    { visible: true, conversationID: 'open' },
  ];
  await push({ conversationID: 'other', text: 'a' });
  expect(shown).toMatchObject([{ tag: 'conv-other', silent: true }]);
  await push({ conversationID: 'open', text: 'b' });
  expect(shown).toHaveLength(1);
  endpoint = 'https://fcm.googleapis.com/fcm/send/1';
  await push({ conversationID: 'third', text: 'c' });
  expect(shown).toHaveLength(1);
});

test('a notification shrinks with what was read elsewhere', async () => {
  for (const text of ['a', 'b', 'c']) await push({ conversationID: 'c', senderID: '7', text });
  await retractNotification('c', 5, 'c');
  expect(texts()).toEqual([['Ann', '[3 messages] c']]);
  await retractNotification('c', 1, 'a');
  expect(texts()).toEqual([['Ann', 'a']]);
  await retractNotification('c', 0, '');
  expect(shown).toEqual([]);
});

test('the badge of a push counts only while no page is visible', async () => {
  pages = [{ visible: true, conversationID: 'c' }];
  await push({ conversationID: 'c' }, { badge: 1 });
  pages = [{ visible: false, conversationID: 'c' }];
  await push({ conversationID: 'c' }, { badge: 2 });
  expect(setAppBadge.mock.calls).toEqual([[2]]);
});

test('icon and addresses lead into the folder that the app lives in', async () => {
  await push({ conversationID: 'si_7_8' });
  expect(shown).toMatchObject([{ icon: 'https://example.org/chat/pwa-192.png' }]);
  const click = (data: object) => handleNotificationClick({ data, close: () => {} } as unknown as Notification);
  for (const data of [{ conversationID: 'si_7_8' }, { url: '/#/wallet' }, {}]) await click(data);
  expect(opened).toEqual(['#/chat/si_7_8', '#/wallet', ''].map((path) => `https://example.org/chat/${path}`));
});

test('the conversation of a click is given away once, and only for two minutes', async () => {
  await savePendingNavigation('c');
  expect(await takePendingNavigation()).toMatchObject({ conversationID: 'c' });
  expect(await takePendingNavigation()).toBeNull();
  await savePendingNavigation('c');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 121_000);
  expect(await takePendingNavigation()).toBeNull();
  now.mockRestore();
  expect(await takePendingNavigation()).toBeNull();
});
