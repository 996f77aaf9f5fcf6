import { createBriefStore } from '@/base/indexedDb';
import { isRecord } from '@/base/records';
import { localKeysLike, readLocalList, removeLocal, writeLocal } from '@/base/storage';
import { OPEN_PAYMENTS_DATABASE } from '@/base/storedKeys';
import { raceWithDefault } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';

/* Browsers write local storage to the disk late: what was there a moment before they end is lost. So payments are kept in
   a database, and in local storage, or at last in the page's memory, only where there is none. */

const OUTSIDE_KEY = 'vq.openPayments';
const DATABASE_WAIT_MS = 3000;

export type PaymentKind = 'pk' | 'tr' | 'wd';

/**
 * The next payment of a kind from one user to one addressee. Its key belongs to it, and to no form: every form for it, in
 * any tab and after any restart, takes the same key until the server has said that something was paid under it. So
 * nobody pays twice without having read of the first payment.
 */
export interface OpenPayment {
  userID: string;
  kind: PaymentKind;
  /** a person or a group; '' for a withdrawal, whatever its address */
  addressee: string;
  key: string;
  /** what was asked for without an answer, in smallest units */
  amounts: string[];
  /** the forms that asked; missing when an earlier release wrote this */
  forms?: string[];
  at: number;
}

const isOpenPayment = (value: unknown): value is OpenPayment =>
  isRecord(value) && typeof value.key === 'string' && typeof value.at === 'number' && Array.isArray(value.amounts);

const inDatabase = createBriefStore(OPEN_PAYMENTS_DATABASE);

/** Undefined when the browser has no database, or one that doesn't answer. */
async function tryDatabase<T>(...use: Parameters<typeof inDatabase<T>>): Promise<T | undefined> {
  try {
    return await raceWithDefault(inDatabase(...use), DATABASE_WAIT_MS, undefined);
  } catch (error) {
    diagLog(`open payments: no database - ${describeError(error)}`, 'warn');
    return undefined;
  }
}

const readOutside = () => readLocalList(OUTSIDE_KEY).filter(isOpenPayment);

function storeOutside(next: OpenPayment[]) {
  if (next.length === 0) removeLocal(OUTSIDE_KEY);
  else if (!writeLocal(OUTSIDE_KEY, JSON.stringify(next))) {
    // What cards show can be asked for again, what became of a payment cannot. And an old list must not come back.
    for (const pattern of ['vrel_packet_status_v1:*', 'vrel_transfer_truth_v1:*', OUTSIDE_KEY]) {
      localKeysLike(pattern).forEach(removeLocal);
    }
    writeLocal(OUTSIDE_KEY, JSON.stringify(next));
  }
}

const outsideWithout = (key: string) => readOutside().filter((payment) => payment.key !== key);

export async function readOpenPayments(): Promise<OpenPayment[]> {
  const kept = await tryDatabase<unknown[]>('readonly', (payments) => payments.getAll());
  return [...readOutside(), ...(kept ?? []).filter(isOpenPayment)];
}

/** Resolves once it would outlast the browser. */
export async function keepOpenPayment(payment: OpenPayment): Promise<void> {
  const { key } = payment;
  const kept = await tryDatabase('readwrite', (payments) => payments.put(payment, key));
  storeOutside(kept === undefined ? [...outsideWithout(key), payment] : outsideWithout(key));
}

export async function dropOpenPayment(key: string): Promise<void> {
  storeOutside(outsideWithout(key));
  await tryDatabase('readwrite', (payments) => payments.delete(key));
}
