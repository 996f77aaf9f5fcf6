// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PinSheet } from './PinSheet';
import { verifyPayPwd } from './walletApi';

vi.mock('./walletApi');
vi.mock('@/i18n/i18n', async (actual) => ({
  ...(await actual<object>()),
  tMobile: (key: string, values?: object) => [key, ...Object.values(values ?? {})].join(' '),
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a locked PIN counts the time down and can be entered again after it', async () => {
  const status = { isSet: true, locked: true, retryAfterSec: 12 };
  const binding = { scene: 'transfer', idempotencyKey: 'k', toUserID: 'ben', amountCents: 500 } as const;
  const spec = { binding, title: 'Transfer', amountText: '$5.00' };
  const onSettle = vi.fn();
  render(<PinSheet spec={spec} status={status} loading={Promise.resolve(status)} onSettle={onSettle} />);
  const enterPin = () => {
    for (const digit of '271828') fireEvent.click(screen.getByTestId(`paypwd-key-${digit}`));
  };
  const message = () => screen.getByTestId('paypwd-error').textContent;
  /** whether a screen reader reads aloud what changes */
  const isAnnounced = () => screen.getByTestId('paypwd-error').getAttribute('aria-live') !== 'off';

  expect(message()).toBe('payPwdLockedFor 12 seconds');
  expect(isAnnounced()).toBe(true);
  enterPin();
  act(() => void vi.advanceTimersByTime(999));
  expect(isAnnounced()).toBe(false);
  act(() => void vi.advanceTimersByTime(2001));
  expect(message()).toBe('payPwdLockedFor 9 seconds');
  act(() => void vi.advanceTimersByTime(9000));
  expect(message()).toBe('');
  expect(isAnnounced()).toBe(true);
  expect(verifyPayPwd).not.toHaveBeenCalled();

  vi.mocked(verifyPayPwd).mockResolvedValue({ payTicket: 'ticket' });
  enterPin();
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(onSettle).toHaveBeenCalledWith({ outcome: 'ticket', ticket: 'ticket' });
});
