/*
 * Sorts errors of the account server into small tagged results, so that pages can branch on a kind
 * instead of a code. One table gives the text for a code, another the form field it concerns, and
 * two classifiers cover sign-in and device verification. The helpers that read waiting times and
 * deletion times give undefined for anything unusable, and the classifiers build on that.
 */
import type { DeviceChallenge, DeviceLimit } from '@/api/deviceApi';
import { errorTextKey, isNetworkError, readErrCode, toErrCode } from '@/api/errorText';
import { fieldsOf, finiteOf, recordOf } from '@/base/records';

/** Keys of the `mobile` texts by the account server's codes. */
const ACCOUNT_ERROR_KEYS: Readonly<Record<number, string>> = {
  1001: 'errCodeBadRequest',
  20001: 'errCodeWrongPassword',
  20002: 'errCodeWrongPassword',
  20003: 'errCodePhoneAlreadyRegistered',
  20004: 'errCodeAccountAlreadyRegistered',
  20005: 'errCodeTooFrequent',
  20010: 'errCodeInvitationUsed',
  20011: 'errCodeInvitationInvalid',
  20012: 'errCodeAccountSuspended',
  20014: 'errCodeAccountAlreadyRegistered',
  20015: 'errCodeNetworkRestricted',
  20016: 'errCodePhoneFormatInvalid',
  20017: 'errCodeSecurityQuestionInvalid',
  20018: 'errCodeSecurityAnswerWrong',
  20019: 'errCodePwdResetLocked',
  20020: 'errCodePwdResetTokenInvalid',
  20021: 'errCodeServiceUnavailable',
  20022: 'errCodePhoneAlreadyBound',
  20024: 'errCodeLoginRateLimited',
  20025: 'errCodeInvitationLimitReached',
  20026: 'errCodeOperatorLimitReached',
  20027: 'errCodeTenantSuspended',
  20904: 'errCodePasswordChangeRequired',
  21503: 'errCodeFreshDevice',
  21504: 'errCodeDeviceChallengeInvalid',
  21505: 'errCodeDeviceCodeWrong',
  21506: 'errCodeDeviceCodeAttempts',
  21507: 'errCodeTooFrequent',
};

/**
 * Codes outside the table are left to `errorTextKey`, which knows some general ones such as 503
 * and ends at 'operationFailed'.
 */
export const accountErrorKey = (error: unknown) => errorTextKey(error, ACCOUNT_ERROR_KEYS);

export type AccountErrorField = 'phone' | 'account' | 'invite' | 'question';

/**
 * Codes missing here concern no single field and give undefined. There must be no entry for 0,
 * which `errorField` looks up when an error has no code.
 */
const ERROR_FIELDS: Readonly<Record<number, AccountErrorField>> = {
  20003: 'phone',
  20016: 'phone',
  20022: 'phone',
  20004: 'account',
  20014: 'account',
  20010: 'invite',
  20011: 'invite',
  20025: 'invite',
  20017: 'question',
};

/** The form field that a refusal is about. */
export const errorField = (error: unknown): AccountErrorField | undefined => ERROR_FIELDS[readErrCode(error) ?? 0];

/** For the log: never the request or the reply, which hold names, passwords and tokens. */
export const failureName = (error: unknown): string =>
  String(readErrCode(error) ?? (error instanceof Error ? error.message : 'unknown'));

/** The seconds after which the server takes the next try. */
export function retryAfterOf(error: unknown): number | undefined {
  const { data, errDlt } = fieldsOf(error);
  // The seconds in `data` come first; `errDlt` is looked at only when `data` has none. The
  // conversion also takes text, so '30' becomes 30.
  const seconds = toErrCode(fieldsOf(data).retryAfterSec ?? recordOf(errDlt)?.retryAfterSec);
  // Only whole seconds above zero count: 12 is returned, while 0 and 2.5 give undefined.
  return seconds !== undefined && Number.isInteger(seconds) && seconds > 0 ? seconds : undefined;
}

/**
 * All three share one unit, and the `now` given to `classifyLoginError` has to be in it too.
 */
export interface DeletionTimes {
  createdAt: number;
  coolOffEndsAt: number;
  deadlineAt: number;
}

export type LoginFailure =
  | { kind: 'verify'; data: DeviceChallenge }
  | { kind: 'limit'; data: DeviceLimit }
  | { kind: 'deletionPending'; times: DeletionTimes; phase: 'coolOff' | 'pending' }
  | { kind: 'deletionExecuting' }
  | { kind: 'rateLimited'; retryAfterSec?: number }
  | { kind: 'badCredentials' }
  | { kind: 'network' }
  | { kind: 'error'; key: string };

