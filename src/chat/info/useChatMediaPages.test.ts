// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { mediaKindByKey } from './chatMediaKinds';
import { useChatMediaPages } from './useChatMediaPages';

/**
 * Shared with the mocked search, which copies it at each call, so a message pushed later appears
 * in the next answer but not in earlier ones.
 */
const stored: Partial<ImMessage>[] = [];
vi.mock('@/im/imsdk', () => ({
  IMSDK: { searchLocalMessages: async () => ({ data: { searchResultItems: [{ messageList: [...stored] }] } }) },
}));

// Restores the real timers even when the test fails halfway.
afterEach(() => void vi.useRealTimers());

test('an empty page shows what the device fetches later', async () => {
  vi.useFakeTimers();
  const query = { conversationID: 'sg_1', kind: mediaKindByKey('files'), isSaved: false };
  const { result } = renderHook(() => useChatMediaPages(query));
  // Advancing inside act lets React apply the state updates that the timers and promises cause.
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  await pass(0);
  // No messages is less than a full page, so the history counts as read to its end and the status
  // is "empty" instead of "loading".
  expect(result.current.status).toBe('empty');
  stored.push({ clientMsgID: 'plan', contentType: 105, sendTime: 1 });
  await pass(3000);
  expect(result.current.items.map(({ id }) => id)).toEqual(['plan']);
});
