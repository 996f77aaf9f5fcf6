/*
 * Runs describeBill over a table of bills, comparing just the fields named in each row, so the
 * view may hold more than a row lists.
 */
import { expect, test, vi } from 'vitest';
import { describeBill } from './billViews';
import type { Bill } from './walletApi';

// An amount that is no whole number, such as 0.5, shows as a dash.
test.each([
  ['withdraw_done', -5000, { amount: '$50.00', amountKey: 'uirWalletBillTransferredOut', tone: 'muted' }],
  ['transfer_in', 1200, { amount: '+$12.00', tone: 'income', balanceAfter: '$1.00' }],
  ['packet_send', -300, { amount: '-$3.00', tone: undefined }],
  ['packet_send', 0.5, { amount: '—', tone: undefined }],
  ['zombie_sweep', -1, { typeKey: 'uirWalletTxUnknown', amount: '-$0.01' }],
])('%s of %s', (type, amountCents, view) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const bill = { type, amountCents, balanceAfterCents: 100 } as Bill;
  expect(describeBill(bill, 'USD')).toMatchObject(view);
});
