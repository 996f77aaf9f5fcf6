import { createBriefStore } from '@/base/indexedDb';
import { isRecord } from '@/base/records';
import { sha256Hex } from '@/base/sha256';
import { localKeysLike, readLocalList, removeLocal, writeLocal } from '@/base/storage';
import { raceWithDefault } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';

/* In two places, since each may fail. Browsers write local storage to the disk late: what was there a moment before they
   end is lost. A database may not answer, as on phones that woke up. */

const LIST_KEY = 'vq.openPayments';
const DATABASE_WAIT_MS = 3000;

export type PaymentKind = 'pk' | 'tr' | 'wd';

/**
 * The next payment of a kind from one user to one addressee. Its key belongs to it, and to no form: every form for it, in
 * any tab, after any restart or sign-out, takes the same key until the server has said that something was paid under
 * it. So nobody pays twice without having read of the first payment.
 */
export interface OpenPayment {
  /** who pays whom, for nobody to read: it outlives the sign-out */
  slot: string;
  key: string;
  /** what was asked for without an answer, in smallest units */
  amounts: string[];
  /** the forms that asked; missing when an earlier release wrote this */
  forms?: string[];
  at: number;
}

interface ListedPayment extends OpenPayment {
  /** the database has it too */
  isCopy?: boolean;
}

/** `addressee` is a person or a group. A withdrawal has none: whoever tries another address still means the same one. */
export const paymentSlot = (userID: string, kind: PaymentKind, addressee: string) =>
  sha256Hex([userID, kind, kind === 'wd' ? '' : addressee].join(' '));

/** Earlier releases wrote the names. */
type StoredPayment = Omit<ListedPayment, 'slot'> & {
  slot?: string;
  userID?: string;
  kind?: PaymentKind;
  addressee?: string;
};

const isStoredPayment = (value: unknown): value is StoredPayment =>
  isRecord(value) && typeof value.key === 'string' && typeof value.at === 'number' && Array.isArray(value.amounts);

const readPayments = (stored: unknown[]): ListedPayment[] =>
  stored.filter(isStoredPayment).map(({ userID = '', kind = 'tr', addressee = '', ...payment }) => ({
    ...payment,
    slot: payment.slot ?? paymentSlot(userID, kind, addressee),
  }));

const inDatabase = createBriefStore('vrelmoot-open-payments');
const stuck = Symbol('stuck');
let isStuck = false;

/** Undefined when the browser has no database, or one that doesn't answer: for that nobody waits a second time. */
async function tryDatabase<T>(...use: Parameters<typeof inDatabase<T>>): Promise<T | undefined> {
  if (isStuck) return undefined;
  try {
    const result = await raceWithDefault(inDatabase(...use), DATABASE_WAIT_MS, stuck);
    isStuck = result === stuck;
    return result === stuck ? undefined : result;
  } catch (error) {
    diagLog(`open payments: no database - ${describeError(error)}`, 'warn');
    return undefined;
  }
}

const readList = () => readPayments(readLocalList(LIST_KEY));

function storeList(next: ListedPayment[]) {
  if (next.length === 0) removeLocal(LIST_KEY);
  else if (!writeLocal(LIST_KEY, JSON.stringify(next))) {
    // What cards show can be asked for again, what became of a payment cannot. And an old list must not come back.
    for (const pattern of ['vrel_packet_status_v1:*', 'vrel_transfer_truth_v1:*', LIST_KEY]) {
      localKeysLike(pattern).forEach(removeLocal);
    }
    writeLocal(LIST_KEY, JSON.stringify(next));
  }
}

const listWithout = (key: string) => readList().filter((payment) => payment.key !== key);

/** What the database no longer has is over, also when a list of before says otherwise. */
export async function readOpenPayments(): Promise<OpenPayment[]> {
  const kept = await tryDatabase<unknown[]>('readonly', (payments) => payments.getAll());
  const listed = readList().filter(({ isCopy }) => !isCopy || !kept);
  return [...readPayments(kept ?? []), ...listed].sort((a, b) => b.at - a.at);
}

/** Resolves once it would outlast the browser. */
export async function keepOpenPayment(payment: OpenPayment): Promise<void> {
  const { key } = payment;
  const kept = await tryDatabase('readwrite', (payments) => payments.put(payment, key));
  storeList([...listWithout(key), { ...payment, isCopy: kept !== undefined }]);
}

export async function dropOpenPayment(key: string): Promise<void> {
  storeList(listWithout(key));
  await tryDatabase('readwrite', (payments) => payments.delete(key));
}
