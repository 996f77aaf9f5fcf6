/*
 * Feeds parseFinanceCard custom messages built from plain payloads, and checks both the fields it
 * reads and those it refuses.
 */
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { parseFinanceCard } from './financeCard';

const money = (payload: object) =>
  ({ contentType: 110, customElem: { data: JSON.stringify(payload) } }) as unknown as ImMessage;

/**
 * The blessing loses its outer blanks, and 1.5 is dropped as no integer. toEqual ignores keys that
 * are undefined, so the expected packet leaves them out.
 */
const fields = { packetID: 'p1', blessing: '  For the soup ', expireAt: 1.5, scene: '' };
const packet = { kind: 'packet', packetID: 'p1', blessing: 'For the soup' };

test.each([
  ['a packet in its envelope', { customType: 930, data: fields }, packet],
  ['a packet without one', { customType: 930, ...fields }, packet],
  [
    'a transfer of no number',
    { customType: 931, data: { transferID: 't1', amountCents: '4000', remark: 3 } },
    { kind: 'transfer', transferID: 't1', amountCents: 0, remark: '' },
  ],
  ['a die', { customType: 901, data: fields }, undefined],
])('%s', (_, payload, expected) => {
  expect(parseFinanceCard(money(payload))).toEqual(expected);
});
