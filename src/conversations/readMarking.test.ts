// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CHAT_CONTENT_TYPES, type ImConversation, type ImMessage } from '@/im/types';
import { showConversation } from '@/messages/useMessageStore';
import { markVoicePlayed } from '@/messages/voiceWaveform';
import { useConversationStore } from '@/store/useConversationStore';
import { useReadMarking } from './readMarking';

/**
 * vi.mock is moved above the imports, so what its factory uses has to be hoisted as well.
 */
const core = vi.hoisted(() => ({ markConversationMessageAsRead: vi.fn(async () => {}) }));
vi.mock('@/im/imsdk', () => ({ IMSDK: core }));

const CHAT = 'si_ann_me';
const READ_UP_TO = 2;

const voiceOf = (seq: number) =>
  ({ clientMsgID: `${seq}`, seq, sendID: 'ann', isRead: false, contentType: CHAT_CONTENT_TYPES.voice }) as ImMessage;

test('voice that arrives in the open chat is read when it is heard, but not by an old one or from far up', async () => {
  const conversation = { conversationID: CHAT, unreadCount: 0, hasReadSeq: READ_UP_TO } as ImConversation;
  useConversationStore.setState({ conversationList: [conversation] });
  const leave = showConversation(CHAT);
  // With the read position at 2, voices 1 and 2 are old, 3 and 4 new.
  const chat = { active: true, visible: true, items: [1, 2, 3, 4].map(voiceOf), markUnread: () => {} };
  const { rerender, unmount } = renderHook((props) => useReadMarking(CHAT, props), { initialProps: chat });
  // The unread count rises after the chat was entered. Unplayed voice alone must not mark it as
  // read.
  act(() => useConversationStore.setState({ conversationList: [{ ...conversation, unreadCount: 2 }] }));

  markVoicePlayed(voiceOf(READ_UP_TO));
  // While the chat is hidden nobody listens for played voice, so hearing number 3 has no effect.
  rerender({ ...chat, visible: false });
  markVoicePlayed(voiceOf(3));
  rerender(chat);
  await act(async () => {
    markVoicePlayed(voiceOf(4));
    // The mark comes late, because the read position is fetched first.
    await vi.waitFor(() => expect(core.markConversationMessageAsRead).toHaveBeenCalled());
  });
  // Exactly one call, from voice 4: voice 2 or 3 would have added another.
  expect(core.markConversationMessageAsRead).toHaveBeenCalledTimes(1);
  unmount();
  leave();
});
