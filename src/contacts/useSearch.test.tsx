// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

const ben = { userID: '2', nickname: 'Ben', remark: '', faceURL: '' };
const benita = { userID: '3', nickname: 'Benita', remark: '', faceURL: '' };
/**
 * Hoisted, because vi.mock calls are lifted above the imports and their factories would otherwise
 * meet constants that are not initialised yet.
 */
const post = vi.hoisted(() => vi.fn());
/**
 * By default only 'ben' finds a friend on the device, and groups and messages find nothing; single
 * tests override this per call.
 */
const sdk = vi.hoisted(() => ({
  searchFriends: vi.fn(async ({ keywordList: [keyword] }: { keywordList: string[] }) => ({
    data: keyword === 'ben' ? [{ userID: '2', nickname: 'Ben' }] : [],
  })),
  searchGroups: async () => ({ data: [] }),
  searchLocalMessages: vi.fn(async (): Promise<{ data: object }> => ({ data: {} })),
}));
vi.mock('@/api/client', () => ({ businessApi: { post } }));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk, sdkRuntime: 'worker' }));

import { dropDeletedStoredMessage } from '@/messages/useMessageStore';
import { useConversationStore } from '@/store/useConversationStore';
import { useSearch } from './useSearch';

test('who is known here is shown at once, and who only the server knows when it answers', async () => {
  // The promise hands its resolve function out through this variable, so the test decides when the
  // server replies.
  let answer = (_: object) => {};
  post.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const { result } = renderHook(() => useSearch(''));
  act(() => void result.current.search('ben'));
  await waitFor(() => expect(result.current.results?.friends).toEqual([ben]));
  // Ben comes from the device alone, and the search stays busy because the server still owes its
  // answer.
  expect(result.current.busy).toBe(true);

  // The server names Ben again, yet he must be listed once.
  await act(async () => answer({ data: { users: [ben, benita] } }));
  expect(result.current).toMatchObject({ busy: false, keyword: 'ben', results: { friends: [ben, benita] } });
});

test('a found message goes when it is deleted', async () => {
  const messageList = [{ clientMsgID: 'm1' }, { clientMsgID: 'm2' }];
  sdk.searchLocalMessages.mockResolvedValueOnce({ data: { searchResultItems: [{ messageList }] } });
  post.mockResolvedValueOnce({ data: { users: [] } });
  const { result } = renderHook(() => useSearch(''));
  await act(() => result.current.search('lunch'));
  // No new search is run here: the hook filters the hits it already holds when the deletion makes
  // it render again.
  act(() => dropDeletedStoredMessage('m1'));
  expect(result.current.results?.messages.map(({ message }) => message.clientMsgID)).toEqual(['m2']);
});

test('the answer to an earlier keyword changes nothing', async () => {
  let answer = (_: object) => {};
  post.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  post.mockResolvedValueOnce({ data: { users: [] } });
  const { result } = renderHook(() => useSearch(''));
  act(() => void result.current.search('ben'));
  await waitFor(() => expect(result.current.results?.friends).toEqual([ben]));
  await act(() => result.current.search('nobody'));
  // The reply to 'ben' comes last and brings Benita, who would appear under 'nobody' if the hook
  // let it through.
  await act(async () => answer({ data: { users: [benita] } }));
  expect(result.current).toMatchObject({ busy: false, keyword: 'nobody', results: { friends: [] } });
});

test('a search that comes before the core is logged in waits for it', async () => {
  // The refusal holds for one call; the next falls back to the default above and finds Ben.
  sdk.searchFriends.mockRejectedValueOnce({ errCode: 10101, errMsg: 'not logged in' });
  post.mockResolvedValueOnce({ data: { users: [] } });
  const { result } = renderHook(() => useSearch(''));
  act(() => void result.current.search('ben'));
  await waitFor(() => expect(result.current.results?.friends).toEqual([ben]));
});

test('what arrives after a search is listed, too, and older messages as they come', async () => {
  // The hook looks again on a timer of 2000 ms, which the test moves by hand.
  vi.useFakeTimers();
  const answer = (clientMsgID: string, isLacking: boolean) =>
    sdk.searchLocalMessages.mockResolvedValue({
      data: { searchResultItems: [{ messageList: [{ clientMsgID }] }], isLacking },
    });
  post.mockResolvedValueOnce({ data: { users: [] } });
  const { result } = renderHook(() => useSearch(''));
  const found = () => result.current.results?.messages.map(({ message }) => message.clientMsgID);
  // Reporting that messages are lacking is what keeps the timer going after the search.
  answer('m1', true);
  await act(() => result.current.search('lunch'));
  answer('older', false);
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(found()).toEqual(['older']);
  answer('new', false);
  // Five more rounds would fit in here, but with nothing lacking and no news the timer is off, so
  // 'new' is not fetched yet.
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(found()).toEqual(['older']);
  // A new array counts as news even when it is empty, since the hook compares by identity.
  act(() => useConversationStore.setState({ conversationList: [] }));
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(found()).toEqual(['new']);
  vi.useRealTimers();
});
