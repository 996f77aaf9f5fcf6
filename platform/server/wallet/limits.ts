import type { Db } from '@platform/server/database';
import { scaled, walletCurrency } from './currency';

/** What the app is told to keep to, and the server holds everybody to. Amounts in the currency's smallest unit. */
export function walletLimits(db: Db) {
  const currency = walletCurrency(db);
  return {
    currency,
    withdrawFeeRateBp: 100,
    feeRateDenominator: 10_000,
    withdrawMinCents: scaled(currency, 1000),
    transferMinCents: 1,
    transferMaxCents: scaled(currency, 500_000),
    packetMinCents: 1,
    packetMaxSingleCents: scaled(currency, 20_000),
    packetMaxTotalCents: scaled(currency, 200_000),
    packetMaxCount: 100,
    packetBlessingMaxLen: 30,
    transferRemarkMaxLen: 30,
  };
}
