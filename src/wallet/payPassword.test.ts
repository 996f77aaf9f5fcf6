/*
 * Covers the rule for weak PINs, the sorting of server errors into failure kinds, and the retry
 * around a payment ticket, with plain functions in place of the PIN sheet and the payment.
 */
import { expect, test, vi } from 'vitest';
import { payCancelled, runWithPayTicket } from './payAuthorized';
import { classifyPayError } from './payPassword';
import { isWeakPin } from './pinRules';

// In 789012 the step from 9 to 0 is -9 while the others are 1, so it is no steady run.
test.each([
  ['000000', true],
  ['345678', true],
  ['987654', true],
  ['789012', false],
  ['121212', false],
  ['12345', false],
])('%s is easily guessed: %s', (pin, expected) => {
  expect(isWeakPin(pin)).toBe(expected);
});

// A code counts the same as text or number, and data that is no object leaves the extra fact
// undefined.
test.each([
  [
    { errCode: '20249', data: { remainingAttempts: 2 } },
    { kind: 'incorrect', remaining: 2 },
  ],
  [
    { errCode: 20249, data: 'x' },
    { kind: 'incorrect', remaining: undefined },
  ],
  [
    { errCode: 21503, data: { allowedAt: 5 } },
    { kind: 'fresh', allowedAt: 5 },
  ],
  [new Error('Network Error'), { kind: 'other' }],
])('%o is told apart', (error, expected) => {
  expect(classifyPayError(error)).toEqual(expected);
});

test('a ticket that no longer holds is asked for once more, and only once', async () => {
  const tickets = vi.fn(async () => 'ticket');
  const refuse = async () => Promise.reject({ errCode: 20251 });
  await expect(runWithPayTicket(tickets, refuse)).rejects.toEqual({ errCode: 20251 });
  expect(tickets).toHaveBeenCalledTimes(2);
  const pay = vi.fn(async () => 'paid');
  expect(await runWithPayTicket(async () => null, pay)).toBe(payCancelled);
  expect(pay).not.toHaveBeenCalled();
});
