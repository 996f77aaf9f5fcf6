// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { handleBusinessSignal } from '@/im/session/businessSignals';
import DepositPayPage from './DepositPayPage';
import { DEPOSIT_STATUS, type DepositOrder } from './depositOrders';
import { getDepositChannels, getDepositOrderDetail } from './walletApi';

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

const FACTS = { coin: 'USDT', network: 'SOL', amountUnits: 1, orderNo: 'DP1' } as DepositOrder;

test.each([
  ['under review', DEPOSIT_STATUS.pending, 'deposit-result', 'uirDepositSubmittedTitle'],
  ['credited', DEPOSIT_STATUS.credited, 'deposit-result', 'uirDepositStatusCredited'],
  ['not approved', DEPOSIT_STATUS.rejected, 'deposit-result', 'uirDepositStatusRejected'],
  ['never paid', DEPOSIT_STATUS.awaitingPayment, 'deposit-pay-closed', 'uirDepositPayClosed'],
])('an order that is %s', async (_, status, place, title) => {
  vi.mocked(getDepositOrderDetail).mockResolvedValue({ order: { ...FACTS, status } });
  render(<DepositPayPage />);
  expect((await screen.findByTestId(place)).textContent).toContain(title);
});

describe('whoever reads how to pay learns that the hash was handed in on another device', () => {
  const later = Date.now() + 3_600_000;
  const unpaid = {
    ...FACTS,
    channelID: 'usdt-sol',
    status: DEPOSIT_STATUS.awaitingPayment,
    payDeadlineAt: later,
    submitDeadlineAt: later,
  };
  const handedIn = { ...unpaid, status: DEPOSIT_STATUS.pending };

  beforeEach(() => {
    vi.mocked(getDepositChannels).mockResolvedValue({ list: [{ channelID: 'usdt-sol', address: 'TEST-address' }] });
  });

  test('by a signal', async () => {
    vi.mocked(getDepositOrderDetail).mockResolvedValue({ order: unpaid });
    render(<DepositPayPage />);
    await screen.findByTestId('deposit-pay');
    vi.mocked(getDepositOrderDetail).mockResolvedValue({ order: handedIn });
    handleBusinessSignal({ key: 'vrel.wallet.changed', data: { kind: 'deposit' } });
    expect(await screen.findByTestId('deposit-result')).toBeTruthy();
  });

  test('also if the signal came while the page was loading', async () => {
    vi.mocked(getDepositOrderDetail).mockResolvedValueOnce({ order: unpaid }).mockResolvedValue({ order: handedIn });
    render(<DepositPayPage />);
    expect(await screen.findByTestId('deposit-result')).toBeTruthy();
  });
});
