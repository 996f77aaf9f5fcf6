import { clamp } from '@/base/numbers';
import { plainTyped } from './typed';

/** Most integer digits of an amount, unless a field says otherwise. */
export const AMOUNT_INT_DIGITS = 8;
/** Of money: whole wallets in the smallest currencies, and still a safe number of hundredths. */
export const MONEY_INT_DIGITS = 13;

/** What this device puts before the fraction, and its keyboard has for amounts. */
const hasDecimalComma = () => (1.5).toLocaleString().includes(',');

/** Chinese full stops and the Arabic decimal mark as points, no blanks but those between two numbers, such as "5 10". */
const plainAmountText = (text: string) =>
  plainTyped(text)
    .replace(/[\u3002\uff61\u066b]/g, '.')
    .replace(/(\d)\s(?=\d{3}(?!\d))/g, '$1')
    .trim();

const normalizeAmountText = (text: string) =>
  hasDecimalComma() ? plainAmountText(text).replaceAll(',', '.') : plainAmountText(text);

interface AmountSigns {
  /** before the amount */
  symbol?: string;
  /** after the amount */
  unit?: string;
  decimals: number;
}

function withoutSigns(text: string, { symbol, unit }: AmountSigns): string {
  if (symbol && text.startsWith(symbol)) return text.slice(symbol.length);
  const end = [symbol, unit].find((sign) => sign && text.endsWith(sign));
  return end ? text.slice(0, -end.length) : text;
}

/**
 * An amount as the app itself writes it, such as "$1,259.85" or "25.5 USDT", as one would type it. A comma only goes
 * where it cannot stand before a fraction; any other text stays as it is, also "-$5.00": nobody pays less than nothing.
 */
export function asTypedAmount(text: string, signs: AmountSigns): string {
  const bare = withoutSigns(plainTyped(text).trim(), signs).trim();
  const fraction = signs.decimals > 0 ? `\\.\\d{${signs.decimals}}` : '';
  return new RegExp(`^\\d{1,3}(,\\d{3})+${fraction}$`).test(bare) ? bare.replaceAll(',', '') : bare;
}

/**
 * Whether a refused text may be an amount as it is written elsewhere, such as "12,50", ",5" or "1.250". It stays as it
 * was typed, and is none: without its mark it would be many times as much.
 */
export function isForeignAmount(raw: string, decimals: number): boolean {
  const text = plainAmountText(raw);
  const ownMarks = decimals === 0 ? /\d/g : hasDecimalComma() ? /[\d,]/g : /[\d.]/g;
  return /^[\d\p{P}\p{Sc}]+$/u.test(text) && text.replace(ownMarks, '') !== '';
}

/** What an amount becomes while it is typed; undefined when it cannot become one. */
function sanitizeAmountText(text: string, decimals: number, intDigits: number): string | undefined {
  if (!text) return '';
  const match = /^(\d*)(?:\.(\d*))?$/.exec(text);
  if (!match) return undefined;
  const [, digits = '', fraction] = match;
  if (fraction !== undefined && (decimals === 0 || fraction.length > decimals)) return undefined;
  const whole = digits.replace(/^0+(?=\d)/, '') || '0';
  if (whole.length > intDigits) return undefined;
  return fraction === undefined ? whole : `${whole}.${fraction}`;
}

interface AmountInput {
  value: string;
  caret: number;
  rejected: boolean;
}

/** Filters one change of an amount field; a refused one leaves `previous` and puts the caret back. */
export function filterAmountInput(
  previous: string,
  raw: string,
  decimals: number,
  caret = raw.length,
  intDigits = AMOUNT_INT_DIGITS,
): AmountInput {
  const value = sanitizeAmountText(normalizeAmountText(raw), decimals, intDigits);
  if (value === undefined || (value === previous && normalizeAmountText(raw) !== previous)) {
    return {
      value: previous,
      caret: clamp(caret - (raw.length - previous.length), 0, previous.length),
      rejected: true,
    };
  }
  return { value, caret: clamp(caret + (value.length - raw.length), 0, value.length), rejected: false };
}
