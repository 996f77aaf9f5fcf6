/*
 * Judges the register form in three ways: the first issue to point out, whether it can be sent,
 * and the line to show under each field. All of it is computed from the form passed in, and the
 * account's status arrives as a finished result in `accountStatus`. An issue from
 * `validateRegisterForm` is handed back to `registerBands` by the caller, together with a refusal
 * of the same shape. The sending check repeats the rules instead of calling the validation, so a
 * changed rule has to be changed in both.
 */
import type { AccountErrorField } from './accountErrors';
import {
  isFilled,
  isNicknameTooLong,
  isSecurityFormValid,
  isValidNickname,
  isValidPassword,
  isValidPhone,
  isValidSecurityAnswer,
  isValidUsername,
  type SecurityForm,
} from './accountRules';

/** "own": taken, probably by this person a moment ago, who may send the form again */
export type AccountStatus = 'idle' | 'invalid' | 'checking' | 'available' | 'own' | 'taken';

export interface RegisterForm extends SecurityForm {
  account: string;
  accountStatus: AccountStatus;
  nickname: string;
  password: string;
  password2: string;
  inviteCode: string;
  agreed: boolean;
}

export type RegisterField = AccountErrorField | 'nickname' | 'password' | 'password2' | 'answer' | 'agree';

export interface RegisterIssue {
  field: RegisterField;
  /** a key of the `mobile` texts */
  key: string;
}

/** Why a name of the right form cannot be registered. */
const STATUS_KEYS: Record<AccountStatus, string> = {
  idle: 'usernameFormatError',
  invalid: 'usernameFormatError',
  checking: 'checking',
  available: '',
  own: '',
  taken: 'usernameTaken',
};

/**
 * 'own' passes as well, so that somebody whose name was just taken by their own attempt can send
 * the form again.
 */
const isFree = ({ accountStatus }: RegisterForm) => accountStatus === 'available' || accountStatus === 'own';

/** The first thing that keeps the form from being sent, in the order of the fields. */
export function validateRegisterForm(form: RegisterForm): RegisterIssue | undefined {
  // The array order is the priority, since the first broken rule wins. An empty account breaks the
  // first two rules and is reported as 'plsEnterAccount'. The status stands last, so a name that
  // is taken or still being checked is reported once everything else is right.
  const rules: [isBroken: boolean, field: RegisterField, key: string][] = [
    [!isFilled(form.account), 'account', 'plsEnterAccount'],
    [!isValidUsername(form.account), 'account', 'usernameFormatError'],
    [isNicknameTooLong(form.nickname), 'nickname', 'auth.nicknameTooLong'],
    [!isValidNickname(form.nickname), 'nickname', 'plsEnterYourNickname'],
    [!isValidPhone(form.areaCode, form.phoneNumber), 'phone', 'register.phone.invalid'],
    [!isValidPassword(form.password), 'password', 'passwordRuleHint'],
    [form.password2 !== form.password, 'password2', 'twicePwdNoSame'],
    [!form.questionID, 'question', 'register.securityQuestion.placeholder'],
    [!isValidSecurityAnswer(form.answer), 'answer', 'register.securityAnswer.placeholder'],
    [!isFilled(form.inviteCode), 'invite', 'plsEnterInvitationCode'],
    [!form.agreed, 'agree', 'register.agreementRequired'],
    [!isFree(form), 'account', STATUS_KEYS[form.accountStatus]],
  ];
  const broken = rules.find(([isBroken]) => isBroken);
  // Undefined when no rule is broken, which callers read as a complete form.
  return broken && { field: broken[1], key: broken[2] };
}

export const canSubmitRegister = (form: RegisterForm): boolean =>
  isFilled(form.account) &&
  isValidNickname(form.nickname) &&
  isValidPassword(form.password) &&
  form.password2 === form.password &&
  isFilled(form.inviteCode) &&
  isSecurityFormValid(form) &&
  isFree(form) &&
  form.agreed;

interface Band {
  /** a key of the `mobile` texts, '' for none */
  key: string;
  tone: 'hint' | 'error';
}

/**
 * Compared by identity in `registerBands`, so "no band" has to be this very object and not an
 * equal copy.
 */
const NO_BAND: Band = { key: '', tone: 'hint' };
const errorBand = (key: string | undefined): Band => (key ? { key, tone: 'error' } : NO_BAND);

/**
 * 'idle' shares NO_BAND, which leaves room for a refusal under the account; the other statuses
 * have a line of their own.
 */
const ACCOUNT_BANDS: Record<AccountStatus, Band> = {
  idle: NO_BAND,
  invalid: errorBand('usernameFormatError'),
  checking: { key: 'checking', tone: 'hint' },
  available: { key: 'usernameAvailable', tone: 'hint' },
  own: { key: 'register.maybeOwn', tone: 'hint' },
  taken: errorBand('usernameTaken'),
};

/** The line under each field: what was pointed out, what the server refused, what is wrong, or a hint. */
export function registerBands(
  form: RegisterForm,
  issue: RegisterIssue | undefined,
  refused: RegisterIssue | undefined,
): Record<RegisterField, Band> {
  const issueOf = (field: RegisterField) => (issue?.field === field ? issue.key : undefined);
  const refusalOf = (field: RegisterField) => (refused?.field === field ? refused.key : undefined);
  const { accountStatus: status, phoneNumber, password, password2 } = form;
  // An empty field is not yet wrong here; it turns red when the validation points it out.
  const isPhoneWrong = phoneNumber !== '' && !isValidPhone(form.areaCode, phoneNumber);
  const isPasswordWrong = password !== '' && !isValidPassword(password);
  // These two statuses already have their own line, so an issue for the account does not replace
  // it: while 'checking', the hint stays a hint instead of turning into an error.
  const accountIssue = status === 'taken' || status === 'checking' ? undefined : issueOf('account');
  // The pointed-out issue comes first, then the refusal, then the live check of the number.
  const phoneError = issueOf('phone') ?? refusalOf('phone') ?? (isPhoneWrong ? 'register.phone.invalid' : undefined);
  const answerIssue = issueOf('answer');
  // For the account, an issue beats the status line, and a refusal shows when the status has no
  // line. With 'available' and no issue, 'usernameAvailable' stays even if there is a refusal.
  // Both password fields turn this round: what is wrong with the typed text comes before the
  // pointed-out issue, so the line follows the typing.
  return {
    account:
      accountIssue || ACCOUNT_BANDS[status] === NO_BAND
        ? errorBand(accountIssue ?? refusalOf('account'))
        : ACCOUNT_BANDS[status],
    nickname: errorBand(
      issueOf('nickname') ??
        refusalOf('nickname') ??
        (isNicknameTooLong(form.nickname) ? 'auth.nicknameTooLong' : undefined),
    ),
    phone: phoneError ? errorBand(phoneError) : { key: 'register.phone.hint', tone: 'hint' },
    password: errorBand(isPasswordWrong ? 'passwordRuleHint' : issueOf('password')),
    password2: errorBand(password2 !== '' && password2 !== password ? 'twicePwdNoSame' : issueOf('password2')),
    question: errorBand(issueOf('question') ?? refusalOf('question')),
    answer: answerIssue ? errorBand(answerIssue) : { key: 'register.securityAnswer.hint', tone: 'hint' },
    invite: errorBand(issueOf('invite') ?? refusalOf('invite')),
    agree: errorBand(issueOf('agree')),
  };
}
