// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { acceptConfirm, cancelConfirm, showFormSheet } from '@/ui/feedback';
import { useFeedbackStore } from '@/ui/useFeedbackStore';
import { settleLostPayments } from './lostPayments';
import { keepOpenPayment, readOpenPayments } from './openPaymentStore';
import { findPayment, getWalletConfig } from './walletApi';

// Replaces the exports of walletApi with mocks, so each answer is set below. The store of open
// payments stays the real one.
vi.mock('./walletApi');

/**
 * Sorted, since the store orders by time and all three payments have the same one.
 */
const openKeys = async () => (await readOpenPayments()).map(({ key }) => key).sort();
const isTold = () => useFeedbackStore.getState().confirm !== null;

test('a lost payment is forgotten once the person has read that it was made', async () => {
  vi.mocked(getWalletConfig).mockResolvedValue({ currency: 'USD' });
  const payment = { slot: 's', forms: ['f'], at: Date.now() };
  await keepOpenPayment({ ...payment, key: 'tr-made', amounts: ['500'] });
  await keepOpenPayment({ ...payment, key: 'tr-on-its-way', amounts: ['700'] });
  // Never sent, so it has no amounts and is skipped. If it were asked about, `answer` would call
  // it paid and its key would be dropped too.
  await keepOpenPayment({ ...payment, key: 'tr-unused', amounts: [] });
  const made = { amountCents: 500, paidAt: Date.now() };
  const answer = async (key: string) => (key === 'tr-on-its-way' ? undefined : made);

  // The failed question ends that round inside `settleLostPayments`: it doesn't throw, and no key
  // is dropped.
  vi.mocked(findPayment).mockRejectedValue(new Error('Network Error'));
  await settleLostPayments();
  vi.mocked(findPayment).mockImplementation(answer);
  const form = showFormSheet({ ariaLabel: 'Transfer', content: null });
  await settleLostPayments();
  form.close();
  expect(isTold()).toBe(false);

  // Cancelling comes first because it keeps the key: the second round must find the same three
  // again, and only accepting removes `tr-made`.
  for (const close of [cancelConfirm, acceptConfirm]) {
    expect(await openKeys()).toEqual(['tr-made', 'tr-on-its-way', 'tr-unused']);
    const settled = settleLostPayments();
    await vi.waitFor(() => expect(isTold()).toBe(true));
    // `settled` waits for the answer to the dialog, so awaiting it before this call would never
    // end.
    void close();
    await settled;
  }
  expect(await openKeys()).toEqual(['tr-on-its-way', 'tr-unused']);
});
