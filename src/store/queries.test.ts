// @vitest-environment jsdom
import { QueryObserver, queryOptions } from '@tanstack/react-query';
import { beforeEach, expect, test, vi } from 'vitest';
import { askAgain, askNow, queries, sendChange } from './queries';
import { useConnectionStore } from './useConnectionStore';

// Some requests below fail on purpose, so console.warn is muted.
vi.spyOn(console, 'warn').mockReturnValue();

/** Each request waits until the test answers it. */
function startServer() {
  // The n-th entry answers the n-th request, whichever key it was made for, so the indexes below
  // depend on the order of asking.
  const requests: ((answer: string | Error) => void)[] = [];
  const queryFn = () =>
    new Promise<string>((resolve, reject) => {
      requests.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer)));
    });
  const query = queryOptions({ queryKey: ['subject', 'thing'], queryFn });
  return { requests, query };
}

// The client is shared by the whole module and the tests use the same keys, so an answer left over
// would still count as fresh in the next test.
beforeEach(() => queries.clear());

test('an answer that was asked for before a change does not count, not even the first one', async () => {
  const { requests, query } = startServer();
  const answer = askNow(query);
  // The first request is still on its way, so it is cancelled silently and a second one starts at
  // once. The 'before' given to requests[0] then reaches nobody.
  askAgain(['subject']);
  requests[0]?.('before');
  requests[1]?.('after');
  expect(await answer).toBe('after');
  expect(queries.getQueryData(query.queryKey)).toBe('after');
});

test.each([
  ['the chats are connected again', () => useConnectionStore.getState().onSyncFinish()],
  ['the device is online again', () => window.dispatchEvent(new Event('online'))],
])('what is shown comes again when %s, and the rest when it is needed', async (_, comeBack) => {
  const { requests, query } = startServer();
  const hidden = { ...query, queryKey: ['subject', 'hidden'] };
  // Data set just now is fresh for 1000 ms. Unless comeBack() marks it as out of date, askNow()
  // below would return 'old' without a request.
  queries.setQueryData(hidden.queryKey, 'old');
  const stop = new QueryObserver(queries, query).subscribe(() => {});
  requests[0]?.(new Error('Network Error'));
  await vi.waitFor(() => expect(queries.getQueryState(query.queryKey)?.status).toBe('error'));

  comeBack();
  // Only the observed query is fetched, and within the same call. The hidden one has no observer,
  // so its request is the third and waits for askNow().
  expect(requests).toHaveLength(2);
  requests[1]?.('new');
  await vi.waitFor(() => expect(queries.getQueryData(query.queryKey)).toBe('new'));
  const answer = askNow(hidden);
  requests[2]?.('new');
  expect(await answer).toBe('new');
  stop();
});

test('changes of one thing are sent in their order, and the answer is asked for again even after a failure', async () => {
  const { requests, query } = startServer();
  const stop = new QueryObserver(queries, query).subscribe(() => {});
  requests[0]?.('off');
  const sent: string[] = [];
  const send = (wish: string) =>
    sendChange(query.queryKey, wish, async () => {
      // The pause between the two entries would let the changes interleave if they ran at the same
      // time.
      sent.push(`${wish} begins`);
      await Promise.resolve();
      sent.push(`${wish} ends`);
      if (wish === 'off') throw new Error('Network Error');
    });
  const first = send('on');
  const second = send('off');
  // This wish equals the one still waiting, so it shares that promise and nothing is sent a third
  // time.
  expect(send('off')).toBe(second);
  await first;
  await expect(second).rejects.toThrow('Network Error');
  expect(sent).toEqual(['on begins', 'on ends', 'off begins', 'off ends']);

  // Each change asks again when it ends, which makes three requests in all. The one after 'on' was
  // cancelled by the one after 'off', so its answer must not win.
  requests.at(-2)?.('on');
  requests.at(-1)?.('off');
  await vi.waitFor(() => expect(queries.isFetching()).toBe(0));
  expect(queries.getQueryData(query.queryKey)).toBe('off');
  stop();
});
