import { create } from 'zustand';
import type { DeviceChallenge, DeviceLimit } from '@/api/deviceApi';
import { MINUTE_MS } from '@/base/durations';
import { isRecord, textOf } from '@/base/records';
import { serverNow } from '@/base/serverClock';
import { keepForNextPage, keptForNextPage, removeSession } from '@/base/storage';
import { forgetRegisterForm, readRegisterForm, readRegistering } from './accountMemory';

export type AuthStep = 'login' | 'device' | 'register' | 'forgot';

interface AuthNotice {
  /** a key of the `mobile` texts */
  key: string;
  values?: Record<string, unknown>;
  /** absent: something went wrong */
  tone?: 'info';
  /** makes the same text a second time a new notice */
  seq: number;
}

interface AuthPrefill {
  account?: string;
  clearPassword?: boolean;
  seq: number;
}

interface AuthFlow {
  /** begins with "login" */
  stack: AuthStep[];
  /** slides out over the top of the stack */
  leaving: AuthStep | null;
  challenge: DeviceChallenge | null;
  limit: DeviceLimit | null;
  /** shown once by the login page */
  notice: AuthNotice | null;
  /** taken once by the login page */
  prefill: AuthPrefill | null;
  /** as typed last into the login or the registration form */
  account: string;
  /** what the forgotten-password page begins with */
  forgotPhone: string;
}

const START: AuthFlow = {
  stack: ['login'],
  leaving: null,
  challenge: null,
  limit: null,
  notice: null,
  prefill: null,
  account: '',
  forgotPhone: '',
};

/** The sign-in screens on top of each other, and what one hands to the next. */
export const useAuthFlowStore = create<AuthFlow>()(() => START);
const { getState, setState } = useAuthFlowStore;

let lastSeq = 0;

const VERIFICATION_KEY = 'vq.deviceVerification';
/** As long as a login code holds. */
const VERIFICATION_LIFE_MS = 10 * MINUTE_MS;

/** Who looks the login code up in another app, or waits to be let in, may come back to a page that begins anew. */
function keepVerification({ stack, challenge, account }: AuthFlow): void {
  if (challenge && stack.includes('device')) {
    const waitMs = (challenge.recovery?.eligibleAt ?? 0) - serverNow();
    keepForNextPage(VERIFICATION_KEY, { challenge, account }, Math.max(VERIFICATION_LIFE_MS, waitMs));
  } else {
    removeSession(VERIFICATION_KEY);
  }
}

/**
 * Begins with the login page, or with the verification or the registration that the page before this one had open.
 * Gives what ends it.
 */
export function startAuthFlow(): () => void {
  const { challenge, account } = keptForNextPage(VERIFICATION_KEY) ?? {};
  setState(START);
  if (isRecord(challenge)) {
    setState({ account: textOf(account) });
    enterDeviceStep({ challenge: challenge as unknown as DeviceChallenge });
  } else if (readRegisterForm() && !readRegistering()) {
    pushAuthStep('register');
  }
  const stopKeeping = useAuthFlowStore.subscribe(keepVerification);
  return () => {
    stopKeeping();
    // What was open must not come back with the login page after a sign-out.
    setState(START);
    removeSession(VERIFICATION_KEY);
    forgetRegisterForm();
  };
}

export function pushAuthStep(step: AuthStep): void {
  const { stack, leaving } = getState();
  if (stack.at(-1) === step) return;
  setState({ stack: [...stack, step], leaving: leaving === step ? null : leaving });
}

export function popAuthStep(): boolean {
  const { stack } = getState();
  const top = stack.at(-1);
  if (stack.length <= 1 || !top) return false;
  setState({ stack: stack.slice(0, -1), leaving: top });
  return true;
}

export const clearAuthLeaving = () => setState({ leaving: null });

interface FlowReset {
  notice?: Omit<AuthNotice, 'seq'>;
  account?: string;
  clearPassword?: boolean;
}

/** Back to the login page, with a word of explanation or a form that is filled already. */
export function resetAuthFlow({ notice, account, clearPassword }: FlowReset): void {
  const { stack } = getState();
  const hasPrefill = account !== undefined || clearPassword;
  setState({
    stack: ['login'],
    leaving: stack.length > 1 ? (stack.at(-1) ?? null) : null,
    notice: notice ? { ...notice, seq: ++lastSeq } : null,
    prefill: hasPrefill ? { account, clearPassword, seq: ++lastSeq } : null,
  });
}

export function enterDeviceStep({ challenge, limit }: { challenge?: DeviceChallenge; limit?: DeviceLimit }): void {
  setState({ challenge: challenge ?? null, limit: limit ?? null });
  pushAuthStep('device');
}

/** What has become of a verification; by now another one may be open. */
export const renewChallenge = (challengeID: string, changes: Partial<DeviceChallenge> = {}) =>
  setState(({ challenge }) =>
    challenge?.challengeID === challengeID ? { challenge: { ...challenge, ...changes } } : {},
  );

export function takeAuthNotice(): AuthNotice | null {
  const { notice } = getState();
  if (notice) setState({ notice: null });
  return notice;
}

export function takeAuthPrefill(): AuthPrefill | null {
  const { prefill } = getState();
  if (prefill) setState({ prefill: null });
  return prefill;
}

/** Whether the person has opened another screen over the login page. */
export const isLoginCovered = () => getState().stack.length > 1;

/** Tells the login page under the registration that an account may exist. */
export const offerLogin = (account: string) =>
  setState({
    notice: { key: 'register.maybeOwn', tone: 'info', seq: ++lastSeq },
    prefill: { account, seq: ++lastSeq },
  });

export const setAuthAccount = (account: string) => setState({ account });

export function openForgotPassword(phone: string): void {
  setState({ forgotPhone: phone });
  pushAuthStep('forgot');
}
