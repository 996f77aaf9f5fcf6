// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import DepositPayPage from './DepositPayPage';
import { DEPOSIT_STATUS, type DepositOrder } from './depositOrders';
import { getDepositOrderDetail } from './walletApi';

vi.mock('./walletApi');
// nothing has a size here
vi.mock('@/ui/useOpticalCenter', () => ({ useOpticalCenter: () => {} }));
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

test.each([
  ['under review', DEPOSIT_STATUS.pending, 'deposit-result', 'uirDepositSubmittedTitle'],
  ['credited', DEPOSIT_STATUS.credited, 'deposit-result', 'uirDepositStatusCredited'],
  ['not approved', DEPOSIT_STATUS.rejected, 'deposit-result', 'uirDepositStatusRejected'],
  ['never paid', DEPOSIT_STATUS.awaitingPayment, 'deposit-pay-closed', 'uirDepositPayClosed'],
])('an order that is %s', async (_, status, place, title) => {
  const order = { status, coin: 'USDT', network: 'SOL', amountUnits: 1, orderNo: 'DP1' } as DepositOrder;
  vi.mocked(getDepositOrderDetail).mockResolvedValue({ order });
  render(<DepositPayPage />);
  expect((await screen.findByTestId(place)).textContent).toContain(title);
});
