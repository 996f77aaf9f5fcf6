// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';

const sdk = vi.hoisted(() => ({
  markConversationMessageAsRead: vi.fn(async (_: string) => {}),
  setConversationRecvMessageOpt: vi.fn(async () => {}),
  getMultipleConversation: vi.fn(),
  getConversationListSplit: vi.fn(async () => ({ data: [chat(0)] })),
}));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/notifications/conversationNotifications', () => ({ updateConversationNotification: async () => {} }));

import { findConversation, useConversationStore } from '@/store/useConversationStore';
import { setConversationMuted, toggleReadState } from './conversationActions';

const { updateConversationList } = useConversationStore.getState();
const chat = (unreadCount: number) =>
  ({ conversationID: 'sg_1', groupID: '1', conversationType: 3, latestMsgSendTime: 5, unreadCount }) as ImConversation;
const listed = () => useConversationStore.getState().conversationList[0] ?? chat(0);

afterEach(() => useConversationStore.setState(useConversationStore.getInitialState()));

test('a chat that was marked as unread can be marked as read again, though the core knows of neither', async () => {
  updateConversationList([chat(0)], 'push');
  await toggleReadState(listed());
  expect(listed().unreadCount).toBe(1);
  expect(sdk.markConversationMessageAsRead).not.toHaveBeenCalled();
  await toggleReadState(listed());
  expect(listed().unreadCount).toBe(0);
});

test('the mark outlives what the core tells of the chat, until it is read or somebody writes', async () => {
  const pinned = { ...chat(0), isPinned: true };
  updateConversationList([chat(0)], 'push');
  await toggleReadState(listed());
  updateConversationList([pinned], 'filter');
  expect(listed()).toMatchObject({ isPinned: true, unreadCount: 1 });
  updateConversationList([{ ...pinned, latestMsgSendTime: 6 }], 'filter');
  expect(listed().unreadCount).toBe(0);

  await toggleReadState(listed());
  await toggleReadState(listed());
  updateConversationList([{ ...pinned, latestMsgSendTime: 6 }], 'filter');
  expect(listed().unreadCount).toBe(0);
});

test('the mark is set and taken away in all tabs', async () => {
  await useConversationStore.getState().getConversationListByReq();
  const key = 'vq.unreadMarks.';
  const changeElsewhere = (marks: unknown[]) => {
    localStorage.setItem(key, JSON.stringify(marks));
    window.dispatchEvent(new StorageEvent('storage', { key }));
  };
  changeElsewhere([['sg_1', 5]]);
  await vi.waitFor(() => expect(listed().unreadCount).toBe(1));
  changeElsewhere([]);
  await vi.waitFor(() => expect(listed().unreadCount).toBe(0));
});

test('a message that comes while its chat is marked as read stays unread', async () => {
  updateConversationList([chat(3)], 'push');
  sdk.markConversationMessageAsRead.mockImplementationOnce(async () => updateConversationList([chat(1)], 'filter'));
  await toggleReadState(listed());
  expect(listed().unreadCount).toBe(1);
});

test('a chat that the list lacks shows its settings, though the core tells of no change there', async () => {
  useConversationStore.getState().keepConversation({ ...chat(0), recvMsgOpt: 0 });
  sdk.getMultipleConversation.mockResolvedValue({ data: [{ ...chat(0), recvMsgOpt: 2 }] });
  await setConversationMuted('sg_1', true);
  expect(findConversation('sg_1')?.recvMsgOpt).toBe(2);
  expect(useConversationStore.getState().conversationList).toEqual([]);
});
