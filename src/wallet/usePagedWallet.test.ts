// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useConnectionStore } from '@/store/useConnectionStore';
import { usePagedWallet } from './usePagedWallet';

const keyOf = (item: string) => item;

// Both ways back are tried separately, as either one alone has to bring the list.
test.each([
  ['the chats are connected again', () => useConnectionStore.getState().onSyncFinish()],
  ['the device is online again', () => window.dispatchEvent(new Event('online'))],
])('a list that could not be loaded without a network comes by itself when %s', async (_, comeBack) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  useConnectionStore.getState().onConnectFailed();
  // Only the first call fails, so the bill can come from nothing but a second one.
  const fetchPage = vi.fn().mockRejectedValueOnce(new Error('Network Error'));
  fetchPage.mockResolvedValue({ total: 1, list: ['bill'] });
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.status).toBe('error'));
  // No repeat has happened up to the error, so the later rows are owed to the return and not to a
  // retry already made.
  expect(fetchPage).toHaveBeenCalledOnce();

  act(() => void comeBack());
  await waitFor(() => expect(result.current.items).toEqual(['bill']));
});
