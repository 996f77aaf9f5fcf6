import { getUserID } from '@/api/credentials';
import { HOUR_MS } from '@/base/durations';
import { newOperationID } from '@/base/ids';
import { isRecord } from '@/base/records';
import {
  keepForNextPage,
  keptForNextPage,
  readLocal,
  readSession,
  removeLocal,
  removeSession,
  writeLocal,
  writeSession,
} from '@/base/storage';
import type { RegisterForm } from './registerForm';

const LAST_ACCOUNT_KEY = 'vrel_last_login_account';
const SIGNING_OUT_KEY = 'vrel_signing_out';
const LOGIN_NOTICE_KEY = 'vq.loginNotice';
const SETUP_PENDING_KEY = 'vrel_security_setup_pending';

// The account name that the login form begins with; it stays when a person signs out

export const readLastLoginAccount = () => readLocal(LAST_ACCOUNT_KEY) ?? '';
export const saveLastLoginAccount = (account: string) => void writeLocal(LAST_ACCOUNT_KEY, account);

// The name of an account whose registration nobody has answered yet: it may exist, and its owner not know

const REGISTERING_KEY = 'vrel_registering';

export const readRegistering = () => readLocal(REGISTERING_KEY) ?? '';
export const markRegistering = (account: string) => void writeLocal(REGISTERING_KEY, account);
export const clearRegistering = () => removeLocal(REGISTERING_KEY);

// What is typed into the registration form, without its secrets: who fetches the invitation from another app may come
// back to a page that begins anew

const REGISTER_FORM_KEY = 'vq.registerForm';
const REGISTER_FORM_LIFE_MS = HOUR_MS;

export function keepRegisterForm(form: RegisterForm): void {
  const { account, nickname, areaCode, phoneNumber, questionID, agreed } = form;
  const fields = { account, nickname, areaCode, phoneNumber, questionID, agreed };
  keepForNextPage(REGISTER_FORM_KEY, { fields }, REGISTER_FORM_LIFE_MS);
}
export function readRegisterForm(): Partial<RegisterForm> | undefined {
  const fields = keptForNextPage(REGISTER_FORM_KEY)?.fields;
  return isRecord(fields) ? fields : undefined;
}
export const forgetRegisterForm = () => removeSession(REGISTER_FORM_KEY);

// A sign-out that the end of the app may cut off

export const markSigningOut = () => void writeLocal(SIGNING_OUT_KEY, getUserID());
/** Not for somebody else, who has signed in in another tab since. */
export const isSigningOutMarked = () => {
  const leaving = readLocal(SIGNING_OUT_KEY);
  return leaving !== null && ['', leaving].includes(getUserID());
};
export const clearSigningOutMark = () => removeLocal(SIGNING_OUT_KEY);

// What the login page says after the reload that ended a session

type LoginNotice = 'deviceRemoved' | 'passwordChanged';

const NOTICE_LIFE_MS = 60_000;
/** Tells the page that wrote a notice from the one that it is for. */
const pageToken = newOperationID();

export const writeLoginNotice = (reason: LoginNotice) =>
  void writeSession(LOGIN_NOTICE_KEY, `${pageToken}|${Date.now()}|${reason}`);

/** The notice that the page before this one left; it is given once. */
export function readLoginNotice(): LoginNotice | undefined {
  const [token, time, reason] = readSession(LOGIN_NOTICE_KEY)?.split('|') ?? [];
  if (token === undefined || token === pageToken) return undefined;
  removeSession(LOGIN_NOTICE_KEY);
  if (!(Date.now() - Number(time) <= NOTICE_LIFE_MS)) return undefined;
  return reason === 'deviceRemoved' || reason === 'passwordChanged' ? reason : undefined;
}

// How often a person put off the set-up of a phone number and a security question

const skipsKey = () => `vrel_security_setup_skips_${getUserID()}` as const;
const skipCount = () => Number(readLocal(skipsKey())) || 0;

export function setNeedSecuritySetup(isNeeded: boolean): void {
  if (isNeeded) writeSession(SETUP_PENDING_KEY, '1');
  else removeSession(SETUP_PENDING_KEY);
}

export function noteSecuritySetupDone(): void {
  removeLocal(skipsKey());
  setNeedSecuritySetup(false);
}

export const securitySetupSkips = {
  maxSkip: 3,
  skipCount,
  /** Puts it off until the next sign-in. */
  bumpSkip(): void {
    writeLocal(skipsKey(), String(skipCount() + 1));
    setNeedSecuritySetup(false);
  },
  /** After a sign-in that asked for the set-up, until it is done or put off. */
  isPending: () => readSession(SETUP_PENDING_KEY) !== null,
};

// An end of the session that a tab of this browser brings about

const OWN_END_KEY = 'vrel.ownSessionEnd';
const OWN_END_MS = 60_000;

/** Tells the other tabs of this browser why their session is about to end; '' takes it back. */
export function noteOwnSessionEnd(reason: string): void {
  if (reason) writeLocal(OWN_END_KEY, `${Date.now()} ${reason}`);
  else removeLocal(OWN_END_KEY);
}

/** Why a tab of this browser has just ended the session, '' when none has. */
export function ownSessionEnd(): string {
  const [at, reason = ''] = (readLocal(OWN_END_KEY) ?? '').split(' ');
  return Date.now() - Number(at) < OWN_END_MS ? reason : '';
}
