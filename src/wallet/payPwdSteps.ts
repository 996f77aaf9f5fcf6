/*
 * Decides where the PIN flow starts and where it goes on after a refusal. stepAfterFailure sorts
 * the error with classifyPayError, then sends the person back to the entry that was refused, along
 * with the text to show there.
 */
import { formatDuration } from '@/format/duration';
import { tMobile } from '@/i18n/i18n';
import { classifyPayError, type PayPwdFlowMode } from './payPassword';
import { incorrectText, lockedText } from './pinTexts';
import { walletErrorKey } from './walletErrors';

export type PayPwdStep = 'login' | 'old' | 'newPin' | 'confirm';

export const firstStep = (mode: PayPwdFlowMode): PayPwdStep => (mode === 'change' ? 'old' : 'login');

interface NextStep {
  step: PayPwdStep;
  message: string;
  /**
   * Present only when the flow itself has to become another one.
   */
  mode?: PayPwdFlowMode;
  /** until when this device may not set a PIN */
  freshUntil?: number;
}

/** Where to go on after the server refused the new PIN; "done": it is set already. */
export function stepAfterFailure(error: unknown): NextStep | 'done' {
  const failure = classifyPayError(error);
  switch (failure.kind) {
    case 'alreadySet':
      return 'done';
    case 'loginPasswordWrong':
      return { step: 'login', message: tMobile('payPwdWrongLogin') };
    case 'reauthLocked': {
      // A wait that is missing or 0 gets the text without a duration.
      const { retryAfterSec = 0 } = failure;
      const message =
        retryAfterSec > 0
          ? tMobile('payPwdReauthLockedFor', { v1: formatDuration(retryAfterSec) })
          : tMobile('errCodeWalletPayReauthLocked');
      return { step: 'login', message };
    }
    case 'fresh':
      // The message stays empty because the time travels in freshUntil, which is undefined if the
      // server named none.
      return { step: 'login', message: '', freshUntil: failure.allowedAt };
    case 'incorrect':
      return { step: 'old', message: incorrectText(failure) };
    case 'locked':
      return { step: 'old', message: lockedText(failure.retryAfterSec) };
    case 'notSet':
      // Without a stored PIN there is no old one to ask for, so the flow turns into a setup and
      // begins with the login password.
      return { step: 'login', message: '', mode: 'setup' };
    default:
      return { step: 'newPin', message: tMobile(walletErrorKey(error)) };
  }
}
