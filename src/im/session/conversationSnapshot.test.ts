// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import { getSnapshotUnreadTotal, hydrateConversationSnapshot, stopSnapshotWriter } from './conversationSnapshot';

vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));

const KEY = 'vq.convSnap.v2.me';
/**
 * Each chat has one unread message, but the first one's recvMsgOpt keeps it out of the unread
 * total. 40 chats therefore count 39.
 */
const chats = (count: number) =>
  Array.from(
    { length: count },
    (_, n) => ({ conversationID: `c${n}`, unreadCount: 1, recvMsgOpt: n === 0 ? 2 : 0 }) as ImConversation,
  );
const NOBODY = { userID: '', nickname: '', faceURL: '' };

// The stores and the storage outlive a test, so each starts with an empty list that is not loaded
// and a user without an ID. Hydration fills in neither if something is already there.
beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  useConversationStore.setState({ conversationList: [], conversationListLoaded: false });
  useUserStore.setState({ selfInfo: NOBODY });
});
afterEach(() => {
  // Stops the writer while the fake timers are still in place, so that its subscriptions do not
  // reach into the next test.
  stopSnapshotWriter();
  vi.useRealTimers();
});

test('the last list of a user comes back at the next start, with its first 30 chats and its unread total', () => {
  const write = vi.spyOn(Storage.prototype, 'setItem');
  hydrateConversationSnapshot('me');
  useUserStore.setState({ selfInfo: { ...NOBODY, userID: 'me', nickname: 'Me' } });
  // Ten changes come 80 ms apart. Each restarts the delay of 1000 ms, so nothing is written during
  // these 800 ms and a single write follows the last change.
  for (let count = 31; count <= 40; count++) {
    useConversationStore.setState({ conversationList: chats(count), conversationListLoaded: true });
    vi.advanceTimersByTime(80);
  }
  vi.advanceTimersByTime(1000);
  expect(write).toHaveBeenCalledTimes(1);
  // A change of the own name alone must also lead to a write.
  useUserStore.getState().updateSelfInfo({ nickname: 'Me, renamed' });
  vi.advanceTimersByTime(1000);
  stopSnapshotWriter();

  useConversationStore.setState({ conversationList: [], conversationListLoaded: false });
  useUserStore.setState({ selfInfo: NOBODY });
  hydrateConversationSnapshot('me');
  // The list is painted but not marked as loaded, since it is not the live one.
  expect(useConversationStore.getState()).toMatchObject({
    conversationList: chats(30),
    conversationListLoaded: false,
  });
  expect(useUserStore.getState().selfInfo.nickname).toBe('Me, renamed');
  // The total was counted over the 40 chats of the full list, not over the 30 that were stored.
  expect(getSnapshotUnreadTotal()).toBe(39);
});

test('after the sign-out nothing is written any more', () => {
  hydrateConversationSnapshot('me');
  useConversationStore.setState({ conversationList: chats(1), conversationListLoaded: true });
  // Half of the delay has passed, so a write is still waiting when the writer is stopped.
  vi.advanceTimersByTime(500);
  stopSnapshotWriter();
  vi.advanceTimersByTime(5000);
  expect(localStorage.getItem(KEY)).toBeNull();
});

// The rows are stored under the current key, so it is the content that must be refused. The first
// has a list and fails on its version alone, and 7 is valid JSON without any fields.
test.each([
  ['an older version', { v: 1, list: chats(1), unreadTotal: 1 }],
  ['an empty list', { v: 2, list: [], unreadTotal: 1 }],
  ['no snapshot at all', 7],
])('%s paints nothing', (_, stored) => {
  localStorage.setItem(KEY, JSON.stringify(stored));
  hydrateConversationSnapshot('me');
  expect(useConversationStore.getState().conversationList).toEqual([]);
  expect(getSnapshotUnreadTotal()).toBeNull();
});
