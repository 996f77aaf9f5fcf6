// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { AmountField } from './AmountField';

vi.mock('./useTexts', () => ({ useTexts: () => (key: string) => key }));

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/** Key by key: gives the amount that counts, and what stands in the field. */
function typeAmount(text: string, decimals: number) {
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
  for (const key of text) fireEvent.input(input, { target: { value: input.value + key } });
  const isRefused = screen.queryByRole('alert') !== null;
  return [amount, input.value, isRefused];
}

test.each([
  ['1,5', '12,50', 2, '12.50', '12.50', false],
  ['1,5', '0,5', 8, '0.5', '0.5', false],
  ['1,5', '1.250', 2, '', '1.250', true],
  ['1.5', '12,50', 2, '', '12,50', true],
  ['1.5', ',5', 2, '', ',5', true],
  ['1,5', '.5', 2, '0.5', '0.5', false],
  ['1.5', '12.345', 2, '12.34', '12.34', false],
  ['1.5', '12.50', 0, '', '12.50', true],
] as const)('where numbers read %s, %s with %s decimals counts as "%s"', (own, text, decimals, ...expected) => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue(own);
  expect(typeAmount(text, decimals)).toEqual(expected);
});

test.each([
  ['$12.50', '12.50', '12.50', false],
  ['€12.50', '', '€12.50', true],
  ['USD 12.50', '', 'USD 12.50', true],
  ['12.505', '', '12.505', true],
])('"%s" that is pasted counts as "%s"', (text, ...expected) => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1.5');
  let amount = '';
  render(
    <AmountField
      symbol="$"
      decimals={2}
      onChange={(next) => {
        amount = next;
      }}
    />,
  );
  const input = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.input(input, { target: { value: text }, inputType: 'insertFromPaste' });
  expect([amount, input.value, screen.queryByRole('alert') !== null]).toEqual(expected);
});

test('what could not be read is mended by hand', () => {
  typeAmount('12,5', 2);
  const input = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.input(input, { target: { value: '12.5' } });
  expect([input.value, screen.queryByRole('alert')]).toEqual(['12.5', null]);
});
