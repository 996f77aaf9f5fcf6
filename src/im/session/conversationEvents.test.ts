import { expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';
import { onConversationsChanged } from './conversationEvents';

const clearNotification = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/notifications/conversationNotifications', () => ({ clearConversationNotification: clearNotification }));
vi.mock('@/messages/useMessageStore', () => ({
  useMessageStore: { getState: () => ({ activeConversationID: 'on-screen' }) },
}));

const chat = (conversationID: string, unreadCount: number) =>
  ({ conversationID, unreadCount, latestMsg: '' }) as ImConversation;

test('what was read on another device loses its notification here', () => {
  vi.useFakeTimers();
  onConversationsChanged([chat('read', 0), chat('unread', 2), chat('on-screen', 0)]);
  expect(clearNotification.mock.calls).toEqual([['read']]);
  vi.useRealTimers();
});
