/*
 * Holds the wallet's limits in memory for the forms that check amounts. `loadMoneyConfig` answers
 * from there while they are fresh and otherwise has `load` fetch them, while `knownMoneyConfig`
 * returns at once whatever is there, null before the first success. A wallet signal makes them
 * stale.
 */
import { isRecord } from '@/base/records';
import { createSingleFlight } from '@/base/singleFlight';
import { subscribeWalletSignal } from '@/im/session/businessSignals';
import { getWalletConfig, type WalletConfig } from './walletApi';

const KEPT_MS = 300_000;

let known: WalletConfig | null = null;
/**
 * Makes the age infinite, so the first call always fetches.
 */
let readAt = Number.NEGATIVE_INFINITY;
const once = createSingleFlight();

subscribeWalletSignal(() => {
  // Only the age is reset. `known` stays, so the old limits serve until a new read succeeds.
  readAt = Number.NEGATIVE_INFINITY;
});

async function load(): Promise<WalletConfig | null> {
  try {
    const config = await getWalletConfig();
    known = isRecord(config) ? config : {};
    readAt = Date.now();
  } catch (error) {
    // `readAt` is left as it was, so the next call tries again.
    console.error('[money] without limits the form only checks how an amount is written', error);
  }
  return known;
}

/** The limits to show while an amount is typed; the last known ones when they cannot be read. */
export function loadMoneyConfig(): Promise<WalletConfig | null> {
  if (Date.now() - readAt < KEPT_MS) return Promise.resolve(known);
  return once('config', load);
}

export const knownMoneyConfig = () => known;
