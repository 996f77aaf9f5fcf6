// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { MONEY_INT_DIGITS } from '@/format/amountInput';
import { CRYPTO_DECIMALS, currencyOf } from '@/format/currencies';
import { formatCryptoAmount, formatMoney, parseMoneyInput } from '@/format/money';
import { AmountField } from './AmountField';

// Texts come back as their keys, so the field renders without a language pack.
vi.mock('./useTexts', () => ({ useTexts: () => (key: string) => key }));

// A field left over from the last test would make getByRole find two text boxes and throw.
// Restoring the mocks gives Number.prototype its real toLocaleString back.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/** Key by key: gives the amount that counts, and what stands in the field. */
function typeAmount(text: string, decimals: number) {
  // Stays '' if onChange never runs, which is also the amount the field starts with.
  let amount = '';
  render(
    <AmountField
      decimals={decimals}
      onChange={(next) => {
        amount = next;
      }}
    />,
  );
  const input = screen.getByRole<HTMLInputElement>('textbox');
  // Each event adds one sign to what the field holds by then, not to the text typed so far, so
  // whatever the field has rewritten or dropped carries over to the next key.
  for (const key of text) fireEvent.input(input, { target: { value: input.value + key } });
  const isRefused = screen.queryByRole('alert') !== null;
  return [amount, input.value, isRefused];
}

// After the number format, the text and the decimals come the amount, the field's text and whether
// the alert shows. A surplus digit is merely dropped: "12.345" stops at 12.34 without an alert. A
// separator that does not fit withdraws the amount and leaves the text standing.
test.each([
  ['1,5', '12,50', 2, '12.50', '12.50', false],
  ['1,5', '0,5', 8, '0.5', '0.5', false],
  ['1,5', '1.250', 2, '', '1.250', true],
  ['1.5', '12,50', 2, '', '12,50', true],
  ['1.5', ',5', 2, '', ',5', true],
  ['1,5', '.5', 2, '0.5', '0.5', false],
  ['1.5', '12.345', 2, '12.34', '12.34', false],
  ['1.5', '12.50', 0, '', '12.50', true],
  ['1,5', '1,25', 0, '', '1,25', true],
] as const)('where numbers read %s, %s with %s decimals counts as "%s"', (own, text, decimals, ...expected) => {
  // Every number formatted through this method now reads as the given sample, which stands for the
  // device's own format. It must be set before the render, as the field filters its starting value
  // there.
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue(own);
  expect(typeAmount(text, decimals)).toEqual(expected);
});

/** Gives the amount that counts, and what stands in the field. */
function pasteAmount(text: string, field: { symbol?: string; unit?: string; decimals: number }) {
  let amount = '';
  render(
    <AmountField
      {...field}
      intDigits={MONEY_INT_DIGITS}
      onChange={(next) => {
        amount = next;
      }}
    />,
  );
  const input = screen.getByRole<HTMLInputElement>('textbox');
  // The whole text arrives in one event, and the inputType is what tells the field that it was
  // pasted.
  fireEvent.input(input, { target: { value: text }, inputType: 'insertFromPaste' });
  return [amount, input.value, screen.queryByRole('alert') !== null];
}

// Pasted text is taken whole or not at all: "12.505" is refused, where typing would have stopped
// at 12.50. Only the field's own symbol may stand in front, and a space only where it groups
// thousands, as in "1 250" but not "5 10".
test.each([
  ['$12.50', '12.50', '12.50', false],
  ['€12.50', '', '€12.50', true],
  ['HK$12.50', '', 'HK$12.50', true],
  ['USD 12.50', '', 'USD 12.50', true],
  ['12.505', '', '12.505', true],
  ['12$50', '', '12$50', true],
  ['1,25', '', '1,25', true],
  ['1,250', '', '1,250', true],
  ['12,59.85', '', '12,59.85', true],
  ['-$5.00', '', '-$5.00', true],
  ['1 250', '1250', '1250', false],
  ['5 10', '', '5 10', true],
])('"%s" that is pasted counts as "%s"', (text, ...expected) => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1.5');
  expect(pasteAmount(text, { symbol: '$', decimals: 2 })).toEqual(expected);
});

test.each(['1.5', '1,5'])('where numbers read %s, every amount that the app writes can be pasted', (own) => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue(own);
  for (const code of ['USD', 'HKD', 'JPY', 'IDR']) {
    // One amount below a single unit and two large enough for grouping signs. Each is written by
    // the app, pasted, and must parse back to the same cents.
    for (const cents of [5, 125985, 1234567890]) {
      const text = formatMoney(cents, code) ?? '';
      const [amount] = pasteAmount(text, currencyOf(code));
      // The text stands on both sides so that a failure shows which amount was pasted.
      expect([text, parseMoneyInput(`${amount}`, code)]).toEqual([text, `${cents}`]);
      // Many fields are rendered within one test, and the next pasteAmount must find only its own.
      cleanup();
    }
  }
  const coins = formatCryptoAmount(2_550_000_000, 'USDT') ?? '';
  expect(pasteAmount(coins, { unit: 'USDT', decimals: CRYPTO_DECIMALS })).toEqual(['25.5', '25.5', false]);
});

// Covers both ways into the refused state, by key and by paste, and the way out of each.
test('what could not be read is mended by hand', () => {
  typeAmount('12,5', 2);
  const input = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.input(input, { target: { value: '12.5' } });
  expect([input.value, screen.queryByRole('alert')]).toEqual(['12.5', null]);

  fireEvent.input(input, { target: { value: 'USD 12.50' }, inputType: 'insertFromPaste' });
  // Deletes the letters one by one from the front. The texts in between cannot be read either and
  // must stay in place, or the user could never get to the end; at " 12.50" the space is dropped
  // and the amount counts.
  for (const value of ['SD 12.50', 'D 12.50', ' 12.50']) fireEvent.input(input, { target: { value } });
  expect([input.value, screen.queryByRole('alert')]).toEqual(['12.50', null]);
});
