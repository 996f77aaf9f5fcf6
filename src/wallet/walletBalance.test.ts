// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { handleBusinessSignal } from '@/im/session/businessSignals';
import { queries } from '@/store/queries';
import { getWalletBalance } from './walletApi';
import { askAvailableCents, useWalletBalance } from './walletData';

vi.mock('./walletApi');
vi.spyOn(console, 'warn').mockReturnValue();

const tellOfPayment = () => handleBusinessSignal({ key: 'vrel.wallet.changed', data: { kind: 'balance' } });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  queries.clear();
});

test('many payments within a second end with the last balance, and not with "too many requests"', async () => {
  const server = { availableCents: 0, frozenCents: 0 };
  let asked = 0;
  vi.mocked(getWalletBalance).mockImplementation(async () => {
    asked += 1;
    setTimeout(() => (asked -= 1), 1000);
    if (asked > 5) throw { errCode: 20214 };
    return { ...server };
  });
  const { result } = renderHook(useWalletBalance);
  for (let payment = 1; payment <= 40; payment += 1) {
    server.availableCents = payment;
    tellOfPayment();
    await act(() => vi.advanceTimersByTimeAsync(20));
  }
  await act(() => vi.advanceTimersByTimeAsync(3000));
  expect(result.current).toMatchObject({ balance: { available: 40 }, errorKey: undefined });
});

test('a balance from before a payment is no answer, however late it comes', async () => {
  const answers: ((cents: number) => void)[] = [];
  vi.mocked(getWalletBalance).mockImplementation(
    () => new Promise((resolve) => answers.push((availableCents) => resolve({ availableCents, frozenCents: 0 }))),
  );
  const before = askAvailableCents();
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  tellOfPayment();
  const after = askAvailableCents();
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]?.(500);
  answers[0]?.(900);
  expect(await Promise.all([before, after])).toEqual([500, 500]);
});
