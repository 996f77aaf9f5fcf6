/*
 * Checks the rules for deposit orders with fixed times instead of the real clock, then the handing
 * in of a hash against a mocked walletApi and the real query cache.
 */
import { expect, test, vi } from 'vitest';
import { queries } from '@/store/queries';
import {
  byOwnClock,
  type DepositOrder,
  depositOrderPhase,
  depositPayWindow,
  isValidTxHash,
  submitDepositHash,
  toDepositUnitsNumber,
} from './depositOrders';
import { submitDepositTx } from './walletApi';

vi.mock('./walletApi');

/**
 * Status 4 is awaitingPayment: paying ends after 100, naming the payment after 200.
 */
const awaiting = { status: 4, payDeadlineAt: 100, submitDeadlineAt: 200 } as DepositOrder;

// A deadline still counts at its very moment: 100 is in time, 101 is late. Missing deadlines are
// taken as 0, so such an order has expired at 1.
test.each([
  ['in time', awaiting, 100, 'awaitingPayment', 'paying'],
  ['after the time to pay', awaiting, 101, 'awaitingPayment', 'late'],
  ['after everything', awaiting, 201, 'expired', 'closed'],
  ['without deadlines', { status: 4 } as DepositOrder, 1, 'expired', 'closed'],
  ['credited', { ...awaiting, status: 2 }, 1, 'credited', 'closed'],
  ['of an unknown status', { ...awaiting, status: 9 }, 1, 'pending', 'closed'],
])('an order %s', (_, order, now, phase, window) => {
  expect([depositOrderPhase(order, now), depositPayWindow(order, now)]).toEqual([phase, window]);
});

test('deadlines follow the clock of the device, where there are any', () => {
  // The device is 1000 ahead of the server, so 100 becomes 1100.
  expect(byOwnClock(awaiting, 5000, 6000)).toMatchObject({ payDeadlineAt: 1100, submitDeadlineAt: 1200 });
  expect(byOwnClock({ ...awaiting, payDeadlineAt: 0 }, 5000, 6000).payDeadlineAt).toBe(0);
  expect(byOwnClock(awaiting, undefined, 6000)).toEqual(awaiting);
});

test('amounts that a number cannot hold are never sent', () => {
  expect(toDepositUnitsNumber('9007199254740991')).toBe(Number.MAX_SAFE_INTEGER);
  // The first is one above the largest safe integer; a leading zero is refused as well.
  for (const text of ['9007199254740992', '0', '012', '']) expect(() => toDepositUnitsNumber(text)).toThrow();
});

test('a hash counts without the blanks around it', () => {
  expect([` ${'a'.repeat(128)} `, 'a'.repeat(129), '  '].map(isValidTxHash)).toEqual([true, false, false]);
});

test('the history is out of date once a hash was handed in, also when no answer came', async () => {
  const history = ['wallet', 'deposit-orders'];
  // The entry has to exist first, as only a cached query has a state that can be marked
  // invalidated.
  queries.setQueryData(history, 'awaiting payment');
  vi.mocked(submitDepositTx).mockRejectedValue(new Error('Network Error'));
  await expect(submitDepositHash({ orderID: 'o', txHash: 'h' })).rejects.toThrow('Network Error');
  expect(queries.getQueryState(history)?.isInvalidated).toBe(true);
});
