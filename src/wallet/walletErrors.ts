import { errorTextKey, readErrCode } from '@/api/errorText';
import { fieldsOf, recordOf } from '@/base/records';

/** Codes that screens act on; all others only become a text. */
export const WALLET_ERR = {
  loginPasswordWrong: 20001,
  disabled: 20200,
  forbidden: 20202,
  tooFrequent: 20214,
  idempotencyMismatch: 20217,
  depositBelowMin: 20220,
  depositAboveMax: 20221,
  tooManyDeposits: 20222,
  invalidPayoutAddress: 20224,
  payoutAccountLimit: 20225,
  payoutAccountNotFound: 20226,
  payeeUnresolved: 20230,
  quoteExpired: 20231,
  depositTxCredited: 20242,
  depositTxHashInvalid: 20243,
  depositCoinDisabled: 20247,
  payPwdNotSet: 20248,
  payPwdIncorrect: 20249,
  payPwdLocked: 20250,
  payTicketInvalid: 20251,
  payPwdAlreadySet: 20252,
  payPwdTooWeak: 20253,
  payReauthLocked: 20254,
  depositReservationExpired: 20256,
  freshDevice: 21503,
} as const;

const TEXT_KEYS: Readonly<Record<number, string>> = {
  1203: 'errCodeNotInGroup',
  1204: 'errCodeGroupDismissed',
  1402: 'errCodeMutedInGroup',
  1403: 'errCodeGroupMutedAll',
  20001: 'payPwdWrongLogin',
  20200: 'errCodeWalletDisabled',
  20201: 'errCodeInsufficientBalance',
  20202: 'errCodeWalletDisabled',
  20203: 'errCodeWalletUnavailable',
  20204: 'errCodeDailyLimitReached',
  20205: 'errCodeTransferFriendOnly',
  20206: 'errCodeAmountExceedLimit',
  20207: 'errCodePacketUnavailable',
  20208: 'errCodePacketEmpty',
  20209: 'errCodeBelowMinWithdraw',
  20210: 'errCodeWithdrawDailyLimit',
  20211: 'errCodeWalletUnavailable',
  20212: 'errCodeWithdrawNotFound',
  20213: 'errCodeWithdrawReviewed',
  20214: 'errCodeTooFrequent',
  20215: 'errCodeWalletUnavailable',
  20216: 'errCodeWalletCurrencyInvalid',
  20217: 'errCodeWalletIdempotencyMismatch',
  20218: 'errCodeWalletCoinNetworkUnsupported',
  20219: 'errCodeWalletDepositChannelNotFound',
  20220: 'errCodeWalletDepositBelowMin',
  20221: 'errCodeWalletDepositAboveMax',
  20222: 'errCodeWalletTooManyPendingDeposits',
  20224: 'errCodeWalletInvalidPayoutAddress',
  20225: 'errCodeWalletPayoutAccountLimit',
  20226: 'errCodeWalletPayoutAccountNotFound',
  20230: 'errCodeWalletPayeeUnresolved',
  20231: 'errCodeWalletQuoteExpired',
  20242: 'errCodeWalletDepositTxCredited',
  20243: 'errCodeWalletDepositTxHashInvalid',
  20244: 'errCodeWalletFundsBoundary',
  20247: 'errCodeWalletDepositCoinDisabled',
  20248: 'errCodeWalletPayPwdNotSet',
  20249: 'errCodeWalletPayPwdIncorrect',
  20250: 'errCodeWalletPayPwdLocked',
  20251: 'errCodeWalletPayTicketInvalid',
  20252: 'errCodeWalletPayPwdAlreadySet',
  20253: 'errCodeWalletPayPwdTooWeak',
  20254: 'errCodeWalletPayReauthLocked',
  20255: 'errCodeWalletDepositAmountBusy',
  20256: 'errCodeWalletDepositReservationExpired',
  20259: 'errCodeWalletDepositTxAlreadySubmitted',
  20260: 'errCodeWalletDepositClientOutdated',
  21503: 'errCodeFreshDevice',
};

/** Key of the text for a failed wallet request; texts with a placeholder get its value from the screen. */
export const walletErrorKey = (error: unknown, fallback?: string): string =>
  errorTextKey(error, TEXT_KEYS, { fallback });

/** The wallet is not open to this user: a state of its own, not a failure. */
export function isWalletUnavailable(error: unknown): boolean {
  const code = readErrCode(error);
  return code === WALLET_ERR.disabled || code === WALLET_ERR.forbidden;
}

function integerIn(holder: unknown, field: string): number | undefined {
  const value = recordOf(holder)?.[field];
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  const number = isNumeric ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? Math.trunc(number) : undefined;
}

/** A whole number that the server sent along with a refusal, such as a limit or a time. */
export function walletErrorField(error: unknown, field: string): number | undefined {
  const { data, errDlt } = fieldsOf(error);
  return integerIn(data, field) ?? integerIn(errDlt, field);
}