/**
 * All or nothing: if one time is missing or not a finite number, the result is undefined. The
 * tests are against undefined and not for truth, so a time of 0 is not mistaken for a missing one.
 */
export function deletionTimesOf(data: unknown): DeletionTimes | undefined {
  const fields = fieldsOf(data);
  const createdAt = finiteOf(fields.createdAt);
  const coolOffEndsAt = finiteOf(fields.coolOffEndsAt);
  const deadlineAt = finiteOf(fields.deadlineAt);
  if (createdAt === undefined || coolOffEndsAt === undefined || deadlineAt === undefined) return undefined;
  return { createdAt, coolOffEndsAt, deadlineAt };
}

/** What the login page does about a failed login. */
export function classifyLoginError(error: unknown, now: number): LoginFailure {
  // The clock comes in as `now`, which lets the caller choose it and makes the result depend on
  // the arguments alone.
  const { data } = fieldsOf(error);
  switch (readErrCode(error)) {
    case 21501:
      return { kind: 'verify', data: data as DeviceChallenge };
    case 21502:
      return { kind: 'limit', data: data as DeviceLimit };
    case 21302:
      return { kind: 'deletionExecuting' };
    case 21301: {
      const times = deletionTimesOf(data);
      // Leaves the switch for the general result at the end, since neither phase can be told
      // without the times.
      if (!times) break;
      // With `coolOffEndsAt` 100, a `now` of 99 gives 'coolOff' and 100 gives 'pending'.
      return { kind: 'deletionPending', times, phase: now < times.coolOffEndsAt ? 'coolOff' : 'pending' };
    }
    case 20024:
      return { kind: 'rateLimited', retryAfterSec: retryAfterOf(error) };
    // Both codes give the same kind, so the page cannot tell them apart.
    case 20001:
    case 20002:
      return { kind: 'badCredentials' };
  }
  // Reached by codes without a case of their own and by errors without any code. The network is
  // tested first, because such an error has no text in the account table.
  return isNetworkError(error) ? { kind: 'network' } : { kind: 'error', key: accountErrorKey(error) };
}

export type VerifyFailure =
  | { kind: 'verifyRequired'; data: DeviceChallenge }
  | { kind: 'limitReached'; data: DeviceLimit }
  /** this device signed in too recently */
  | { kind: 'fresh'; allowedAt?: number }
  | { kind: 'challengeGone'; reason: 'invalid' | 'exceeded' }
  | { kind: 'codeWrong'; attemptsLeft?: number }
  | { kind: 'tooFrequent'; retryAfterSec?: number }
  | { kind: 'answerWrong' }
  | { kind: 'locked'; retryAfterSec?: number }
  | { kind: 'network' }
  | { kind: 'other' };

/** What stands behind a failed device verification, or a change that this device may not make yet. */
export function classifyVerifyError(error: unknown): VerifyFailure {
  const { data } = fieldsOf(error);
  // Read before the switch, so each case can pick its field; missing data simply leaves them
  // undefined.
  const { allowedAt, attemptsLeft, retryAfterSec } = fieldsOf(data);
  switch (readErrCode(error)) {
    case 21501:
      return { kind: 'verifyRequired', data: data as DeviceChallenge };
    case 21502:
      return { kind: 'limitReached', data: data as DeviceLimit };
    case 21503:
      return { kind: 'fresh', allowedAt: finiteOf(allowedAt) };
    // This and 21506 both mean that the challenge cannot be used any more; `reason` keeps apart an
    // invalid one and one with too many attempts.
    case 21504:
      return { kind: 'challengeGone', reason: 'invalid' };
    case 21506:
      return { kind: 'challengeGone', reason: 'exceeded' };
    // The challenge still stands here, in contrast to the case above, and `attemptsLeft` is
    // undefined when the server does not give it.
    case 21505:
      return { kind: 'codeWrong', attemptsLeft: finiteOf(attemptsLeft) };
    case 21507:
      return { kind: 'tooFrequent', retryAfterSec: finiteOf(retryAfterSec) };
    case 20018:
      return { kind: 'answerWrong' };
    case 20019:
      return { kind: 'locked', retryAfterSec: finiteOf(retryAfterSec) };
    // No text key is carried, unlike in `classifyLoginError`, so the caller has to find the words
    // for 'other' itself.
    default:
      return { kind: isNetworkError(error) ? 'network' : 'other' };
  }
}
