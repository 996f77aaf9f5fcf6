// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useUserStore } from '@/store/useUserStore';
import { createPaymentForm, PaidBeforeError, type PaymentForm } from './openPayments';

/* This browser has no database: what is kept of payments goes to local storage. */

const signIn = (userID: string) => useUserStore.setState(({ selfInfo }) => ({ selfInfo: { ...selfInfo, userID } }));

/** What the server has paid, in order; each key pays once. */
let paid: { key: string; amountCents: string; at: number }[];

beforeEach(() => {
  paid = [];
  localStorage.clear();
  signIn('alice');
});
// Takes the spy off `setItem` and gives back the real clock, which one test moves by a day.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/**
 * With both lost lines the form sees the same network error. Only `answer lost` has been paid by
 * then.
 */
type Line = 'good' | 'request lost' | 'answer lost';

/**
 * Pays as a form would, against a server that remembers keys. Errors are returned and not thrown,
 * so a test can compare them like any result.
 */
async function payWith(form: PaymentForm, amountCents: string, line: Line = 'good'): Promise<unknown> {
  const key = await form.takeKey();
  const send = async () => {
    // Looked up before the new entry is added; otherwise a first payment would find itself and be
    // answered as a replay.
    const before = paid.find((payment) => payment.key === key);
    if (!before && line !== 'request lost') paid.push({ key, amountCents, at: Date.now() });
    if (line !== 'good') throw new Error('Network Error');
    // One key with two amounts is refused, and the error carries what was paid, from which `pay`
    // builds its `PaidBeforeError`.
    if (before && before.amountCents !== amountCents) {
      throw { errCode: 20217, data: { amount: Number(before.amountCents), paidAt: before.at } };
    }
    return before ? { replayed: true, paidAt: before.at } : { replayed: false };
  };
  return form.pay(amountCents, send).catch((error) => error);
}

/**
 * Every call makes a new form, as if the person had begun again; its key is fetched at first use.
 */
const toBen = () => createPaymentForm('tr', 'ben');
const amounts = () => paid.map(({ amountCents }) => amountCents);

test('a second try in the same form is answered as the first', async () => {
  const form = toBen();
  await payWith(form, '1250', 'answer lost');
  // The kept entry names this form alone, so the replay is its own and is returned instead of
  // thrown.
  expect(await payWith(form, '1250')).toMatchObject({ replayed: true });
  expect(amounts()).toEqual(['1250']);
});

test('the same amount wanted once more is paid, after the person has read of the first payment', async () => {
  await payWith(toBen(), '1250', 'answer lost');
  const form = toBen();
  // The new form gets the key left open by the first, whose id is in `forms`, so the replay is
  // another's and is thrown. That also drops the key, and the next try pays under a new one.
  expect(await payWith(form, '1250')).toEqual(new PaidBeforeError(['1250'], paid[0]?.at ?? 0));
  expect(amounts()).toEqual(['1250']);
  expect(await payWith(form, '1250')).toEqual({ replayed: false });
  expect(amounts()).toEqual(['1250', '1250']);
});

test('of several amounts that were tried only the one that was paid is named', async () => {
  const form = toBen();
  await payWith(form, '4000', 'request lost');
  await payWith(form, '500', 'answer lost');
  // Two amounts are open under the key, 4000 and 500. The server's error names 500, and that takes
  // precedence over the list.
  expect(await payWith(form, '700')).toMatchObject({ amounts: ['500'] });
  expect(await payWith(form, '700')).toEqual({ replayed: false });
  expect(amounts()).toEqual(['500', '700']);
});

test('of two tabs that ask for the PIN at once only one pays, and the other is told', async () => {
  const [one, other] = [toBen(), toBen()];
  // The first call stores the key, so the second finds it in the same slot.
  expect(await one.takeKey()).toBe(await other.takeKey());
  expect(await payWith(one, '500')).toEqual({ replayed: false });
  // The first form's success has dropped the entry, but this form still holds the key. With no
  // entry there are no `forms`, and the replay counts as another's.
  expect(await payWith(other, '500')).toBeInstanceOf(PaidBeforeError);
  expect(amounts()).toEqual(['500']);
});

test('a refusal leaves open what became of the try before it', async () => {
  await payWith(toBen(), '500', 'answer lost');
  const form = toBen();
  await form.takeKey();
  // A refusal doesn't end the key: the entry goes on naming the first form and its amount, so the
  // next try still meets the earlier payment.
  await form.pay('500', () => Promise.reject({ errCode: 20201 })).catch(() => {});
  expect(await payWith(form, '500')).toBeInstanceOf(PaidBeforeError);
});

test('a payment that was repeated on its way, as browsers do, is no earlier one', async () => {
  const form = toBen();
  // `takeKey` stored an empty `forms`, so no other form has asked and the replay can only be this
  // one's.
  expect(await form.pay('500', async () => ({ replayed: true }))).toEqual({ replayed: true });
});

test('a key belongs to one user, one kind of payment and one addressee, for a day', async () => {
  // Needs a new form each time, since a form fixes its user when it is made and holds on to its
  // key.
  const keyOf = (...of: Parameters<typeof createPaymentForm>) => createPaymentForm(...of).takeKey();
  await payWith(toBen(), '500', 'answer lost');
  const key = await keyOf('tr', 'ben');
  expect([await keyOf('pk', 'ben'), await keyOf('tr', 'chen')]).not.toContain(key);
  signIn('dana');
  expect(await keyOf('tr', 'ben')).not.toBe(key);
  signIn('alice');
  expect(await keyOf('tr', 'ben')).toBe(key);
  // One millisecond past the day. Only the date moves, timers stay real.
  vi.setSystemTime(Date.now() + 24 * 60 * 60_000 + 1);
  expect(await keyOf('tr', 'ben')).not.toBe(key);
});

test('what an earlier release has kept of a withdrawal counts for every address', async () => {
  // Has neither `slot` nor `forms`. The slot is worked out from the names, leaving out the address
  // for a withdrawal, so the form below finds it without giving one.
  const old = { userID: 'alice', kind: 'wd', addressee: 'address-1', key: 'wd-old', amounts: ['5000'], at: Date.now() };
  localStorage.setItem('vq.openPayments', JSON.stringify([old]));
  const form = createPaymentForm('wd');
  expect(await form.takeKey()).toBe('wd-old');
  // Missing `forms` can't show that the replay is this form's own, so it is thrown. The reply has
  // no time, so that of the old entry is used.
  expect(await form.pay('5000', async () => ({ replayed: true })).catch((error) => error)).toEqual(
    new PaidBeforeError(['5000'], old.at),
  );
});

const CARD_STATES = 'vrel_packet_status_v1:alice';

// `isFull` is asked at every write. In the second case it turns false once `storeList` has removed
// the card states, and its second write succeeds.
test.each([
  ['a browser that stores nothing', () => true],
  ['a full storage, which gives up what cards show,', () => localStorage.getItem(CARD_STATES) !== null],
])('%s still remembers a payment', async (_, isFull) => {
  // Has to be written before the spy is set, which would refuse it.
  localStorage.setItem(CARD_STATES, '{}');
  const write = Storage.prototype.setItem;
  // A plain function, not an arrow, because the real `setItem` must be applied to the storage it
  // was called on.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, ...entry) {
    if (isFull()) throw new Error('full');
    write.apply(this, entry);
  });
  await payWith(toBen(), '500', 'answer lost');
  expect(await payWith(toBen(), '500')).toBeInstanceOf(PaidBeforeError);
});
