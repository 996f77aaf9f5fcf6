import { queryOptions } from '@tanstack/react-query';
import { useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { useAnswer } from '@/components/useAnswer';
import { type DepositOffer, fetchDepositChannels } from './depositOrders';
import { isWalletUnavailable, WALLET_ERR, walletErrorKey } from './walletErrors';

const depositOffer = queryOptions({
  queryKey: ['wallet', 'depositOffer'],
  queryFn: fetchDepositChannels,
  // coins that are sent to an address of an earlier visit may be lost
  gcTime: 0,
});

/** In the order that the server prefers, then the rest as they come. */
function offeredCoins({ list, coinNetworks }: DepositOffer): string[] {
  const offered = new Set(list.map(({ coin }) => coin));
  return [...new Set([...coinNetworks.map(({ coin }) => coin).filter((coin) => offered.has(coin)), ...offered])];
}

type Status = 'loading' | 'ready' | 'noChannel' | 'unavailable' | 'error';

function statusOf(coins: string[] | undefined, error: unknown): Status {
  if (readErrCode(error) === WALLET_ERR.payeeUnresolved) return 'noChannel';
  if (isWalletUnavailable(error)) return 'unavailable';
  if (coins) return coins.length > 0 ? 'ready' : 'noChannel';
  return error ? 'error' : 'loading';
}

/** Where coins can be sent to, and what is chosen of it. */
export function useDepositChannels() {
  const { data: offer, error, refetch } = useAnswer(depositOffer);
  const [chosenCoin, setChosenCoin] = useState('');
  const [network, setNetwork] = useState('');
  const coins = offer && offeredCoins(offer);
  const [only = ''] = coins?.length === 1 ? coins : [];
  const coin = coins?.includes(chosenCoin) ? chosenCoin : only;
  const channels = offer?.list.filter((channel) => channel.coin === coin) ?? [];
  return {
    status: statusOf(coins, error),
    errorKey: error ? walletErrorKey(error) : undefined,
    coins: coins ?? [],
    coin,
    channels,
    channel: channels.find((candidate) => candidate.network === network),
    chooseCoin: (next: string) => {
      setChosenCoin(next);
      setNetwork('');
    },
    chooseNetwork: setNetwork,
    refetch: () => void refetch(),
  };
}
