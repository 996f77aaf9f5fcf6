/*
 * Chooses one of three cards for an official notice from the custom payload of its message: the
 * login code with its details, a link to the verification settings, or a plain notice. The payload
 * is untyped, so texts and times are narrowed one by one before they reach the card.
 */
import { textOf } from '@/base/records';
import type { ImMessage } from '@/im/types';
import { customPayloadData } from './customPayload';

const VERIFICATION_LINK = 'vrel://settings/verification';
const VERIFICATION_KEYS = [
  'verification.notify.approved',
  'verification.notify.rejected',
  'verification.notify.revoked',
];

/** Times are milliseconds since the epoch, 0 when missing. */
export interface VerifyCodeParams {
  code: string;
  deviceName: string;
  region: string;
  requestedAt: number;
  expiresAt: number;
}

export type NoticeCardKind =
  { card: 'verifyCode'; params: VerifyCodeParams } | { card: 'link'; route: 'verification' } | { card: 'notice' };

/**
 * Text is not converted: 12.9 gives 12, while "12" counts as missing and gives 0.
 */
const wholeOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? Math.trunc(value) : 0);

function verifyCodeParamsOf(data: Record<string, unknown>): VerifyCodeParams {
  const params = (typeof data.params === 'object' && data.params !== null ? data.params : {}) as Record<
    keyof VerifyCodeParams,
    unknown
  >;
  return {
    code: textOf(params.code),
    deviceName: textOf(params.deviceName),
    region: textOf(params.region),
    requestedAt: wholeOf(params.requestedAt),
    expiresAt: wholeOf(params.expiresAt),
  };
}

/**
 * An expiry of 0 is unknown and never expires; otherwise the exact moment of expiry already
 * counts.
 */
export const isVerifyCodeExpired = ({ expiresAt }: VerifyCodeParams, now: number): boolean =>
  expiresAt > 0 && now >= expiresAt;

/** The card that an official notice is drawn with. */
export function noticeCardOf(message: ImMessage): NoticeCardKind {
  const data = customPayloadData(message);
  const key = textOf(data.i18nKey);
  // Tested before the link, so a code notice that also carries the verification link still shows
  // its code.
  if (key === 'device_verify_code') return { card: 'verifyCode', params: verifyCodeParamsOf(data) };
  if (data.link === VERIFICATION_LINK || VERIFICATION_KEYS.includes(key))
    return { card: 'link', route: 'verification' };
  return { card: 'notice' };
}
