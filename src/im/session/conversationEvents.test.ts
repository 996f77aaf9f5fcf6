/*
 * Passes changed conversations to the handler and checks the effects of reading or clearing a chat
 * on another device: notifications that are dropped and messages that leave the open history.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import type { ImConversation, ImMessage } from '@/im/types';
import { newHistory } from '@/messages/historyState';
import { hearMessages, showConversation } from '@/messages/useMessageStore';
import { onConversationsChanged } from './conversationEvents';

/**
 * Mock factories run before the imports, so the function they use must be hoisted with them.
 */
const clearNotification = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/notifications/conversationNotifications', () => ({ clearConversationNotification: clearNotification }));

const chat = (conversationID: string, unreadCount: number, minSeq = 1) =>
  ({ conversationID, unreadCount, minSeq, latestMsg: '' }) as ImConversation;

test('what was read on another device loses its notification here', () => {
  showConversation('on-screen');
  // Unread messages protect one chat, being open protects the other.
  onConversationsChanged([chat('read', 0), chat('unread', 2), chat('on-screen', 0)]);
  expect(clearNotification.mock.calls).toEqual([['read']]);
});

test('a history that was cleared on another device goes from the open chat, what was not sent here stays', () => {
  const messages = [3, 4, 0, 5].map((seq) => ({ clientMsgID: `m${seq}`, seq }) as ImMessage);
  const history = createStore(() => newHistory('on-screen', messages));
  hearMessages(history);
  // A minSeq of 5 clears up to 4: messages 3 and 4 go, 5 stays, and so does 0, which has no place
  // on the server yet.
  onConversationsChanged([chat('on-screen', 0, 5)]);
  expect(history.getState().messageList.map(({ seq }) => seq)).toEqual([0, 5]);
});
