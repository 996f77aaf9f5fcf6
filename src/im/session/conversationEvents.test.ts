import { beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import { getMessageShard, useMessageStore } from '@/messages/useMessageStore';
import { onConversationsChanged } from './conversationEvents';

const clearNotification = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/notifications/conversationNotifications', () => ({ clearConversationNotification: clearNotification }));

const chat = (conversationID: string, unreadCount: number, minSeq = 1) =>
  ({ conversationID, unreadCount, minSeq, latestMsg: '' }) as ImConversation;

beforeEach(() => {
  vi.useFakeTimers();
  useMessageStore.getState().openConversation('on-screen');
  return () => vi.useRealTimers();
});

test('what was read on another device loses its notification here', () => {
  onConversationsChanged([chat('read', 0), chat('unread', 2), chat('on-screen', 0)]);
  expect(clearNotification.mock.calls).toEqual([['read']]);
});

test('a history that was cleared on another device goes from the open chat, what was not sent here stays', () => {
  const seqs = [3, 4, 0, 5];
  for (const seq of seqs) useMessageStore.getState().pushMessage({ clientMsgID: `m${seq}`, seq } as ImMessage);
  onConversationsChanged([chat('on-screen', 0, 5)]);
  expect(getMessageShard('on-screen').messageList.map(({ seq }) => seq)).toEqual([0, 5]);
});
