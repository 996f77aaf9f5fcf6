import { useCallback, useEffect, useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { useRetryOnReconnect } from '@/store/contactViews';
import { type DepositOffer, fetchDepositChannels } from './depositOrders';
import { isWalletUnavailable, WALLET_ERR, walletErrorKey } from './walletErrors';

/** In the order that the server prefers, then the rest as they come. */
function offeredCoins({ list, coinNetworks }: DepositOffer): string[] {
  const offered = new Set(list.map(({ coin }) => coin));
  return [...new Set([...coinNetworks.map(({ coin }) => coin).filter((coin) => offered.has(coin)), ...offered])];
}

type Status = 'loading' | 'ready' | 'noChannel' | 'unavailable' | 'error';

/** Where coins can be sent to, and what is chosen of it. */
export function useDepositChannels() {
  const [offer, setOffer] = useState<DepositOffer>({ list: [], coinNetworks: [] });
  const [status, setStatus] = useState<Status>('loading');
  const [errorKey, setErrorKey] = useState<string>();
  const [coin, setCoin] = useState('');
  const [network, setNetwork] = useState('');

  const load = useCallback(async () => {
    try {
      const loaded = await fetchDepositChannels();
      const coins = offeredCoins(loaded);
      const [only = ''] = coins.length === 1 ? coins : [];
      setOffer(loaded);
      setCoin((chosen) => (coins.includes(chosen) ? chosen : only));
      setStatus(coins.length > 0 ? 'ready' : 'noChannel');
    } catch (error) {
      console.warn('[deposit] channels failed', readErrCode(error));
      setErrorKey(walletErrorKey(error));
      if (readErrCode(error) === WALLET_ERR.payeeUnresolved) setStatus('noChannel');
      else if (isWalletUnavailable(error)) setStatus('unavailable');
      else setStatus((shown) => (shown === 'ready' ? 'ready' : 'error'));
    }
  }, []);
  useEffect(() => void load(), [load]);
  const retry = () => {
    setStatus('loading');
    void load();
  };
  useRetryOnReconnect(status === 'error', retry);

  const channels = offer.list.filter((channel) => channel.coin === coin);
  return {
    status,
    errorKey,
    coins: offeredCoins(offer),
    coin,
    channels,
    channel: channels.find((candidate) => candidate.network === network),
    chooseCoin: (next: string) => {
      setCoin(next);
      setNetwork('');
    },
    chooseNetwork: setNetwork,
    refetch: () => void load(),
    retry,
  };
}
