import { CRYPTO_DECIMALS, currencyOf } from './currencies';

/* Money is an integer count of the currency's smallest unit, never a floating-point number. */

const MAX_AMOUNT = 2n ** 63n - 1n;
const FEE_BASIS = 10_000n;

/** Reads an integer; undefined for anything else, also for a number that lost digits. */
export function toBigInt(value: unknown): bigint | undefined {
  if (typeof value === 'bigint') return value;
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : undefined;
  if (typeof value !== 'string') return undefined;
  const text = value.trim();
  return /^[+-]?\d+$/.test(text) ? BigInt(text.replace('+', '')) : undefined;
}

function floorDiv(a: bigint, b: bigint): bigint {
  if (b <= 0n) throw new RangeError('floorDiv: den must be > 0');
  const quotient = a / b;
  return a % b < 0n ? quotient - 1n : quotient;
}

export const ceilDiv = (a: bigint, b: bigint) => -floorDiv(-a, b);

// Amounts to texts

interface UnitsFormat {
  group?: boolean;
  trimZeros?: boolean;
}

function formatUnits(value: bigint, decimals: number, { group, trimZeros }: UnitsFormat = {}): string {
  const digits = `${value < 0n ? -value : value}`.padStart(decimals + 1, '0');
  const split = digits.length - decimals;
  let whole = digits.slice(0, split);
  let fraction = digits.slice(split);
  if (trimZeros) fraction = fraction.replace(/0+$/, '');
  if (group) whole = whole.replace(/\B(?=(\d{3})+$)/g, ',');
  return `${value < 0n ? '-' : ''}${whole}${fraction && `.${fraction}`}`;
}

/** "$1,234.56"; `sign` also puts "+" before what is not negative. */
export function formatMoney(amount: unknown, currencyCode?: string, { sign }: { sign?: boolean } = {}) {
  const value = toBigInt(amount);
  if (value === undefined) return undefined;
  const { symbol, decimals } = currencyOf(currencyCode);
  const mark = value < 0n ? '-' : sign ? '+' : '';
  return mark + symbol + formatUnits(value < 0n ? -value : value, decimals, { group: true });
}

/** "1234.56", as one would type it. */
export function formatMinorUnits(amount: unknown, currencyCode?: string): string | undefined {
  const value = toBigInt(amount);
  return value === undefined ? undefined : formatUnits(value, currencyOf(currencyCode).decimals);
}

/** "1.5" for 150000000 units of a coin. */
export function formatCryptoUnits(units: unknown): string | undefined {
  const value = toBigInt(units);
  return value === undefined ? undefined : formatUnits(value, CRYPTO_DECIMALS, { trimZeros: true });
}

export function formatCryptoAmount(units: unknown, unitLabel: string): string | undefined {
  const amount = formatCryptoUnits(units);
  return amount === undefined ? undefined : `${amount} ${unitLabel}`;
}

// Texts to amounts

const joinUnits = (whole: string, fraction: string, decimals: number) => BigInt(whole + fraction.padEnd(decimals, '0'));

function parseAmount(text: string, decimals: number): string | undefined {
  const match = /^(\d+)(?:\.(\d*))?$/.exec(text.trim());
  if (!match) return undefined;
  const [, whole = '', fraction] = match;
  if (fraction !== undefined && (decimals === 0 || fraction.length > decimals)) return undefined;
  const value = joinUnits(whole, fraction ?? '', decimals);
  return value > 0n && value <= MAX_AMOUNT ? `${value}` : undefined;
}

/** What was typed, in smallest units as a decimal text; undefined unless it is an amount above 0. */
export const parseMoneyInput = (text: string, currencyCode?: string) =>
  parseAmount(text, currencyOf(currencyCode).decimals);

export const parseCryptoAmount = (text: string) => parseAmount(text, CRYPTO_DECIMALS);

