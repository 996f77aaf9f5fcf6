import { useCallback, useEffect, useRef, useState } from 'react';
import { createGenerationCounter } from '@/base/singleFlight';
import { useRetryOnReconnect } from '@/store/contactViews';
import type { AsyncStatus } from '@/ui/AsyncView';
import type { PagedStatus } from '@/ui/PagedFooter';
import type { WalletPage } from './walletData';
import { isWalletUnavailable, walletErrorKey } from './walletErrors';

const WALLET_PAGE_SIZE = 20;

interface Loaded<Item> {
  items: Item[];
  raw: 'loading' | 'ready' | 'error';
  paged: PagedStatus;
  unavailable: boolean;
  errorKey: string | null;
}

type FetchPage<Item> = (pageNumber: number, showNumber: number) => Promise<WalletPage<Item>>;

function statusOf({ items, raw }: Loaded<unknown>): AsyncStatus {
  if (raw === 'loading') return 'loading';
  if (items.length > 0) return 'data';
  return raw === 'error' ? 'error' : 'empty';
}

/** A list of the wallet, page by page. Both arguments must stay the same from one drawing to the next. */
export function usePagedWallet<Item>(fetchPage: FetchPage<Item>, keyOf: (item: Item) => string) {
  const [loaded, setLoaded] = useState<Loaded<Item>>({
    items: [],
    raw: 'loading',
    paged: 'idle',
    unavailable: false,
    errorKey: null,
  });
  const [requests] = useState(createGenerationCounter);
  const isBusy = useRef(false);
  const lastPage = useRef(0);
  const keys = useRef(new Set<string>());

  const refresh = useCallback(async () => {
    const request = requests.bump();
    isBusy.current = true;
    try {
      const { total, list } = await fetchPage(1, WALLET_PAGE_SIZE);
      if (!requests.isCurrent(request)) return;
      const newest = new Set(list.map(keyOf));
      // new rows go above those that are there, unless rows between them are missing
      const isJoined = list.some((item) => keys.current.has(keyOf(item)));
      if (!isJoined) lastPage.current = 1;
      keys.current = new Set(isJoined ? [...newest, ...keys.current] : newest);
      setLoaded((shown) => {
        const items = isJoined ? [...list, ...shown.items.filter((item) => !newest.has(keyOf(item)))] : list;
        const paged = list.length > 0 && items.length < total ? 'idle' : 'end';
        return { items, raw: 'ready', paged, unavailable: false, errorKey: null };
      });
    } catch (error) {
      if (!requests.isCurrent(request)) return;
      console.warn('[wallet] list failed', error);
      const unavailable = isWalletUnavailable(error);
      setLoaded((shown) =>
        unavailable
          ? { ...shown, unavailable }
          : {
              ...shown,
              errorKey: walletErrorKey(error),
              raw: shown.raw === 'ready' ? 'ready' : 'error',
              // the page that was on its way is not taken in any more
              paged: shown.paged === 'loading' ? 'error' : shown.paged,
            },
      );
    }
    isBusy.current = false;
  }, [fetchPage, keyOf, requests]);

  const loadMore = useCallback(async () => {
    if (isBusy.current) return;
    isBusy.current = true;
    const request = requests.current();
    setLoaded((shown) => ({ ...shown, paged: 'loading' }));
    try {
      const { total, list } = await fetchPage(lastPage.current + 1, WALLET_PAGE_SIZE);
      if (!requests.isCurrent(request)) return;
      lastPage.current += 1;
      // rows move to the next page when new ones come in above them
      const added = list.filter((item) => {
        const key = keyOf(item);
        if (!key || keys.current.has(key)) return false;
        keys.current.add(key);
        return true;
      });
      setLoaded((shown) => {
        const items = [...shown.items, ...added];
        return { ...shown, items, paged: list.length > 0 && items.length < total ? 'idle' : 'end' };
      });
    } catch (error) {
      if (!requests.isCurrent(request)) return;
      console.warn('[wallet] list page failed', error);
      setLoaded((shown) => ({ ...shown, paged: 'error' }));
    }
    isBusy.current = false;
  }, [fetchPage, keyOf, requests]);

  useEffect(() => {
    void refresh();
    // an answer that comes after the page has gone counts for nothing
    return () => void requests.bump();
  }, [refresh, requests]);

  const retry = useCallback(() => {
    setLoaded((shown) => ({ ...shown, raw: 'loading' }));
    return refresh();
  }, [refresh]);
  useRetryOnReconnect(loaded.raw === 'error', retry);

  const { items, paged, unavailable, errorKey } = loaded;
  return { items, status: statusOf(loaded), paged, unavailable, errorKey, refresh, retry, loadMore };
}
