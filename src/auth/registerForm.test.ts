/*
 * Checks the register form's rules from one complete form that each case changes in a few fields.
 * The broken forms must yield the expected issue and also be refused by `canSubmitRegister`, which
 * keeps the two separate rule sets in step. The last test covers the line under the phone field.
 */
import { expect, test } from 'vitest';
import { canSubmitRegister, type RegisterForm, registerBands, validateRegisterForm } from './registerForm';

const complete: RegisterForm = {
  account: 'maren',
  accountStatus: 'available',
  nickname: 'Maren Holt',
  areaCode: '+86',
  phoneNumber: '13812345678',
  password: 'autumnpath9',
  password2: 'autumnpath9',
  questionID: 4,
  answer: 'Rook',
  inviteCode: 'abc123',
  agreed: true,
};

// Two rows break two rules at once to pin the order: a blank account comes before the agreement,
// and the agreement before a taken name.
test.each([
  [{ account: ' ', agreed: false }, 'account', 'plsEnterAccount'],
  [{ nickname: 'x'.repeat(31) }, 'nickname', 'auth.nicknameTooLong'],
  [{ phoneNumber: '123' }, 'phone', 'register.phone.invalid'],
  [{ password2: 'autumnpath' }, 'password2', 'twicePwdNoSame'],
  [{ questionID: undefined }, 'question', 'register.securityQuestion.placeholder'],
  [{ agreed: false, accountStatus: 'taken' }, 'agree', 'register.agreementRequired'],
  [{ accountStatus: 'taken' }, 'account', 'usernameTaken'],
] as const)('%j is pointed out', (fields, field, key) => {
  const form = { ...complete, ...fields };
  expect(validateRegisterForm(form)).toEqual({ field, key });
  expect(canSubmitRegister(form)).toBe(false);
});

test('a complete form', () => {
  expect(validateRegisterForm(complete)).toBeUndefined();
  expect(canSubmitRegister(complete)).toBe(true);
});

test('a refusal shows under its field until the field itself is wrong', () => {
  const refused = { field: 'phone', key: 'errCodePhoneAlreadyRegistered' } as const;
  expect(registerBands(complete, undefined, refused).phone).toEqual({ key: refused.key, tone: 'error' });
  // With neither issue nor refusal, a valid number falls back to the hint.
  expect(registerBands(complete, undefined, undefined).phone).toEqual({ key: 'register.phone.hint', tone: 'hint' });
});
