// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { usePagedWallet } from './usePagedWallet';

interface Row {
  id: string;
}

const keyOf = ({ id }: Row) => id;
const pageOf = (...ids: string[]) => ({ total: 3, list: ids.map((id) => ({ id })) });

test('a refresh that fails while the next page is on its way leaves a list that can go on', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const fetchPage = vi.fn(async (): Promise<ReturnType<typeof pageOf>> => pageOf('a', 'b'));
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.paged).toBe('idle'));

  let answer = (_: ReturnType<typeof pageOf>) => {};
  fetchPage.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  fetchPage.mockRejectedValueOnce(new Error('Network Error'));
  await act(async () => {
    const more = result.current.loadMore();
    await result.current.refresh();
    answer(pageOf('late'));
    await more;
  });
  expect(result.current.paged).toBe('error');

  fetchPage.mockResolvedValueOnce(pageOf('c'));
  await act(() => result.current.loadMore());
  expect(result.current.items.map(keyOf)).toEqual(['a', 'b', 'c']);
  expect(result.current.paged).toBe('end');
});
