import { expect, test } from 'vitest';
import { isWalletUnavailable, walletErrorField, walletErrorKey } from './walletErrors';

test.each([
  ['a code as text', { errCode: '20201' }, 'errCodeInsufficientBalance'],
  ['a code without a text', { errCode: 20240 }, 'operationFailed'],
  ['a broken server', { errCode: 503 }, 'errCodeServerBusy'],
  ['no answer', new Error('timeout of 25000ms exceeded'), 'networkNotStable'],
  ['a refusal that mentions a timeout', { errCode: 20251, message: 'timeout' }, 'errCodeWalletPayTicketInvalid'],
])('%s', (_, error, key) => {
  expect(walletErrorKey(error)).toBe(key);
});

test('a wallet that is switched off is told from one that fails', () => {
  expect([20200, 20202, 20203].map((errCode) => isWalletUnavailable({ errCode }))).toEqual([true, true, false]);
});

test.each([
  [{ data: { max: '5' } }, 5],
  [{ data: { max: ' ' }, errDlt: '{"max":7}' }, 7],
  [{ data: { max: 7.9 } }, 7],
  [{ errDlt: 'not JSON' }, undefined],
])('%o holds the limit %s', (error, limit) => {
  expect(walletErrorField(error, 'max')).toBe(limit);
});
