import { readErrCode, toErrCode } from './errorText';

/** What ended the session, for whoever shows it. */
export interface SessionExpiredReport {
  messageKey: string;
  /** who noticed */
  source: 'http' | 'selfInfo' | 'restore' | 'sdk';
  code?: number;
}

const ACCOUNT_SUSPENDED = 20012;
const TENANT_SUSPENDED = 20027;
const ACCOUNT_REVOKED_CODES = [ACCOUNT_SUSPENDED, TENANT_SUSPENDED, 20101];
const SESSION_EXPIRED_CODES = [1501, 1502, 1503, 1504, 1505, 1506, 1507, ...ACCOUNT_REVOKED_CODES];
const SESSION_EXPIRY_FALLBACK_MS = 10_000;

export const isSessionExpiredCode = (value: unknown) => SESSION_EXPIRED_CODES.includes(toErrCode(value) ?? 0);
export const isAccountRevokedCode = (value: unknown) => ACCOUNT_REVOKED_CODES.includes(toErrCode(value) ?? 0);
export const isSessionExpiredError = (error: unknown) => isSessionExpiredCode(readErrCode(error));

export function sessionEndMessageKey(code: unknown): string {
  if (code === ACCOUNT_SUSPENDED) return 'errCode.accountSuspended';
  return code === TENANT_SUSPENDED ? 'errCode.tenantSuspended' : 'toast.loginExpiration';
}

/** Whether an answer belongs to a request of an earlier session. */
export const isStaleSessionToken = (requestToken: unknown, currentTokens: unknown[]): boolean =>
  typeof requestToken === 'string' && requestToken !== '' && !currentTokens.includes(requestToken);

type SessionExpiredHandler = (report: SessionExpiredReport) => void;
type ForceReloginNotifier = (code: number, requestToken: string | undefined) => void;
type Action = () => void;

let expiredHandler: SessionExpiredHandler | undefined;
let reloginNotifier: ForceReloginNotifier | undefined;
let deferral: ((action: Action) => void) | undefined;
let lastFallbackAt = Number.NEGATIVE_INFINITY;

/** The sign-in installs what ends the session. */
export function setSessionExpiredHandler(handler: SessionExpiredHandler): void {
  expiredHandler = handler;
}
export const hasSessionExpiredHandler = () => expiredHandler !== undefined;

/** Runs the action unless it ran less than ten seconds ago; says whether it ran. */
export function rateLimitSessionExpiry(action: Action, now: number = Date.now()): boolean {
  if (now - lastFallbackAt < SESSION_EXPIRY_FALLBACK_MS) return false;
  lastFallbackAt = now;
  action();
  return true;
}

export function resetSessionExpiryLimiter(): void {
  lastFallbackAt = Number.NEGATIVE_INFINITY;
}

/** Ends the session; until a sign-in can do that, the fallback tells the user. */
export function reportSessionExpired(report: SessionExpiredReport, fallback: Action): boolean {
  if (!expiredHandler) return rateLimitSessionExpiry(fallback);
  expiredHandler(report);
  return true;
}

/** The message session may hold an expiry back until it knows what ended the session. */
export function setSessionExpiryDeferral(hook: (action: Action) => void): void {
  deferral = hook;
}

export function runSessionExpiryAction(action: Action): void {
  if (deferral) deferral(action);
  else action();
}

export function setForceReloginNotifier(notifier: ForceReloginNotifier): void {
  reloginNotifier = notifier;
}

export function notifyAccountRevoked(code: unknown, requestToken: string | undefined): void {
  const known = toErrCode(code);
  if (known !== undefined) reloginNotifier?.(known, requestToken);
}
