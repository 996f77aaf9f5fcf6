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

const ACCOUNT_SUSPENDED = 20012;
const TENANT_SUSPENDED = 20027;
const ACCOUNT_REVOKED_CODES = [ACCOUNT_SUSPENDED, TENANT_SUSPENDED, 20101];
const SESSION_EXPIRED_CODES = [1501, 1502, 1503, 1504, 1505, 1506, 1507, ...ACCOUNT_REVOKED_CODES];

export const isSessionExpiredCode = (value: unknown) => SESSION_EXPIRED_CODES.includes(toErrCode(value) ?? 0);
export const isAccountRevokedCode = (value: unknown) => ACCOUNT_REVOKED_CODES.includes(toErrCode(value) ?? 0);
export const isSessionExpiredError = (error: unknown) => isSessionExpiredCode(readErrCode(error));

/** What a session-ending code of the servers says. */
export function sessionEndReasonOf(value: unknown): SessionEndReason {
  const code = toErrCode(value);
  if (code === ACCOUNT_SUSPENDED) return 'accountDisabled';
  return code === TENANT_SUSPENDED ? 'tenantSuspended' : 'tokenExpired';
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
