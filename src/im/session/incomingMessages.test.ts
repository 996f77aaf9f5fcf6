import { beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import { useConversationStore } from '@/store/useConversationStore';
import { useTypingStore } from '@/store/useTypingStore';
import { useUserStore } from '@/store/useUserStore';
import { conversationIdOf, handleIncomingMessage } from './incomingMessages';

const heard = vi.hoisted(() => ({
  listed: vi.fn(),
  draft: vi.fn(),
  sound: vi.fn(),
  pins: vi.fn(),
  moments: vi.fn(),
}));
const screen = vi.hoisted(() => ({ activeConversationID: 'si_100_200', isInUse: true }));
const page = { visibilityState: 'visible' };
vi.stubGlobal('document', page);
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/messages/useMessageStore', () => ({
  pushStoredMessage: heard.listed,
  useMessageStore: { getState: () => screen },
}));
vi.mock('@/notifications/badges', () => ({ isPageInUse: () => screen.isInUse }));
vi.mock('@/notifications/conversationNotifications', () => ({ showDesktopNotification: vi.fn() }));
vi.mock('@/notifications/messageSound', () => ({ messageSoundPlayer: { play: heard.sound } }));
vi.mock('@/store/draftSync', () => ({ applyDraftPush: heard.draft }));
vi.mock('@/store/useMomentNotifyStore', () => ({
  useMomentNotifyStore: { getState: () => ({ applyNewNotifySignal: heard.moments, refresh: vi.fn() }) },
}));
vi.mock('@/im/appEvents', () => ({ emitDraftEvent: heard.pins }));

const SELF = '200';
const FRIEND = '100';

const message = (fields: Partial<ImMessage>) =>
  ({
    clientMsgID: 'm',
    sendID: FRIEND,
    recvID: SELF,
    groupID: '',
    sessionType: 1,
    contentType: 101,
    ...fields,
  }) as ImMessage;
const custom = (payload: object, fields: Partial<ImMessage> = {}) =>
  message({
    contentType: 110,
    customElem: { data: JSON.stringify(payload), extension: '', description: '' },
    ...fields,
  });

const chat = (fields: Partial<ImConversation>) =>
  ({ conversationID: 'si_100_200', userID: FRIEND, groupID: '', recvMsgOpt: 0, ...fields }) as ImConversation;

beforeEach(() => {
  vi.clearAllMocks();
  Object.assign(screen, { activeConversationID: 'si_100_200', isInUse: true });
  page.visibilityState = 'visible';
  useUserStore.setState({ selfInfo: { userID: SELF, nickname: '', faceURL: '' } });
  useConversationStore.setState({ conversationList: [chat({})] });
  useTypingStore.setState({ typingMap: {} });
});

test.each([
  ['from a friend', {}, 'si_100_200'],
  ['to a friend', { sendID: SELF, recvID: '300' }, 'si_200_300'],
  ['to oneself', { sendID: SELF, recvID: SELF }, 'si_200_200'],
  ['in a group', { groupID: '9' }, 'sg_9'],
  ['without a peer', { sendID: '' }, ''],
])('a message %s', (_, fields, id) => expect(conversationIdOf(message(fields))).toBe(id));

test('a message is listed in its chat, and heard unless that is on the screen', () => {
  const isListed = () => heard.listed.mock.lastCall?.[1]('si_100_200');
  handleIncomingMessage(message({}));
  expect(isListed()).toBe(true);
  handleIncomingMessage(message({ sendID: SELF, recvID: FRIEND }));
  expect(isListed()).toBe(true);
  handleIncomingMessage(message({ sessionType: 4 }));
  expect(isListed()).toBe(true);
  expect(heard.sound).not.toHaveBeenCalled();
  handleIncomingMessage(message({ sendID: '300' }));
  expect(isListed()).toBe(false);
  screen.activeConversationID = '';
  handleIncomingMessage(message({}));
  expect(isListed()).toBe(true);
  expect(heard.sound).toHaveBeenCalledTimes(2);
});

test('a message is heard beside the window in use, also in the open chat, but not in a hidden one', () => {
  screen.isInUse = false;
  handleIncomingMessage(message({}));
  expect(heard.sound).toHaveBeenCalledTimes(1);
  page.visibilityState = 'hidden';
  handleIncomingMessage(message({}));
  expect(heard.sound).toHaveBeenCalledTimes(1);
});

test.each([
  ['of oneself', message({ sendID: SELF, recvID: FRIEND }), 0],
  ['in a muted chat', message({ sendID: '150' }), 0],
  ['a missed call', custom({ customType: 205, data: { status: 'missed' } }), 1],
  ['a call that one has declined', custom({ customType: 205, data: { status: 'rejected' } }), 0],
  ['a call that one has answered', custom({ customType: 205, data: { status: 'ended' } }), 0],
  ['a call signal', custom({ customType: 200 }), 0],
  ['a pin tip', custom({ customType: 'pin_tip' }), 1],
  ['a pin update', custom({ customType: 'pin_update' }), 0],
  ['a custom message that is no JSON', message({ contentType: 110 }), 1],
])('the sound of a message %s', (_, incoming, times) => {
  screen.activeConversationID = '';
  useConversationStore.setState({
    conversationList: [chat({}), chat({ conversationID: 'si_150_200', userID: '150', recvMsgOpt: 2 })],
  });
  handleIncomingMessage(incoming);
  expect(heard.sound).toHaveBeenCalledTimes(times);
});

test('typing shows until the message itself arrives; in groups it never shows', () => {
  const typing = () => Object.keys(useTypingStore.getState().typingMap);
  handleIncomingMessage(message({ contentType: 113 }));
  handleIncomingMessage(message({ contentType: 113, groupID: '9', sessionType: 3 }));
  expect(typing()).toEqual(['si_100_200']);
  handleIncomingMessage(message({}));
  expect(typing()).toEqual([]);
});

test("only the user's own devices and the server write into a draft", () => {
  const update = { customType: 'draft_update', conversationID: 'c', hasDraft: true, updatedAt: 5 };
  const cut = 'ä'.repeat(98);
  handleIncomingMessage(custom({ ...update, text: 'from a stranger' }));
  handleIncomingMessage(custom({ ...update, text: `${cut}a` }, { sendID: SELF, recvID: SELF }));
  handleIncomingMessage(custom({ ...update, text: cut }, { sendID: '10000' }));
  expect(heard.draft.mock.calls.map(([{ text, truncated }]) => [text.length, truncated])).toEqual([
    [99, true],
    [98, false],
  ]);
  expect(heard.listed).not.toHaveBeenCalled();
  expect(heard.sound).not.toHaveBeenCalled();
});

test('signals reach what they are about', () => {
  handleIncomingMessage(custom({ customType: 'pin_update', conversationID: 'sg_9' }));
  handleIncomingMessage(custom({ customType: 'pin_tip' }));
  handleIncomingMessage(custom({ customType: 'moments_notify_new', unreadCount: 3 }));
  expect(heard.pins.mock.calls).toEqual([
    ['REFRESH_PINNED', { conversationID: 'sg_9' }],
    ['REFRESH_PINNED', { conversationID: 'si_100_200' }],
  ]);
  expect(heard.moments).toHaveBeenCalledWith(3);
});
