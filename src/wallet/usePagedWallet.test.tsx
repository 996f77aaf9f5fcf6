// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { usePagedWallet } from './usePagedWallet';

const keyOf = (item: string) => item;
const names = (from: number, count: number) => Array.from({ length: count }, (_, index) => `row ${from + index}`);

test('pages are joined without repeats, until the last one', async () => {
  const pages = [names(0, 20), names(18, 20), names(38, 4)];
  const fetchPage = async (page: number) => ({ total: 42, list: pages[page - 1] ?? [] });
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.status).toBe('data'));
  expect(result.current.paged).toBe('idle');
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual(names(0, 38));
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual(names(0, 42));
  expect(result.current.paged).toBe('end');
});

test('new rows go above all that are there, and the next page goes on below them', async () => {
  let rows = names(10, 50);
  const fetchPage = async (page: number) => ({ total: rows.length, list: rows.slice((page - 1) * 20, page * 20) });
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.status).toBe('data'));
  await act(() => result.current.loadMore());
  rows = names(7, 53);
  await act(() => result.current.refresh());
  expect(result.current.items).toEqual(names(7, 43));
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual(rows);
  rows = [...names(100, 30), ...rows];
  await act(() => result.current.refresh());
  expect(result.current.items).toEqual(names(100, 20));
});

test('a page that was asked for before a refresh counts for nothing', async () => {
  let answerPage = (_: { total: number; list: string[] }) => {};
  const fetchPage = (page: number) =>
    page === 1
      ? Promise.resolve({ total: 40, list: names(0, 20) })
      : new Promise<{ total: number; list: string[] }>((resolve) => {
          answerPage = resolve;
        });
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.status).toBe('data'));
  act(() => void result.current.loadMore());
  await act(() => result.current.refresh());
  await act(async () => answerPage({ total: 40, list: names(20, 20) }));
  expect(result.current.items).toHaveLength(20);
  expect(result.current.paged).toBe('idle');
});

test('a refresh that fails while the next page is on its way leaves a list that can go on', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const fetchPage = vi.fn(async () => ({ total: 21, list: names(0, 20) }));
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.status).toBe('data'));
  fetchPage.mockReturnValueOnce(new Promise(() => {}));
  act(() => void result.current.loadMore());
  fetchPage.mockRejectedValueOnce(new Error('Network Error'));
  await act(() => result.current.refresh());
  expect(result.current.paged).toBe('error');
  fetchPage.mockResolvedValueOnce({ total: 21, list: names(20, 1) });
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual(names(0, 21));
});

test('a wallet that is switched off is no error', async () => {
  const fetchPage = () => Promise.reject({ errCode: 20202 });
  const { result } = renderHook(() => usePagedWallet(fetchPage, keyOf));
  await waitFor(() => expect(result.current.unavailable).toBe(true));
  expect(result.current.errorKey).toBeNull();
});
