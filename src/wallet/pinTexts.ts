/*
 * Words a locked or a mistyped PIN, naming the wait or the tries left where these are known.
 */
import { formatDuration } from '@/format/duration';
import { tMobile } from '@/i18n/i18n';
import type { PayFailure } from './payPassword';

export const lockedText = (retryAfterSec = 0) =>
  retryAfterSec > 0
    ? tMobile('payPwdLockedFor', { v1: formatDuration(retryAfterSec) })
    : tMobile('errCodeWalletPayPwdLocked');

/**
 * 0 tries left is still a number and gets shown; only undefined leads to the general text.
 */
export const incorrectText = ({ remaining }: Extract<PayFailure, { kind: 'incorrect' }>) =>
  remaining === undefined
    ? tMobile('errCodeWalletPayPwdIncorrect')
    : tMobile('payPwdWrongRemaining', { v1: remaining, count: remaining });
