import { usePagedAnswer } from '@/components/useAnswer';
import type { AsyncStatus } from '@/ui/AsyncView';
import { askPatiently } from './askPatiently';
import type { WalletPage } from './walletData';
import { isWalletUnavailable, walletErrorKey } from './walletErrors';

const PAGE_SIZE = 20;

export interface WalletList<Item> {
  /** also begins the test IDs of its page's parts */
  name: string;
  fetchPage: (pageNumber: number, showNumber: number) => Promise<WalletPage<Item>>;
  keyOf: (item: Item) => string;
}

/** A list of the wallet, page by page. */
export function usePagedWallet<Item>({ name, fetchPage, keyOf }: WalletList<Item>) {
  const { data, error, isPending, more, refetch, loadMore } = usePagedAnswer({
    queryKey: ['wallet', name],
    queryFn: ({ pageParam, signal }) =>
      askPatiently(
        () => fetchPage(pageParam, PAGE_SIZE),
        () => !signal.aborted,
      ),
    initialPageParam: 1,
    getNextPageParam: ({ total, list }, _, page) => (list.length > 0 && page * PAGE_SIZE < total ? page + 1 : null),
  });
  // rows move to the next page when new ones come in above them
  const rows = new Map(data?.pages.flatMap(({ list }) => list.map((item) => [keyOf(item), item])));
  const unavailable = isWalletUnavailable(error);
  const bare = isPending ? 'loading' : error ? 'error' : 'empty';
  const status: AsyncStatus = rows.size > 0 ? 'data' : bare;
  return {
    items: [...rows.values()],
    status,
    more,
    unavailable,
    errorKey: error && !unavailable ? walletErrorKey(error) : undefined,
    refresh: refetch,
    loadMore,
  };
}
