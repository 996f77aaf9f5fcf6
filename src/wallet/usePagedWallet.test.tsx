// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { askAgain, queries } from '@/store/queries';
import { usePagedWallet } from './usePagedWallet';

vi.spyOn(console, 'error').mockReturnValue();

const keyOf = (item: string) => item;
/**
 * names(100, 2) gives "row 100" and "row 101", so the number shows where a row came from.
 */
const names = (from: number, count: number) => Array.from({ length: count }, (_, index) => `row ${from + index}`);

/** The rows as the server has them, newest first; `rows` may change. */
function startServer(count: number) {
  const server = { rows: names(0, count) };
  const pageOf = (page: number) => ({
    total: server.rows.length,
    list: server.rows.slice((page - 1) * 20, page * 20),
  });
  // Object.assign returns the same object that pageOf reads, so a test that replaces server.rows
  // changes the next answers.
  return Object.assign(server, { fetchPage: vi.fn(async (page: number) => pageOf(page)) });
}

async function openList(fetchPage: ReturnType<typeof startServer>['fetchPage']) {
  const { result } = renderHook(() => usePagedWallet({ name: 'rows', fetchPage, keyOf }));
  await waitFor(() => expect(result.current.status).toBe('data'));
  const settled = () => waitFor(() => expect(result.current.more).not.toBe('loading'));
  return { result, settled };
}

// The query cache is shared and the tests use the same list name, so rows of one would show up in
// the next.
beforeEach(() => queries.clear());

test('pages follow each other until the last one, and new rows come in above all that are there', async () => {
  const server = startServer(42);
  const { result, settled } = await openList(server.fetchPage);
  expect(result.current.more).toBe('idle');
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual(names(0, 40));

  // The new row shifts the rest by one: page three now holds rows 39, 40 and 41. Row 39 is there
  // already and must not appear twice, and "new" stays out until the list is asked for again.
  server.rows = ['new', ...server.rows];
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual(names(0, 42));
  expect(result.current.more).toBe('end');

  act(() => askAgain(['wallet']));
  await settled();
  expect(result.current.items).toEqual(['new', ...names(0, 42)]);
});

test('the next page can be asked for again, and a change while it is on its way leaves no gap', async () => {
  const server = startServer(50);
  const { result, settled } = await openList(server.fetchPage);
  server.fetchPage.mockRejectedValueOnce(new Error('Network Error'));
  // A failed page leaves the first 20 rows in place, and more tells of the error.
  await act(() => result.current.loadMore());
  expect(result.current.more).toBe('error');
  expect(result.current.items).toEqual(names(0, 20));

  // This page never arrives, so the reload has to get the list out of loading by itself.
  server.fetchPage.mockReturnValueOnce(new Promise(() => {}));
  act(() => void result.current.loadMore());
  await waitFor(() => expect(result.current.more).toBe('loading'));
  // With 30 rows in front, the new first page ends at row 119 and no longer touches the old rows.
  // Keeping those would hide rows 120 to 129, so the list starts over with 20.
  server.rows = [...names(100, 30), ...server.rows];
  act(() => askAgain(['wallet']));
  await settled();
  expect(result.current.items).toEqual(names(100, 20));
  await act(() => result.current.loadMore());
  expect(result.current.items).toEqual([...names(100, 30), ...names(0, 10)]);
});

test('whoever has more pages than may be asked for at once gets them after a moment', async () => {
  const server = startServer(20);
  // One refusal, then normal answers. The test asks for nothing again itself, so the rows show
  // that the hook did.
  server.fetchPage.mockRejectedValueOnce({ errCode: 20214 });
  const { result } = await openList(server.fetchPage);
  expect(result.current.items).toHaveLength(20);
});

test('a wallet that is switched off is no error', async () => {
  const fetchPage = () => Promise.reject({ errCode: 20202 });
  const { result } = renderHook(() => usePagedWallet({ name: 'rows', fetchPage, keyOf }));
  // The rejection is reported through unavailable alone, and errorKey stays empty.
  await waitFor(() => expect(result.current.unavailable).toBe(true));
  expect(result.current.errorKey).toBeUndefined();
});
