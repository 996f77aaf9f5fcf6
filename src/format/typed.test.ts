/*
 * Checks that digits of other scripts and marks from a clipboard do not change what was typed, and
 * that the ways to write a phone number lead to one national form. The phone functions build on
 * plainTyped and digitsOnly, so a change there shows up in both groups of tests.
 */
import { expect, test } from 'vitest';
import { isPhoneNumber, nationalNumber, splitInternational } from './phone';
import { digitsOnly, plainPassword, plainTyped } from './typed';

test.each([
  ['٠١٢٣٤٥٦٧٨٩', '0123456789'],
  ['۰۱۲۳۴۵۶۷۸۹', '0123456789'],
  ['०१२३४५६७८९', '0123456789'],
  ['１２ 34-๕', '12345'],
])('%s are digits', (typed, digits) => expect(digitsOnly(typed)).toBe(digits));

test('what a clipboard adds counts for nothing', () => {
  expect(plainTyped('\u202a+44 7700 900456\u202c')).toBe('+44 7700 900456');
  expect(plainPassword(' quiet-lake-42\n')).toBe('quiet-lake-42');
  expect(plainPassword('abc۱۲۳')).toBe('abc123');
  // made before other digits counted
  expect(plainPassword('ａbc1２')).toBe('ａbc1２');
});

test.each([
  ['+44', '07700 900456', '7700900456'],
  ['+44', '7700900456', '7700900456'],
  ['+44', '0044 7700 900456', '7700900456'],
  ['+44', '+44 (0)7700 900456', '7700900456'],
  ['+1', '001 202 555-0100', '2025550100'],
  ['+1', '1 (202) 555-0100', '2025550100'],
  ['+1', '5550100', '5550100'],
  ['+7', '8 912 345-67-89', '9123456789'],
  ['+86', '86 138 1234 5678', '13812345678'],
  ['+86', '13812345678', '13812345678'],
])('%s %s is the number %s', (areaCode, typed, number) => {
  expect(nationalNumber(areaCode, typed)).toBe(number);
  // The national form must pass through unchanged, as it is compared again later. For +7 the
  // leading 7 or 8 is cut only before ten more digits, so a ten-digit number stays whole.
  expect(nationalNumber(areaCode, number)).toBe(number);
  expect(isPhoneNumber(areaCode, typed)).toBe(true);
});

test('a number that comes with its country code is split', () => {
  // The zero stays here, since the number is given back as typed; nationalNumber is what removes
  // it.
  expect(splitInternational('\u202a+44 (0)7700 900456')).toEqual({ areaCode: '+44', number: '07700900456' });
  expect(splitInternational('00852 5123 4567')).toEqual({ areaCode: '+852', number: '51234567' });
  // 85 alone completes no listed code, and the second text has neither a plus nor 00 in front.
  expect([splitInternational('+85'), splitInternational('7700 900456')]).toEqual([undefined, undefined]);
});
