// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { useUserStore } from '@/store/useUserStore';
import { PaidBeforeError, paymentKeyFor, payRemembered } from './openPayments';

const lost = () => Promise.reject(new Error('Network Error'));
const refuse = (errCode: number) => () => Promise.reject({ errCode });

const pay = (send: () => Promise<unknown>, amountCents = '500') =>
  payRemembered({ kind: 'tr', addressee: 'ben', key: paymentKeyFor('tr', 'ben'), amountCents }, send).catch(
    (error) => error,
  );

beforeEach(async () => {
  useUserStore.setState(({ selfInfo }) => ({ selfInfo: { ...selfInfo, userID: 'alice' } }));
  await pay(async () => 'paid');
});

test('the key of a payment without an answer serves the next one to the same person, for a day', async () => {
  await pay(lost);
  const key = paymentKeyFor('tr', 'ben');
  expect(paymentKeyFor('tr', 'ben')).toBe(key);
  expect(paymentKeyFor('pk', 'ben')).not.toBe(key);
  expect(paymentKeyFor('tr', 'chen')).not.toBe(key);
  await pay(refuse(20214));
  await pay(refuse(1501));
  expect(paymentKeyFor('tr', 'ben')).toBe(key);
  vi.setSystemTime(Date.now() + 24 * 60 * 60_000 + 1);
  expect(paymentKeyFor('tr', 'ben')).not.toBe(key);
  vi.useRealTimers();
});

test.each([
  ['the payment', async () => 'paid'],
  ['its refusal', refuse(20201)],
])('%s ends the key', async (_, send) => {
  await pay(lost);
  const key = paymentKeyFor('tr', 'ben');
  await pay(send);
  expect(paymentKeyFor('tr', 'ben')).not.toBe(key);
});

test('another amount under a key that was used tells of the earlier payment', async () => {
  await pay(lost, '4000');
  expect(await pay(refuse(20217), '500')).toEqual(new PaidBeforeError(['4000']));
  expect(await pay(refuse(20217))).toEqual({ errCode: 20217 });
});

test('what two tabs paid at once is remembered for each', async () => {
  const keys = ['tr-one', 'tr-two'];
  const payWith = (key: string, send: () => Promise<unknown>) =>
    payRemembered({ kind: 'tr', addressee: 'ben', key, amountCents: '500' }, send).catch(() => {});
  await Promise.all(keys.map((key) => payWith(key, lost)));
  expect(paymentKeyFor('tr', 'ben')).toBe('tr-one');
  await payWith('tr-one', async () => 'paid');
  expect(paymentKeyFor('tr', 'ben')).toBe('tr-two');
  await payWith('tr-two', async () => 'paid');
});

test('a device that stores nothing still remembers as long as the page lives', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  await pay(lost);
  expect(paymentKeyFor('tr', 'ben')).toBe(paymentKeyFor('tr', 'ben'));
  vi.restoreAllMocks();
});

test('a full storage gives up what cards show to remember a payment', async () => {
  localStorage.setItem('vrel_packet_status_v1:alice', '{}');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new Error('full');
  });
  await pay(lost);
  expect(localStorage.getItem('vrel_packet_status_v1:alice')).toBeNull();
  expect(localStorage.getItem('vq.openPayments')).toContain(paymentKeyFor('tr', 'ben'));
  vi.restoreAllMocks();
});
