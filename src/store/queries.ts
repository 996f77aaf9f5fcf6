import { notifyManager, QueryCache, QueryClient, type QueryExecuteOptions, type QueryKey } from '@tanstack/react-query';
import { onReconnect } from '@/base/reconnects';
import { createTurns } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';

// Whoever awaits an answer finds it on the page at once.
notifyManager.setScheduler(queueMicrotask);

/**
 * What the business server has answered, each under its key: subject, thing, whose. It is never stored: signing out
 * loads the page anew, and with that it is empty.
 */
export const queries = new QueryClient({
  queryCache: new QueryCache({
    onError: (error, { queryKey }) => diagLog(`no answer: ${JSON.stringify(queryKey)} ${describeError(error)}`, 'warn'),
  }),
  defaultOptions: {
    queries: {
      // a second part of the page that appears after the answer does not ask once more
      staleTime: 1000,
      gcTime: Number.POSITIVE_INFINITY,
      // pages offer to try again
      retry: false,
      networkMode: 'always',
      refetchOnWindowFocus: false,
    },
  },
});

/**
 * All that is known under this key, or at all, is out of date. What is shown is asked for again, and so is what was on
 * its way: its answer may tell how it was before. Whoever awaits it gets the later one.
 */
export function askAgain(queryKey?: QueryKey): void {
  for (const query of queries.getQueryCache().findAll({ queryKey })) {
    const isWanted = query.isActive() || query.state.fetchStatus === 'fetching';
    query.invalidate();
    void query.cancel({ silent: true });
    if (isWanted) query.fetch().catch(() => {}); // logged above, and shown by the page
  }
}

// Signals are not heard while the connection is lost, and what failed without it can now be answered.
onReconnect(() => askAgain());

/** The answer as it holds now, for those who are no page. */
export const askNow = <Answer, Key extends QueryKey>(
  query: QueryExecuteOptions<Answer, Error, Answer, Answer, Key>,
): Promise<Answer> => queries.query(query);

const inTurn = createTurns();

/**
 * Changes something that the server holds, one wish after another for each key; `wish`: all that tells two of them
 * apart. The whole subject is asked for afterwards, also after a failure: the answer may have got lost after the deed.
 */
export const sendChange = <Result>(key: QueryKey, wish: unknown, send: () => Promise<Result>): Promise<Result> =>
  inTurn(JSON.stringify(key), wish, () => send().finally(() => askAgain(key.slice(0, 1))));