/** Tells why a text is no amount; 0 is one here. */
export function parseCents(
  text: string,
  decimals: number,
): { cents: bigint } | { reason: 'empty' | 'format' | 'precision' } {
  const trimmed = text.trim();
  if (!trimmed) return { reason: 'empty' };
  const match = /^(\d+)(?:\.(\d*))?$/.exec(trimmed);
  if (!match) return { reason: 'format' };
  const [, whole = '', fraction = ''] = match;
  return fraction.length > decimals ? { reason: 'precision' } : { cents: joinUnits(whole, fraction, decimals) };
}

// Rules

const positiveBigInt = (value: unknown) => {
  const integer = toBigInt(value);
  return integer !== undefined && integer > 0n ? integer : undefined;
};

/** `rate` of `basis` (basis points when absent), rounded down. */
export function computeFee(
  amount: unknown,
  rate: unknown,
  basis?: unknown,
): { fee: string; actual: string } | undefined {
  const value = toBigInt(amount);
  const share = toBigInt(rate);
  if (value === undefined || share === undefined || share < 0n) return undefined;
  const fee = floorDiv(value * share, positiveBigInt(basis) ?? FEE_BASIS);
  return { fee: `${fee}`, actual: `${value - fee}` };
}

export function exceedsLimit(amount: unknown, limit: unknown): boolean {
  const value = toBigInt(amount);
  const most = toBigInt(limit);
  return value !== undefined && most !== undefined && value > most;
}

export type MoneyIssue =
  | 'invalid'
  | 'packetSingleMax'
  | 'packetTotalMax'
  | 'packetCountMin'
  | 'packetCountMax'
  | 'packetMinShare'
  | 'transferMin'
  | 'transferMax'
  | 'overBalance'
  | 'withdrawMin';

export function checkWithdrawAmount(
  amount: unknown,
  minimum?: unknown,
  balance?: unknown,
): { issue: MoneyIssue; limit?: string } | undefined {
  const value = toBigInt(amount);
  if (value === undefined) return undefined;
  const least = toBigInt(minimum);
  // all that is left may go, or nobody could end a wallet
  if (least !== undefined && value < least && value !== toBigInt(balance))
    return { issue: 'withdrawMin', limit: `${least}` };
  return exceedsLimit(value, balance) ? { issue: 'overBalance' } : undefined;
}

const MONEY_ISSUE_KEYS: Record<MoneyIssue, string> = {
  invalid: 'uirMoneyAmountInvalid',
  packetSingleMax: 'uirPacketAmountMax',
  packetTotalMax: 'uirPacketTotalMax',
  packetCountMin: 'uirPacketCountMin',
  packetCountMax: 'uirPacketCountMax',
  packetMinShare: 'uirPacketMinShare',
  transferMin: 'uirTransferAmountMin',
  transferMax: 'uirTransferAmountMax',
  overBalance: 'uirInsufficientBalance',
  withdrawMin: 'walletMinWithdrawHint',
};

/** Key (in the flat pack) and values of the text for an issue. */
export function moneyIssueText(
  issue: MoneyIssue,
  limit?: unknown,
  currencyCode?: string,
): { key: string; values?: { v1: string } } {
  const key = MONEY_ISSUE_KEYS[issue];
  const v1 = issue === 'packetCountMax' ? toBigInt(limit)?.toString() : formatMoney(limit, currencyCode);
  return v1 === undefined ? { key } : { key, values: { v1 } };
}

// Limits that the server sets

/** A field that holds a positive integer, as a decimal text. */
export function positiveConfigValue(config: object | null | undefined, field: string): string | undefined {
  const value = positiveBigInt((config as Record<string, unknown> | null | undefined)?.[field]);
  return value === undefined ? undefined : `${value}`;
}

/** Most characters of a packet's blessing or of a transfer's remark. */
export function textLimitFromConfig(
  config: object | null | undefined,
  kind: 'packet' | 'transfer',
): number | undefined {
  const limit = positiveConfigValue(config, kind === 'packet' ? 'packetBlessingMaxLen' : 'transferRemarkMaxLen');
  return limit === undefined ? undefined : Number(limit);
}
