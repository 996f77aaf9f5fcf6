import { expect, test } from 'vitest';
import { filterAmountInput } from './amountInput';
import {
  ceilDiv,
  checkWithdrawAmount,
  computeFee,
  formatCryptoAmount,
  formatMoney,
  moneyIssueText,
  parseCents,
  parseCryptoAmount,
  parseMoneyInput,
  toBigInt,
} from './money';

test('amounts are shown in their currency', () => {
  expect(formatMoney(123456n, 'USD')).toBe('$1,234.56');
  expect(formatMoney('-5', 'JPY')).toBe('-¥5');
  expect(formatMoney(0, 'CNY', { sign: true })).toBe('+¥0.00');
  expect(formatMoney('100', 'XXX')).toBe('$1.00');
  expect(formatMoney(1.5)).toBeUndefined();
  expect(formatCryptoAmount(150_000_000n, 'USDT')).toBe('1.5 USDT');
});

test.each([
  ['0.01', 'USD', '1'],
  [' 12. ', 'USD', '1200'],
  ['1.001', 'USD', undefined],
  ['1.5', 'JPY', undefined],
  ['-1', 'USD', undefined],
  ['1e5', 'USD', undefined],
  ['0', 'USD', undefined],
  ['9223372036854775807', 'JPY', '9223372036854775807'],
  ['9223372036854775808', 'JPY', undefined],
])('%j in %s is %j', (text, currency, amount) => {
  expect(parseMoneyInput(text, currency)).toBe(amount);
});

test('other readers', () => {
  expect(parseCryptoAmount('0.00000001')).toBe('1');
  expect(parseCryptoAmount('0.000000001')).toBeUndefined();
  expect(['', 'x', '1.234', '5.'].map((text) => parseCents(text, 2))).toEqual([
    { reason: 'empty' },
    { reason: 'format' },
    { reason: 'precision' },
    { cents: 500n },
  ]);
  expect([2 ** 53, 1.5, '+7', '1 2', null].map(toBigInt)).toEqual([undefined, undefined, 7n, undefined, undefined]);
});

test('fees, limits and their texts', () => {
  expect(computeFee(10_000, 25)).toEqual({ fee: '25', actual: '9975' });
  expect(computeFee(1, 25)).toEqual({ fee: '0', actual: '1' });
  expect(computeFee(1, -1)).toBeUndefined();
  expect(ceilDiv(7n, 2n)).toBe(4n);
  expect(checkWithdrawAmount(5, 10, 3)).toEqual({ issue: 'withdrawMin', limit: '10' });
  expect(checkWithdrawAmount(5, 1, 3)).toEqual({ issue: 'overBalance' });
  expect(checkWithdrawAmount(5, 1, 5)).toBeUndefined();
  expect(checkWithdrawAmount(5, 10, 5)).toBeUndefined();
  expect(moneyIssueText('transferMax', '5000', 'USD')).toEqual({
    key: 'uirTransferAmountMax',
    values: { v1: '$50.00' },
  });
  expect(moneyIssueText('packetCountMax', 100)).toEqual({ key: 'uirPacketCountMax', values: { v1: '100' } });
});

test.each([
  ['a third decimal', '1.25', '1.257', 2, 5, { value: '1.25', caret: 4, rejected: true }],
  ['a point while typing', '1', '1.', 2, 2, { value: '1.', caret: 2, rejected: false }],
  ['a point first', '', '.5', 2, 2, { value: '0.5', caret: 3, rejected: false }],
  ['leading zeros', '', '007', 2, 3, { value: '7', caret: 1, rejected: false }],
  ['a point without decimals', '1', '1.', 0, 2, { value: '1', caret: 1, rejected: true }],
  ['a ninth digit', '12345678', '123456789', 2, 9, { value: '12345678', caret: 8, rejected: true }],
  ['full-width signs', '', '１２。５', 2, 4, { value: '12.5', caret: 4, rejected: false }],
  ['nothing left', '5', '', 2, 0, { value: '', caret: 0, rejected: false }],
] as const)('typing an amount: %s', (_, previous, raw, decimals, caret, expected) => {
  expect(filterAmountInput(previous, raw, decimals, caret)).toEqual(expected);
});
