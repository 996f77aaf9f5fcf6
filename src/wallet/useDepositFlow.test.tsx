// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { showConfirm } from '@/ui/feedback';
import { useDepositFlow } from './useDepositFlow';
import { createDepositOrder, getDepositQuote } from './walletApi';

vi.mock('./walletApi');
vi.mock('@/ui/feedback', () => ({ showConfirm: vi.fn(async () => true) }));

type Placed = Awaited<ReturnType<typeof createDepositOrder>>;

beforeEach(() => {
  // Forgets the calls but keeps implementations, so showConfirm goes on answering yes by default.
  vi.clearAllMocks();
  // The quote ID names its network, which lets a test see whose rate an order carried.
  vi.mocked(getDepositQuote).mockImplementation(async (wanted) => ({
    ...wanted,
    quoteID: `rate on ${wanted.network}`,
  }));
});

/** A form in which 1.5 USDT were typed, with Solana chosen. */
function openForm() {
  const onOrder = vi.fn();
  const formFor = (network: string, isReady = true) => ({
    channel: { channelID: network, coin: 'USDT', network, address: `to ${network}`, minUnits: 1, maxUnits: 0 },
    input: { coin: 'USDT', network, amountUnits: '150000000', isReady },
    refetchChannels: () => {},
    onOrder,
  });
  // The hook ignores the input of its first render. Starting unready and rendering again with
  // isReady true is what makes it see a change and ask for a quote.
  const { result, rerender } = renderHook(useDepositFlow, { initialProps: formFor('SOL', false) });
  rerender(formFor('SOL'));
  return { result, onOrder, choose: (network: string) => rerender(formFor(network)) };
}

test('what was confirmed is ordered and paid, also when another network is chosen before the answer', async () => {
  const { result, onOrder, choose } = openForm();
  const order = { orderID: 'first' } as Placed;
  vi.mocked(createDepositOrder)
    .mockImplementationOnce(async () => {
      // The choice moves while the first order is on its way, so the second try runs with a form
      // that says TRC20.
      choose('TRC20');
      throw { errCode: 20231 };
    })
    .mockImplementationOnce(async () => {
      choose('ERC20');
      return order;
    });
  act(() => result.current.create());
  await waitFor(() => expect(onOrder).toHaveBeenCalledExactlyOnceWith(order, 'to SOL'));
  // Both tries keep the confirmed SOL channel. The second has an empty quote ID because the quote
  // at hand is no longer one for SOL.
  expect(vi.mocked(createDepositOrder).mock.calls.map(([order]) => [order.channelID, order.quoteID])).toEqual([
    ['SOL', 'rate on SOL'],
    ['SOL', ''],
  ]);
});

test('a tap is seen to be taken while the estimate loads, and the question is about what is chosen by then', async () => {
  // The first quote never answers; choosing TRC20 asks for another, and that one ends the wait.
  vi.mocked(getDepositQuote).mockReturnValueOnce(new Promise(() => {}));
  vi.mocked(showConfirm).mockResolvedValueOnce(false);
  const { result, choose } = openForm();
  expect(result.current.busy).toBe(false);
  act(() => result.current.create());
  expect(result.current.busy).toBe(true);
  choose('TRC20');
  await waitFor(() => expect(showConfirm).toHaveBeenCalled());
  const content = vi.mocked(showConfirm).mock.lastCall?.[0].content as ReactElement<{ rows: { value: string }[] }>;
  // "to TRC20" has 8 characters, so it is shown uncut. The amount and estimate rows are not
  // compared here.
  expect(content.props.rows.map(({ value }) => value)).toEqual(expect.arrayContaining(['USDT · TRC20', 'to TRC20']));
  await waitFor(() => expect(result.current.busy).toBe(false));
  expect(createDepositOrder).not.toHaveBeenCalled();
});
