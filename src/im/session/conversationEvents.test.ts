import { beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import { conversationsReadByOwnSend, onConversationsChanged } from './conversationEvents';

const clearNotification = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/notifications/conversationNotifications', () => ({ clearConversationNotification: clearNotification }));
vi.mock('@/messages/useMessageStore', () => ({
  useMessageStore: { getState: () => ({ activeConversationID: 'on-screen' }) },
}));

const chat = (latest: object, fields: Partial<ImConversation> = {}) =>
  ({ conversationID: 'c', unreadCount: 2, latestMsg: JSON.stringify(latest), ...fields }) as ImConversation;
const own = { clientMsgID: 'new', sendID: 'me', seq: 5 };

beforeEach(() => {
  useUserStore.setState({ selfInfo: { userID: 'me', nickname: '', faceURL: '' } });
  useConversationStore.setState({ conversationList: [chat({ clientMsgID: 'old', sendID: 'you', seq: 4 })] });
});

test.each([
  ['an answer from another device', chat(own), true],
  ['an answer that is still on its way', chat({ ...own, seq: 0, status: 1 }), false],
  ["somebody else's message", chat({ ...own, sendID: 'you' }), false],
  ['nothing unread', chat(own, { unreadCount: 0 }), false],
  ['the chat on the screen', chat(own, { conversationID: 'on-screen' }), false],
  ['an unreadable last message', chat({}, { latestMsg: '{' }), false],
])('%s', (_, changed, isRead) => {
  expect(conversationsReadByOwnSend([changed])).toHaveLength(isRead ? 1 : 0);
});

test('an answer that was known already says nothing of later messages', () => {
  useConversationStore.setState({ conversationList: [chat(own)] });
  expect(conversationsReadByOwnSend([chat(own)])).toEqual([]);
});

test('what was read on another device loses its notification here', () => {
  vi.useFakeTimers();
  onConversationsChanged([
    chat({}, { conversationID: 'read', unreadCount: 0 }),
    chat({}, { conversationID: 'unread' }),
    chat({}, { conversationID: 'on-screen', unreadCount: 0 }),
  ]);
  expect(clearNotification.mock.calls).toEqual([['read']]);
  vi.useRealTimers();
});
