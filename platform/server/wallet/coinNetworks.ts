/* Stands in for the coin networks: nothing here reaches a real one, and every address says so. */

/** the order in which coins are offered, and their networks */
export const COIN_NETWORKS = [
  { coin: 'USDT', networks: ['SOL', 'TRC20', 'ERC20'] },
  { coin: 'USDC', networks: ['SOL', 'ERC20'] },
  { coin: 'BTC', networks: ['BTC'] },
  { coin: 'ETH', networks: ['ERC20'] },
];

interface CoinFacts {
  /** in 10^-8 dollars */
  priceUsdE8: number;
  /** least and most of one deposit, in 10^-8 coin */
  minUnits: number;
  maxUnits: number;
  /** the smallest part that the networks can tell apart, in 10^-8 coin */
  stepUnits: number;
}

const COIN = 100_000_000;
const DOLLAR_COIN: CoinFacts = { priceUsdE8: COIN, minUnits: 10 * COIN, maxUnits: 50_000 * COIN, stepUnits: 10_000 };

const COINS: Record<string, CoinFacts> = {
  USDT: DOLLAR_COIN,
  USDC: DOLLAR_COIN,
  BTC: { priceUsdE8: 65_000 * COIN, minUnits: 20_000, maxUnits: COIN, stepUnits: 1 },
  ETH: { priceUsdE8: 2500 * COIN, minUnits: 500_000, maxUnits: 20 * COIN, stepUnits: 10 },
};

export interface DepositChannel extends CoinFacts {
  channelID: string;
  coin: string;
  network: string;
  address: string;
}

export const DEPOSIT_CHANNELS: DepositChannel[] = COIN_NETWORKS.flatMap(({ coin, networks }) =>
  networks.flatMap((network) => {
    const facts = COINS[coin];
    const channelID = `${coin}-${network}`.toLowerCase();
    return facts ? { channelID, coin, network, address: `TEST-${coin}-${network}-NOTHING-ARRIVES-HERE`, ...facts } : [];
  }),
);

const BASE58 = '[1-9A-HJ-NP-Za-km-z]';
const ADDRESS_FORMS: Record<string, RegExp> = {
  SOL: new RegExp(`^${BASE58}{32,44}$`),
  TRC20: new RegExp(`^T${BASE58}{33}$`),
  ERC20: /^0x[0-9a-fA-F]{40}$/,
  BTC: new RegExp(`^([13]${BASE58}{25,34}|bc1[02-9ac-hj-np-z]{11,71})$`),
};
const TEST_ADDRESS = /^TEST-[\w-]{8,60}$/;

export const isOffered = (coin: string, network: string) =>
  COIN_NETWORKS.some((entry) => entry.coin === coin && entry.networks.includes(network));

/** By length and letters only: whether an address belongs to anybody is for its network to know. */
export const isAddressOf = (network: string, address: string) =>
  TEST_ADDRESS.test(address) || ADDRESS_FORMS[network]?.test(address) === true;
