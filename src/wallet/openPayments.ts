import { readErrCode } from '@/api/errorText';
import { fieldsOf, isRecord } from '@/base/records';
import { localKeysLike, readLocalList, removeLocal, writeLocal } from '@/base/storage';
import { selfUserID } from '@/store/useUserStore';
import { makeIdempotencyKey } from './walletApi';
import { WALLET_ERR } from './walletErrors';

const STORAGE_KEY = 'vq.openPayments';
const KEPT_MS = 24 * 60 * 60_000;

export type PaymentKind = 'pk' | 'tr' | 'wd';

/** A payment of which it is not known whether it went through. */
interface OpenPayment {
  userID: string;
  kind: PaymentKind;
  /** a person, a group or a saved address */
  addressee: string;
  key: string;
  /** all that were tried with the key, in smallest units */
  amounts: string[];
  at: number;
}

const isOpenPayment = (value: unknown): value is OpenPayment =>
  isRecord(value) && typeof value.key === 'string' && typeof value.at === 'number' && Array.isArray(value.amounts);

/** What could not be stored, since the storage is full or forbidden. */
let unstored: OpenPayment[] | undefined;

const readPayments = (): OpenPayment[] =>
  (unstored ?? readLocalList(STORAGE_KEY).filter(isOpenPayment)).filter(({ at }) => Date.now() - at < KEPT_MS);

function storePayments(next: OpenPayment[]) {
  const text = JSON.stringify(next);
  let isStored = writeLocal(STORAGE_KEY, text);
  if (!isStored) {
    // what cards show can be asked for again, what became of a payment cannot
    for (const key of [...localKeysLike('vrel_packet_status_v1:*'), ...localKeysLike('vrel_transfer_truth_v1:*')])
      removeLocal(key);
    isStored = writeLocal(STORAGE_KEY, text);
  }
  unstored = isStored ? undefined : next;
  // an old list must not come back in the place of one that could not be written
  if (!isStored || next.length === 0) removeLocal(STORAGE_KEY);
}

/**
 * The key for the next payment of a kind to somebody: that of an earlier one whose result never came, so that the server
 * recognises it, or a new one.
 */
export function paymentKeyFor(kind: PaymentKind, addressee: string): string {
  const userID = selfUserID();
  const earlier = readPayments().find(
    (payment) => payment.userID === userID && payment.kind === kind && payment.addressee === addressee,
  );
  return earlier?.key ?? makeIdempotencyKey(kind);
}

/** Another tab may be paying the same person under a key of its own. */
const othersThan = (key: string) => readPayments().filter((payment) => payment.key !== key);

/** Wallet codes that come before the server looks at the payment itself. */
const NO_ANSWER_CODES: readonly number[] = [WALLET_ERR.disabled, WALLET_ERR.forbidden, WALLET_ERR.tooFrequent];

function isAnswerToPayment(error: unknown): boolean {
  const code = readErrCode(error) ?? 0;
  return code >= 20_200 && code < 20_300 && !NO_ANSWER_CODES.includes(code);
}

/** An earlier payment went through, and this one was not made. */
export class PaidBeforeError extends Error {
  override name = 'PaidBeforeError';
  constructor(readonly amounts: string[]) {
    super('an earlier payment went through');
  }
}

interface Attempt {
  kind: PaymentKind;
  addressee: string;
  key: string;
  amountCents: string;
}

/** Sends a payment and keeps its key for as long as no answer has come, whatever happens to the page meanwhile. */
export async function payRemembered<Result>(attempt: Attempt, send: () => Promise<Result>): Promise<Result> {
  const { kind, addressee, key, amountCents } = attempt;
  const earlier = readPayments().find((payment) => payment.key === key)?.amounts ?? [];
  const amounts = [...new Set([...earlier, amountCents])];
  storePayments([...othersThan(key), { userID: selfUserID(), kind, addressee, key, amounts, at: Date.now() }]);
  try {
    const result = await send();
    storePayments(othersThan(key));
    return result;
  } catch (error) {
    if (isAnswerToPayment(error)) storePayments(othersThan(key));
    const isOther = fieldsOf(error).errCode === WALLET_ERR.idempotencyMismatch;
    if (isOther && earlier.length > 0) throw new PaidBeforeError(earlier);
    throw error;
  }
}
