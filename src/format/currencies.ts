interface Currency {
  code: string;
  symbol: string;
  /** digits of the smallest unit */
  decimals: number;
}

const currency = (code: string, symbol: string, decimals = 2): Currency => ({ code, symbol, decimals });

const DEFAULT_CURRENCY = currency('USD', '$');

const CURRENCIES: readonly Currency[] = [
  DEFAULT_CURRENCY,
  currency('CNY', '¥'),
  currency('JPY', '¥', 0),
  currency('KRW', '₩', 0),
  currency('EUR', '€'),
  currency('GBP', '£'),
  currency('HKD', 'HK$'),
  currency('TWD', 'NT$'),
  currency('SGD', 'S$'),
  currency('THB', '฿'),
  currency('VND', '₫', 0),
  currency('MYR', 'RM'),
  currency('PHP', '₱'),
  currency('IDR', 'Rp', 0),
  currency('INR', '₹'),
  currency('RUB', '₽'),
  currency('AUD', 'A$'),
  currency('CAD', 'C$'),
];

/** USD for a missing or unknown code. */
export function currencyOf(code: string | undefined): Currency {
  const wanted = code?.toUpperCase();
  return CURRENCIES.find((row) => row.code === wanted) ?? DEFAULT_CURRENCY;
}

export const CRYPTO_DECIMALS = 8;
/** Most integer digits of a deposit; other amounts take fewer. */
export const DEPOSIT_INT_DIGITS = 10;
