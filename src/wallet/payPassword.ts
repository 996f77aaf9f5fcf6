/*
 * Turns the wallet's PIN requests into calls that the rest of the wallet can use: it reads the
 * status defensively, sorts refusals into failure kinds, and opens the page that sets, changes or
 * resets the PIN. A caller that gets a refusal passes it to classifyPayError and acts on the kind.
 * A caller that needs a PIN first awaits openPayPwdFlow, which settles once the page has answered
 * or was left.
 */
import { toErrCode } from '@/api/errorText';
import { transformPassword } from '@/api/transformPassword';
import { fieldsOf, finiteOf } from '@/base/records';
import { createPageRequests } from '@/mobile/shell/frame/pageRequests';
import {
  changePayPwd,
  checkPayLogin,
  getPayPwdStatus,
  type PayBinding,
  resetPayPwd,
  setPayPwd,
  verifyPayPwd,
} from './walletApi';
import { WALLET_ERR } from './walletErrors';

export interface PayPwdStatus {
  isSet: boolean;
  locked: boolean;
  /** how long it stays locked */
  retryAfterSec: number;
}

export async function readPayPwdStatus(): Promise<PayPwdStatus> {
  const { isSet, locked, retryAfterSec } = fieldsOf(await getPayPwdStatus());
  // Only a literal true counts as set or locked. A missing wait becomes 0 and a fraction is cut
  // off, so 59.9 gives 59.
  return { isSet: isSet === true, locked: locked === true, retryAfterSec: Math.trunc(finiteOf(retryAfterSec) ?? 0) };
}

// Failures

export type PayFailure =
  | { kind: 'loginPasswordWrong' | 'notSet' | 'ticketInvalid' | 'alreadySet' | 'tooWeak' | 'other' }
  | { kind: 'incorrect'; remaining?: number }
  | { kind: 'locked' | 'reauthLocked'; retryAfterSec?: number }
  /** this device signed in too recently */
  | { kind: 'fresh'; allowedAt?: number };

/**
 * Codes whose kind says everything; those that carry a number with them have their own case in
 * classifyPayError.
 */
const PLAIN_KINDS = {
  [WALLET_ERR.loginPasswordWrong]: 'loginPasswordWrong',
  [WALLET_ERR.payPwdNotSet]: 'notSet',
  [WALLET_ERR.payTicketInvalid]: 'ticketInvalid',
  [WALLET_ERR.payPwdAlreadySet]: 'alreadySet',
  [WALLET_ERR.payPwdTooWeak]: 'tooWeak',
} as const;

/**
 * Accepts whatever was thrown: an error without a known code ends as "other", and a missing detail
 * stays undefined instead of becoming 0, so that texts can tell "none left" from "not told".
 */
export function classifyPayError(error: unknown): PayFailure {
  const { errCode, data } = fieldsOf(error);
  const code = toErrCode(errCode);
  const facts = fieldsOf(data);
  const retryAfterSec = finiteOf(facts.retryAfterSec);
  switch (code) {
    case WALLET_ERR.payPwdIncorrect:
      return { kind: 'incorrect', remaining: finiteOf(facts.remainingAttempts) };
    case WALLET_ERR.payPwdLocked:
      return { kind: 'locked', retryAfterSec };
    case WALLET_ERR.payReauthLocked:
      return { kind: 'reauthLocked', retryAfterSec };
    case WALLET_ERR.freshDevice:
      return { kind: 'fresh', allowedAt: finiteOf(facts.allowedAt) };
    default:
      return { kind: PLAIN_KINDS[code as keyof typeof PLAIN_KINDS] ?? 'other' };
  }
}

// Requests

export const checkLoginPassword = (loginPassword: string) => checkPayLogin(transformPassword(loginPassword));

/**
 * Only the login password goes through transformPassword; the PIN is handed to the request
 * unchanged.
 */
export const setupPayPin = (loginPassword: string, pin: string) =>
  setPayPwd({ loginPassword: transformPassword(loginPassword), password: pin });

export const resetPayPin = (loginPassword: string, pin: string) =>
  resetPayPwd({ loginPassword: transformPassword(loginPassword), newPassword: pin });

/**
 * Here the old PIN is the proof, which is why the change flow starts at another step than setup
 * and reset.
 */
export const changePayPin = (oldPin: string, newPin: string) =>
  changePayPwd({ oldPassword: oldPin, newPassword: newPin });

/** Gives the ticket for the one payment that `binding` describes. */
export async function verifyPayPin(pin: string, binding: PayBinding): Promise<string> {
  const payTicket = (await verifyPayPwd({ ...binding, password: pin }))?.payTicket;
  // runWithPayTicket takes an empty ticket for a person who gave up, so a reply without one has to
  // fail here to be seen as an error.
  if (typeof payTicket !== 'string' || !payTicket) throw new Error('payTicket missing');
  return payTicket;
}

// The page that sets, changes and resets the PIN

export type PayPwdFlowMode = 'setup' | 'reset' | 'change';

interface PayPwdFlow {
  mode: PayPwdFlowMode;
  successToast: boolean;
}

/**
 * The answer type has the single value true, so leaving the page can't be mistaken for a stored
 * PIN.
 */
const flows = createPageRequests<PayPwdFlow, true>('pf', '/wallet/paypwd/flow');

/** False when the user leaves the page before the PIN is stored. */
export const openPayPwdFlow = async (mode: PayPwdFlowMode, { successToast = true } = {}): Promise<boolean> =>
  (await flows.ask({ mode, successToast })) === true;

export const getPayPwdFlowRequest = flows.find;
export const completePayPwdFlow = (requestID: string) => flows.answer(requestID, true);
export const disposePayPwdFlow = flows.drop;
