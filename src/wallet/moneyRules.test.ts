/*
 * Checks the two halves of sending money: `validateMoneyAmount`, which judges what is typed, and
 * `buildPayBinding`, which turns a submission into the payment the PIN is bound to. The tables
 * start from a valid group packet or transfer and change only the fields that a case is about.
 * Amounts are typed in whole units, limits are in cents and come back as text.
 */
import { expect, test } from 'vitest';
import { buildPayBinding, validateMoneyAmount } from './moneyRules';
import type { WalletConfig } from './walletApi';

/**
 * `as const` keeps `mode` and `scene` as literals; widened to string they would not fit the
 * entry's type.
 */
const group = {
  mode: 'packet',
  scene: 'group',
  config: null,
  balanceCents: undefined,
  count: '3',
  decimals: 2,
} as const;
const transfer = { ...group, mode: 'transfer', scene: 'single', count: '' } as const;
const limits = (config: WalletConfig) => ({ ...group, config });

// Worked cases: 1.00 is 100 cents, less than 3 shares of 50. 500 for two is 25000 each, above
// 20000. With both limits at 9 the share check is skipped, so 10 cents fail on the total. '00'
// loses its zeros and counts as 0. Sixteen digits are too long to be read as a count, yet still
// exceed the most allowed. An empty amount or count gives no error, but can't be sent either.
test.each([
  ['too many decimals', { ...transfer, amount: '0.001' }, 'invalid', null],
  ['nothing', { ...transfer, amount: '0' }, 'transferMin', '1'],
  ['no amount yet', { ...transfer, amount: '' }, null, null],
  ['a share below the minimum', { ...limits({ packetMinCents: 50 }), amount: '1.00' }, 'packetMinShare', '50'],
  [
    'a share above the maximum',
    { ...limits({ packetMaxSingleCents: 20_000 }), amount: '500', count: '2' },
    'packetSingleMax',
    '20000',
  ],
  [
    'one limit for both',
    { ...limits({ packetMaxSingleCents: 9, packetMaxTotalCents: 9 }), amount: '0.10' },
    'packetTotalMax',
    '9',
  ],
  ['no packets', { ...group, amount: '1', count: '00' }, 'packetCountMin', null],
  [
    'an endless count',
    { ...limits({ packetMaxCount: 100 }), amount: '1', count: '1234567890123456' },
    'packetCountMax',
    '100',
  ],
  ['no count yet', { ...group, amount: '1', count: '' }, null, null],
  ['more than there is', { ...transfer, amount: '5.01', balanceCents: 500 }, 'overBalance', null],
] as const)('%s cannot be sent', (_, entry, error, limit) => {
  expect(validateMoneyAmount(entry)).toMatchObject({ error, limit, canSubmit: false });
});

// 50000 cents for three are 16667 each, rounded up, so below 20000. An unknown balance refuses
// nothing, and spending exactly the balance is allowed.
test.each([
  ['shares within the limit', { ...limits({ packetMaxSingleCents: 20_000 }), amount: '500' }],
  ['an unknown balance', { ...transfer, amount: '12.5' }],
  ['all that there is', { ...transfer, amount: '5', balanceCents: 500 }],
])('%s can be sent', (_, entry) => {
  expect(validateMoneyAmount(entry)).toMatchObject({ error: null, canSubmit: true });
});

test('what the PIN is entered for names one receiver', () => {
  const submission = { currency: 'USD', amountCents: '500', count: 4, text: '', type: 'lucky' } as const;
  const peer = { userID: 'ben', nickname: 'Ben', faceURL: '' };
  // In a chat of two the submitted `lucky` and 4 are overruled by one equal share, and the text
  // '500' becomes a number.
  expect(buildPayBinding({ mode: 'packet', scene: 'single', peer }, 'k', submission)).toEqual({
    scene: 'packet',
    idempotencyKey: 'k',
    toUserID: 'ben',
    type: 'equal',
    count: 1,
    totalCents: 500,
  });
  expect(buildPayBinding({ mode: 'packet', scene: 'group', groupID: 'g' }, 'k', submission)).toMatchObject({
    groupID: 'g',
    type: 'lucky',
    count: 4,
  });
});
