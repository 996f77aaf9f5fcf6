import { fieldsOf, textOf } from '@/base/records';
import { readErrCode, toErrCode } from './errorText';

/** Why a session ended, from whoever notices it first to the words that the person reads. */
export type SessionEndReason =
  | 'kicked'
  | 'tokenExpired'
  | 'tokenInvalid'
  | 'deviceRemoved'
  | 'accountDisabled'
  | 'tenantSuspended'
  | 'passwordChanged'
  | 'accountDeleted'
  | 'restoreFailed';

const SESSION_REVOKED = 1506;
const ACCOUNT_SUSPENDED = 20012;
const TENANT_SUSPENDED = 20027;
const ACCOUNT_REVOKED_CODES = [ACCOUNT_SUSPENDED, TENANT_SUSPENDED, 20101];
const SESSION_EXPIRED_CODES = [1501, 1502, 1503, 1504, 1505, 1506, 1507, ...ACCOUNT_REVOKED_CODES];

export const isSessionExpiredCode = (value: unknown) => SESSION_EXPIRED_CODES.includes(toErrCode(value) ?? 0);
export const isAccountRevokedCode = (value: unknown) => ACCOUNT_REVOKED_CODES.includes(toErrCode(value) ?? 0);
export const isSessionExpiredError = (error: unknown) => isSessionExpiredCode(readErrCode(error));

const REVOKE_REASONS: [SessionEndReason, string[]][] = [
  ['tenantSuspended', ['tenant_suspended', 'tenantsuspended', 'tenant_disabled', 'tenant', 'suspended']],
  ['accountDisabled', ['account_banned', 'accountbanned', 'banned', 'forbidden', 'user_banned']],
  ['passwordChanged', ['password_changed', 'passwordchanged', 'password_reset', 'password', 'device_reset']],
  ['accountDeleted', ['account_deletion']],
  ['deviceRemoved', ['device_removed']],
];

/** The server's word for why it revoked a session. */
export const revokeReasonOf = (word: string): SessionEndReason | undefined =>
  REVOKE_REASONS.find(([, words]) => words.includes(word))?.[0];

/** What a session-ending refusal of the servers says. */
export function sessionEndReasonOf(refusal: unknown): SessionEndReason {
  switch (readErrCode(refusal)) {
    case ACCOUNT_SUSPENDED:
      return 'accountDisabled';
    case TENANT_SUSPENDED:
      return 'tenantSuspended';
    case SESSION_REVOKED:
      // Somebody has ended it: it did not just expire, and less may stay in this browser.
      return revokeReasonOf(textOf(fieldsOf(fieldsOf(refusal).data).reason)) ?? 'kicked';
    default:
      return 'tokenExpired';
  }
}

/** Whether an answer belongs to a request of an earlier session. */
export const isStaleSessionToken = (requestToken: unknown, currentTokens: unknown[]): boolean =>
  typeof requestToken === 'string' && requestToken !== '' && !currentTokens.includes(requestToken);

let terminator: (reason: SessionEndReason) => void = () => {};

/** The sign-in, which stands above all that can notice the end of a session, installs what ends it. */
export function setSessionTerminator(terminate: (reason: SessionEndReason) => void): void {
  terminator = terminate;
}

/** The one way to end a session from outside. It ends once, and of several reasons the best one is told. */
export const terminateSession = (reason: SessionEndReason): void => terminator(reason);
