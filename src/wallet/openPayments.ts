import { isUnanswered, readErrCode } from '@/api/errorText';
import { DAY_MS } from '@/base/durations';
import { randomUuid } from '@/base/ids';
import { fieldsOf, positiveWholeOf } from '@/base/records';
import { selfUserID } from '@/store/useUserStore';
import {
  dropOpenPayment,
  keepOpenPayment,
  type OpenPayment,
  type PaymentKind,
  paymentSlot,
  readOpenPayments,
} from './openPaymentStore';
import { makeIdempotencyKey, type PaymentReply } from './walletApi';
import { WALLET_ERR } from './walletErrors';

const KEPT_MS = DAY_MS;

/** An earlier payment went through, and this one was not made. */
export class PaidBeforeError extends Error {
  override name = 'PaidBeforeError';
  constructor(
    /** in smallest units; several when the server doesn't say which of them it was */
    readonly amounts: string[],
    readonly paidAt: number,
  ) {
    super('an earlier payment went through');
  }
}

async function takeKey(kind: PaymentKind, slot: string): Promise<string> {
  const payments = await readOpenPayments();
  const isOld = ({ at }: OpenPayment) => Date.now() - at >= KEPT_MS;
  for (const { key } of payments.filter(isOld)) await dropOpenPayment(key);
  const open = payments.find((payment) => payment.slot === slot && !isOld(payment));
  if (open) return open.key;
  const key = makeIdempotencyKey(kind);
  await keepOpenPayment({ slot, key, amounts: [], forms: [], at: Date.now() });
  return key;
}

export interface PaymentForm {
  /** For the next payment; what it belongs to says `OpenPayment`. */
  takeKey(): Promise<string>;
  /**
   * Sends a payment under the form's key. A second try of what this form has asked for gets the first answer; what an
   * earlier form has paid is thrown as `PaidBeforeError`, and the next payment gets a new key.
   */
  pay<Result extends PaymentReply | undefined>(amountCents: string, send: () => Promise<Result>): Promise<Result>;
}

/** From the first amount that is typed to a payment, or until the person gives up. */
export function createPaymentForm(kind: PaymentKind, addressee = ''): PaymentForm {
  const form = randomUuid();
  const slot = paymentSlot(selfUserID(), kind, addressee);
  let taken: Promise<string> | undefined;
  const key = () => {
    taken ??= takeKey(kind, slot);
    return taken;
  };
  const finish = async () => {
    const spent = await key();
    taken = undefined;
    await dropOpenPayment(spent);
  };

  return {
    takeKey: key,
    async pay(amountCents, send) {
      const payment = { slot, key: await key(), at: Date.now() };
      // missing when another tab has had its answer meanwhile
      const earlier = (await readOpenPayments()).find((open) => open.key === payment.key);
      const { amounts = [], forms, at = payment.at } = earlier ?? {};
      await keepOpenPayment({
        ...payment,
        amounts: [...new Set([...amounts, amountCents])],
        forms: [...new Set([...(forms ?? ['']), form])],
      });
      try {
        const reply = await send();
        await finish();
        const isOwn = forms?.every((other) => other === form);
        if (reply?.replayed && !isOwn) throw new PaidBeforeError([amountCents], reply.paidAt ?? at);
        return reply;
      } catch (error) {
        if (error instanceof PaidBeforeError || isUnanswered(error)) throw error;
        if (readErrCode(error) !== WALLET_ERR.idempotencyMismatch) {
          // this try came to nothing, an earlier one may yet have been paid
          await keepOpenPayment({ ...payment, amounts, forms, at });
          throw error;
        }
        await finish();
        const { amount, paidAt } = fieldsOf(fieldsOf(error).data);
        const paid = positiveWholeOf(amount) ? [`${amount}`] : amounts;
        throw paid.length > 0 ? new PaidBeforeError(paid, positiveWholeOf(paidAt) ?? at) : error;
      }
    },
  };
}
