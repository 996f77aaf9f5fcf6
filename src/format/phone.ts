import { digitsOnly, plainTyped } from './typed';

export const DEFAULT_COUNTRY_CODE = '+86';

/** The country codes to choose from, with the text keys of their countries. */
export const AREA_CODES = [
  { code: '+86', labelKey: 'country.CN' },
  { code: '+852', labelKey: 'country.HK' },
  { code: '+853', labelKey: 'country.MO' },
  { code: '+886', labelKey: 'country.TW' },
  { code: '+1', labelKey: 'country.US' },
  { code: '+44', labelKey: 'country.GB' },
  { code: '+81', labelKey: 'country.JP' },
  { code: '+82', labelKey: 'country.KR' },
  { code: '+65', labelKey: 'country.SG' },
  { code: '+60', labelKey: 'country.MY' },
  { code: '+66', labelKey: 'country.TH' },
  { code: '+84', labelKey: 'country.VN' },
  { code: '+62', labelKey: 'country.ID' },
  { code: '+63', labelKey: 'country.PH' },
  { code: '+61', labelKey: 'country.AU' },
  { code: '+7', labelKey: 'country.RU' },
  { code: '+49', labelKey: 'country.DE' },
  { code: '+33', labelKey: 'country.FR' },
] as const;

/**
 * What people dial before a national number, or write there a second time; no number itself begins with it. All other
 * countries have a zero for it, or nothing.
 */
const TRUNK_PREFIXES: Readonly<Record<string, RegExp>> = {
  '+1': /^1(?=\d{10}$)/,
  '+7': /^[78](?=\d{10}$)/,
  '+86': /^(?:0|86)(?=1\d{10}$)/,
};

/** The digits of a number that was written with its country code once more, as when dialled from abroad. */
function withoutCountryCode(areaCode: string, text: string): string {
  const dialled = plainTyped(text).replace(/[^\d+]+/g, '');
  const code = [areaCode, areaCode.replace('+', '00')].find((written) => written && dialled.startsWith(written)) ?? '';
  return digitsOnly(dialled.slice(code.length));
}

/** The one form of a phone number, by which it is stored, compared and looked for. */
export const nationalNumber = (areaCode: string, text: string): string =>
  withoutCountryCode(areaCode, text).replace(TRUNK_PREFIXES[areaCode] ?? /^0+/, '');

/** Mobile numbers of the Chinese mainland are checked closely, others by their length. */
export const isPhoneNumber = (areaCode: string, text: string): boolean =>
  (areaCode === DEFAULT_COUNTRY_CODE ? /^1[3-9]\d{9}$/ : /^\d{4,14}$/).test(nationalNumber(areaCode, text));

interface InternationalNumber {
  areaCode: string;
  /** as typed */
  number: string;
}

/** A number that was typed or pasted with its country code, if that is one to choose from. */
export function splitInternational(text: string): InternationalNumber | undefined {
  const digits = /^\s*(?:\(?\+|00)(.*)/s.exec(plainTyped(text))?.[1]?.replace(/\D+/g, '') ?? '';
  const area = AREA_CODES.find(({ code }) => digits.startsWith(code.slice(1)));
  return area && { areaCode: area.code, number: digits.slice(area.code.length - 1) };
}

/** Whether the country code that somebody begins to type may become one to choose from. */
export const isCountryCodeBegun = (text: string): boolean =>
  text.startsWith('+') && AREA_CODES.some(({ code }) => code.startsWith(text));
