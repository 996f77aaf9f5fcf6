/*
 * Decides whether typed account data is acceptable and brings it into the form that is sent. The
 * functions are pure: text goes in, and a verdict, a cleaned text or the name of the first faulty
 * field comes out. Phone checks and login names share one step that strips separators, so both
 * read a number the same way. The form checks are built from the single-field checks and look at
 * fields in a fixed order, so a form reports one problem at a time.
 */
import { codePointCount, countGraphemes } from '@/format/graphemes';
import { isPhoneNumber } from '@/format/phone';
import { hasBidiControl, isInvisibleOnly } from '@/format/text';
import { plainTyped } from '@/format/typed';

/** 6 to 20 characters without a blank, among them an ASCII letter and a digit. */
const PASSWORD_RULE = /^(?=.*[0-9])(?=.*[A-Za-z])\S{6,20}$/;
const USERNAME_RULE = /^[A-Za-z0-9]{4,20}$/;
const NICKNAME_MAX_GRAPHEMES = 30;
const INVITE_CODE_MAX = 32;
export const SECURITY_ANSWER_MAX = 64;

/**
 * The g flag makes replace drop every run of separators. It also makes test() remember its
 * position between calls, so this pattern is for replace, while LEADING_DASH has no flag and can
 * be tested repeatedly.
 */
const PHONE_SEPARATORS = /[\s\u002d\u2010-\u2015\uff0d().]+/g;
const LEADING_DASH = /^[\u002d\u2010-\u2015\uff0d]/;

export interface SecurityQuestion {
  questionID: number;
  /** a key of the `mobile` texts */
  i18nKey: string;
}

/** Offered while the server gives no list. */
export const DEFAULT_SECURITY_QUESTIONS: readonly SecurityQuestion[] = [
  { questionID: 1, i18nKey: 'security.q.motherName' },
  { questionID: 2, i18nKey: 'security.q.primarySchool' },
  { questionID: 3, i18nKey: 'security.q.birthCity' },
  { questionID: 4, i18nKey: 'security.q.firstPetName' },
  { questionID: 5, i18nKey: 'security.q.favoriteMovie' },
  { questionID: 6, i18nKey: 'security.q.closestFriend' },
  { questionID: 7, i18nKey: 'security.q.firstJobCity' },
  { questionID: 8, i18nKey: 'security.q.favoriteTeacher' },
];

export const isFilled = (text = '') => text.trim() !== '';
/**
 * Unlike the name checks this does not trim: a blank at either end makes the password invalid
 * instead of being dropped silently.
 */
export const isValidPassword = (text = '') => PASSWORD_RULE.test(text);
export const isValidUsername = (text: string) => USERNAME_RULE.test(text.trim());
export const isNicknameTooLong = (text: string) => countGraphemes(text.trim()) > NICKNAME_MAX_GRAPHEMES;
export const isValidNickname = (text: string) =>
  !isNicknameTooLong(text) && !isInvisibleOnly(text) && !hasBidiControl(text);

export function isValidSecurityAnswer(text: string): boolean {
  // Counts code points, so an emoji outside the basic plane weighs one and not two, as it would
  // with string length.
  const length = codePointCount(text.trim());
  return length > 0 && length <= SECURITY_ANSWER_MAX;
}

/**
 * The cut comes after the cleaning, so dashes and blanks do not use up the 32 places: "ab-c 12３"
 * becomes "abc123".
 */
export const normalizeInviteCode = (text: string) =>
  plainTyped(text)
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(0, INVITE_CODE_MAX);

export const stripPhoneSeparators = (text: string) => plainTyped(text).replace(PHONE_SEPARATORS, '');

export function isValidPhone(countryCode: string, text: string): boolean {
  // Must run before the separators go: stripping would turn "-5550100" into the acceptable
  // "5550100".
  if (LEADING_DASH.test(text.normalize('NFKC').trim())) return false;
  const digits = stripPhoneSeparators(text);
  if (!/^[0-9]+$/.test(digits)) return false;
  // Gives the code exactly one plus, so "86" and "+86" are checked alike.
  return isPhoneNumber(countryCode.trim().replace(/^\+?/, '+'), digits);
}

/** Whether what was typed as a login name may be a phone number. */
export const isPlausiblePhone = (text: string) => /^\+?[0-9]{4,15}$/.test(stripPhoneSeparators(text));

/** A phone number loses what people put between its digits; a user name stays as typed. */
export function normalizeAccount(text: string): string {
  const trimmed = text.trim();
  const stripped = stripPhoneSeparators(trimmed);
  // "(+86) 138-1234.5678" strips to "+8613812345678" and is used like that; "maren.holt" strips to
  // "marenholt", which is not a number, so the trimmed text keeps its dot.
  return /^\+?[0-9]+$/.test(stripped) ? stripped : trimmed;
}

export function loginMissingField(account: string, password: string): 'account' | 'password' | undefined {
  // An account of separators alone, such as " - ", counts as missing.
  if (stripPhoneSeparators(account) === '') return 'account';
  return isFilled(password) ? undefined : 'password';
}

export interface SecurityForm {
  areaCode: string;
  phoneNumber: string;
  /** missing: none is chosen */
  questionID: number | undefined;
  answer: string;
}

export type SecurityField = 'phone' | 'question' | 'answer';

/** The first field that keeps the form from being sent. */
export function securitySetupIssue(form: SecurityForm, needPhone = true): SecurityField | undefined {
  if (needPhone && !isValidPhone(form.areaCode, form.phoneNumber)) return 'phone';
  // A questionID of 0 counts as no choice, just as undefined does.
  if (!form.questionID) return 'question';
  return isValidSecurityAnswer(form.answer) ? undefined : 'answer';
}

export const isSecurityFormValid = (form: SecurityForm) => securitySetupIssue(form) === undefined;
export const canSubmitSecurityForm = (form: SecurityForm, lockSeconds: number) =>
  lockSeconds <= 0 && isSecurityFormValid(form);

export function newPasswordPairIssue(password: string, confirm: string): 'password' | 'password2' | undefined {
  if (!isValidPassword(password)) return 'password';
  return password === confirm ? undefined : 'password2';
}

export const isValidNewPasswordPair = (password: string, confirm: string) =>
  newPasswordPairIssue(password, confirm) === undefined;
