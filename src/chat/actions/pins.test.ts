// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { emitDraftEvent } from '@/im/appEvents';
import type { ImMessage } from '@/im/types';
import { markRecentlyJoinedGroup } from '@/store/groupJoinMarks';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type PinnedMessage, pinMessage, usePins } from './pins';

const calls = vi.hoisted(() => ({ post: vi.fn() }));
vi.mock('@/api/client', () => ({ businessApi: { post: calls.post } }));
vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

const pin = (messageID: string, pinType: 0 | 1 = 1) => ({ messageID, pinType, messageSendTime: 1 }) as PinnedMessage;
const idsOf = (pins: PinnedMessage[]) => pins.map(({ messageID }) => messageID).join(' ');

beforeEach(() => {
  vi.resetAllMocks();
  useConnectionStore.getState().onConnectSuccess();
});

test('a late answer does not replace a newer one, and a failed load keeps what is shown', async () => {
  const answers: ((pins: PinnedMessage[]) => void)[] = [];
  calls.post.mockImplementation(() => new Promise((resolve) => answers.push((data) => resolve({ data }))));
  const { result } = renderHook(() => usePins('chat'));
  emitDraftEvent('REFRESH_PINNED', { conversationID: 'chat' });
  await act(async () => answers[1]?.([pin('b'), pin('a')]));
  await act(async () => answers[0]?.([pin('old')]));
  expect(idsOf(result.current.items)).toBe('a b');
  emitDraftEvent('REFRESH_PINNED', { conversationID: 'chat', messageID: 'x' });
  expect(answers).toHaveLength(2);

  calls.post.mockRejectedValue(new Error('down'));
  await act(async () => emitDraftEvent('REFRESH_PINNED', { conversationID: 'chat', messageID: 'a' }));
  expect(result.current.isFailed).toBe(true);
  expect(idsOf(result.current.items)).toBe('a b');
});

test('without a connection nothing is said of pins, and its return brings them', async () => {
  const connection = useConnectionStore.getState();
  connection.onConnectFailed();
  calls.post.mockRejectedValue(new Error('Network Error'));
  const { result } = renderHook(() => usePins('away'));
  await act(async () => {});
  expect(result.current).toMatchObject({ isFailed: false, items: [] });
  calls.post.mockResolvedValue({ data: [pin('a')] });
  await act(async () => connection.onSyncFinish());
  expect(idsOf(result.current.items)).toBe('a');
});

test('a chat that one takes no part in has no pins, which is no failure', async () => {
  calls.post.mockRejectedValue({ errCode: 1002, errMsg: 'Not a conversation of yours' });
  const { result } = renderHook(() => usePins('foreign'));
  await act(async () => {});
  expect(result.current).toMatchObject({ isFailed: false, items: [] });
});

test('a chat holds a hundred pins of each kind', async () => {
  const own = Array.from({ length: 100 }, (_, index) => pin(`m${index}`, 0));
  calls.post.mockResolvedValue({ data: own });
  const { result } = renderHook(() => usePins('full'));
  await act(async () => {});
  expect(result.current.items).toHaveLength(100);
  const message = { clientMsgID: 'x', seq: 7 } as ImMessage;
  expect(await pinMessage('full', message, { pinType: 0, notify: false })).toEqual({ ok: false, reason: 'limit' });
  expect(await pinMessage('full', message, { pinType: 1, notify: true })).toEqual({ ok: true });
});

test('who comes back into a group sees what was pinned meanwhile', async () => {
  calls.post.mockResolvedValue({ data: [pin('a')] });
  const { result } = renderHook(() => usePins('sg_back'));
  await act(async () => {});
  calls.post.mockResolvedValue({ data: [pin('a'), pin('b')] });
  await act(async () => markRecentlyJoinedGroup('back'));
  expect(idsOf(result.current.items)).toBe('a b');
});
