import { useCallback, useEffect, useState } from 'react';
import type { AsyncStatus } from '@/ui/AsyncView';
import { reloadWalletCurrency, requireWalletCurrency, useWalletCurrency } from './walletCurrency';
import { isWalletUnavailable, walletErrorKey } from './walletErrors';

interface CurrencyLoad {
  status: AsyncStatus;
  errorKey?: string;
  unavailable?: boolean;
}

/** For pages where amounts are typed: they begin when the currency is known, so that nobody types dollars for yen. */
export function useMoneyCurrency() {
  const currency = useWalletCurrency((state) => state.code);
  const isLoaded = useWalletCurrency((state) => state.loaded);
  const [load, setLoad] = useState<CurrencyLoad>({ status: 'loading' });
  const retry = useCallback(() => {
    setLoad({ status: 'loading' });
    requireWalletCurrency().catch((error: unknown) =>
      setLoad({ status: 'error', errorKey: walletErrorKey(error), unavailable: isWalletUnavailable(error) }),
    );
  }, []);
  useEffect(() => {
    retry();
    // one that was learned long ago is checked again
    void reloadWalletCurrency();
  }, [retry]);
  return isLoaded ? { currency, status: 'data' as const, retry } : { currency, ...load, retry };
}
