// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import { useConversationStore } from '@/store/useConversationStore';
import { totalUnreadOf } from './badges';
import { dispatchCallAction, subscribeCallActions } from './callActions';
import { awaitConversationUpdate, notificationBody, retractInfoOf } from './conversationNotifications';
import { MessageSoundPlayer } from './messageSound';
import { shouldShowNotifyBanner } from './notifyBanner';
import { displayNamesOf } from './useServiceWorkerDisplayNames';

const phone = vi.hoisted(() => ({ declineNative: vi.fn(async () => {}) }));
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/base/plugins', async (load) => ({ ...(await load<object>()), VrelCall: phone }));
vi.mock('@/i18n/i18n', () => ({
  i18n: { on: vi.fn() },
  t: (key: string, values?: object) => `${key.split('.').at(-1)}${values ? JSON.stringify(values) : ''}`,
}));

const chat = (fields: Partial<ImConversation>) =>
  ({ conversationID: 'c', conversationType: 1, latestMsg: '', latestMsgSendTime: 0, ...fields }) as ImConversation;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('muted chats do not count in the total', () => {
  const list = [
    chat({ unreadCount: 2 }),
    chat({ unreadCount: 5, recvMsgOpt: 2 }),
    chat({ unreadCount: 1, recvMsgOpt: 0 }),
  ];
  expect(totalUnreadOf(list)).toBe(3);
});

test.each([
  ['hi', 1, true, 'hi'],
  ['hi', 3, true, 'pushMergedBody{"count":3,"body":"hi"}'],
  ['hi', 1, false, 'notificationHiddenBody'],
  ['hi', 3, false, 'notificationHiddenBodyMerged{"count":3}'],
  ['', 1, true, 'newMessagePush'],
])('"%s", %i messages, details %s', (text, count, showDetail, body) => {
  expect(notificationBody(text, count, showDetail)).toBe(body);
});

test.each([
  [undefined, { remaining: 0 }],
  [chat({ unreadCount: 2.7, latestMsg: '{"seq":1}' }), { remaining: 2, latest: { seq: 1 } }],
  [chat({ unreadCount: 1, latestMsg: '{' }), { remaining: 1 }],
  [chat({ unreadCount: -1, latestMsg: '{"seq":1}' }), { remaining: 0 }],
])('what a notification still has to tell', (conversation, info) => {
  expect(retractInfoOf(conversation)).toEqual(info);
});

describe('a notification waits for the list to know its message', () => {
  const message = { clientMsgID: 'new', sendTime: 5 } as ImMessage;
  const seen = vi.fn();
  beforeEach(() => {
    seen.mockClear();
    useConversationStore.setState({ conversationList: [chat({})] });
    awaitConversationUpdate('c', message, seen);
  });

  test('and comes with the new count', () => {
    expect(seen).not.toHaveBeenCalled();
    const updated = chat({ latestMsg: '{"clientMsgID":"new"}', unreadCount: 4 });
    useConversationStore.setState({ conversationList: [updated] });
    vi.advanceTimersByTime(5000);
    expect(seen.mock.calls).toEqual([[updated]]);
  });

  test('but not for ever', () => {
    vi.advanceTimersByTime(2000);
    expect(seen).toHaveBeenCalledTimes(1);
  });
});

test('the service worker learns the names of the first 200 people', () => {
  const people = Array.from({ length: 250 }, (_, n) => chat({ userID: `u${n}`, showName: `Name ${n}` }));
  const names = displayNamesOf([chat({ conversationType: 3, userID: 'g', showName: 'Group' }), ...people]);
  expect(Object.keys(names)).toHaveLength(200);
  expect(names).toMatchObject({ u0: 'Name 0', u199: 'Name 199' });
});

test.each([
  ['default', true, false, true],
  ['default', false, false, false],
  ['default', true, true, false],
  ['granted', true, false, false],
  [undefined, true, false, false],
] as const)('permission %s, a message came: %s, closed before: %s', (permission, pending, dismissed, shows) => {
  expect(shouldShowNotifyBanner({ permission, pending, dismissed })).toBe(shows);
});

test("a call taken on the phone's own screen waits for the app, a declined one does not", () => {
  const invite = { roomID: 'r' };
  dispatchCallAction({ action: 'decline', invite });
  expect(phone.declineNative).toHaveBeenCalledWith({ invite });
  dispatchCallAction({ action: 'accept', invite });
  const [first, second] = [vi.fn(), vi.fn()];
  const stops = [subscribeCallActions(first), subscribeCallActions(second)];
  for (const stop of stops) stop();
  expect(first).toHaveBeenCalledWith({ action: 'accept', invite });
  expect(second).not.toHaveBeenCalled();
});

test('the message sound is heard between arm and disarm, after the first touch', () => {
  const played: boolean[] = [];
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    played.push(!this.muted);
  });
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => {});
  const player = new MessageSoundPlayer();
  player.play();
  player.arm();
  window.dispatchEvent(new Event('click'));
  window.dispatchEvent(new Event('click'));
  player.play();
  player.disarm();
  player.play();
  expect(played).toEqual([false, true]);
});
