/*
 * Pins down the rules for what people type at sign-in and registration, with tables of typed text
 * and the verdict expected for each. Many rows sit just inside or just outside a limit, or use
 * characters that look like plain ones, such as full-width digits, so a loosened pattern shows up
 * as a failing row.
 */
import { expect, test } from 'vitest';
import {
  isValidNickname,
  isValidPassword,
  isValidPhone,
  isValidUsername,
  loginMissingField,
  normalizeAccount,
  normalizeInviteCode,
} from './accountRules';

test.each([
  ['abc123', true],
  ['abcdef', false],
  ['123456', false],
  ['abc 1234', false],
  ['ab12', false],
  ['密码abc123', true],
  [`a${'1'.repeat(19)}`, true],
  [`a${'1'.repeat(20)}`, false],
])('password %j: %s', (password, expected) => expect(isValidPassword(password)).toBe(expected));

test.each([
  ['+86', '138 1234 5678', true],
  ['86', '13812345678', true],
  ['+86', '１３８１２３４５６７８', true],
  ['+86', '12812345678', false],
  ['+86', '1381234567', false],
  ['+1', '5550100', true],
  ['+1', '555', false],
  ['+1', '-5550100', false],
  ['+1', '555o100', false],
])('phone %s %s: %s', (code, phone, expected) => expect(isValidPhone(code, phone)).toBe(expected));

test('names and codes', () => {
  expect([' maren9 ', 'abc', 'maren_holt', 'x'.repeat(21)].map(isValidUsername)).toEqual([true, false, false, false]);
  // A thumb with a skin tone is two code points but one grapheme: 30 of them fill a nickname and
  // 31 are too many, which a count by string length would get wrong.
  expect(['👍🏽'.repeat(30), '👍🏽'.repeat(31), ' \u200b', 'a\u202eb'].map(isValidNickname)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(normalizeAccount(' maren.holt ')).toBe('maren.holt');
  expect(normalizeAccount('(+86) 138-1234.5678')).toBe('+8613812345678');
  expect(normalizeInviteCode('ab-c 12３')).toBe('abc123');
  expect(normalizeInviteCode('a'.repeat(40))).toHaveLength(32);
  expect([loginMissingField(' - ', 'x'), loginMissingField('maren', ' '), loginMissingField('maren', 'x')]).toEqual([
    'account',
    'password',
    undefined,
  ]);
});
