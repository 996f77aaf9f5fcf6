import type { Db } from '@platform/server/database';
import { currencyOf } from '@/format/currencies';

export const currencyTables = `
  create table if not exists walletCurrency (code text not null) strict;
`;

/** What one US dollar costs, in 10^-8 of each currency: fixed rates for trying things out. */
const DOLLAR_PRICES: Record<string, number> = {
  USD: 1,
  CNY: 7.2,
  JPY: 150,
  KRW: 1350,
  EUR: 0.92,
  GBP: 0.79,
  HKD: 7.8,
  TWD: 32,
  SGD: 1.35,
  THB: 35,
  VND: 25_000,
  MYR: 4.5,
  PHP: 57,
  IDR: 16_000,
  INR: 84,
  RUB: 92,
  AUD: 1.52,
  CAD: 1.37,
};

export const walletCurrency = (db: Db) => db.get<{ code: string }>('select code from walletCurrency')?.code ?? 'USD';

/** Fixed with the first start on a data folder: another one later would turn cents into yen. */
export function fixCurrency(db: Db, wanted: string) {
  const code = wanted.toUpperCase();
  if (code && !(code in DOLLAR_PRICES)) throw new Error(`The wallet cannot be kept in "${wanted}"`);
  const fixed = db.get<{ code: string }>('select code from walletCurrency')?.code;
  if (!fixed) db.run('insert into walletCurrency (code) values (?)', code || 'USD');
  else if (code && code !== fixed) throw new Error(`The wallets in this data folder hold ${fixed}, not ${code}`);
}

export const dollarPriceE8 = (code: string) => Math.round((DOLLAR_PRICES[code] ?? 1) * 1e8);

/** An amount that suits cents of a dollar, with as many more zeros as the currency's smallest unit is worth less. */
export function scaled(code: string, cents: number): number {
  const unitsOfOneCent = Math.round(((DOLLAR_PRICES[code] ?? 1) * 10 ** currencyOf(code).decimals) / 100);
  return cents * 10 ** (Math.max(1, String(unitsOfOneCent).length) - 1);
}
