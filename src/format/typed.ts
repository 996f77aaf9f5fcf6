/** Signs without a shape that come along when something is copied: directions, joiners, byte order marks. */
const HIDDEN_MARKS = /[\u00ad\u061c\u180e\u200b-\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;

const isDigit = (code: number) => /^\p{Nd}$/u.test(String.fromCodePoint(code));

/** Every script has its ten digits in a row. */
function plainDigit(digit: string): string {
  const code = digit.codePointAt(0) ?? 0;
  let value = 0;
  while (value < 9 && isDigit(code - value - 1)) value += 1;
  return String(value);
}

/** The digits of every keyboard as 0 to 9: full-width, Arabic, Persian, Indian. */
const withPlainDigits = (text: string) => text.normalize('NFKC').replace(/(?![0-9])\p{Nd}/gu, plainDigit);

/**
 * What hands and clipboards bring where only letters and digits count, as in names, numbers, codes and amounts: in the
 * one form that all keyboards agree on. It may not be used for what people say to each other.
 */
export const plainTyped = (text: string): string => withPlainDigits(text).replace(HIDDEN_MARKS, '');

export const digitsOnly = (text: string): string => plainTyped(text).replace(/\D+/g, '');

/**
 * No password holds a blank, and each one a digit from 0 to 9: those of another keyboard count in their place. All
 * else stays as it is, since passwords that exist were made of it.
 */
export function plainPassword(text: string): string {
  const password = text.replace(/\s+/g, '');
  return /[0-9]/.test(password) ? password : password.replace(/\p{Nd}/gu, (digit) => withPlainDigits(digit));
}
