/*
 * Pins the order in which `errorTextKey` decides: network failures first, then the caller's
 * tables, then the range of server faults, and last the fallback.
 */
import { expect, test } from 'vitest';
import { errorTextKey } from './errorText';

/**
 * 503 also lies in the range 500 to 599, so its row proves that a table entry wins over the
 * general busy text.
 */
const table = { 20001: 'wrongPassword', 503: 'maintenance' };

// Code 0 comes with the message 'timeout' on purpose: a readable code, even 0, rules out the
// network text.
test.each([
  ['a code of the table', { errCode: 20001 }, 'wrongPassword'],
  ['a code written as text', { errCode: '20001' }, 'wrongPassword'],
  ['a server fault', { errCode: '500' }, 'errCodeServerBusy'],
  ['a server fault that the table knows', { errCode: 503 }, 'maintenance'],
  ['a code nobody knows', { errCode: 600 }, 'fallback'],
  ['code 0', { errCode: 0, message: 'timeout' }, 'fallback'],
  ['a code that is no number', { errCode: '2a', message: 'no' }, 'fallback'],
  ['a time-out', new Error('TIMEOUT of 25000ms exceeded'), 'networkNotStable'],
  ['no network', new Error('Network Error'), 'networkNotStable'],
  ['an IM core without a connection', { errCode: 90004 }, 'networkNotStable'],
  ['another error', new Error('boom'), 'fallback'],
  ['nothing', undefined, 'fallback'],
])('%s', (_, error, expected) => {
  expect(errorTextKey(error, table, { fallback: 'fallback' })).toBe(expected);
});

test("the caller's own table comes first", () => {
  expect(errorTextKey({ errCode: 20001 }, table, { extra: { 20001: 'mine' } })).toBe('mine');
});
