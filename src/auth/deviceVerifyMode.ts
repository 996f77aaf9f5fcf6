/*
 * Decides which step a device verification opens with, and which text keys go with that step.
 * `recoveryState` reduces the recovery facts and the clock to one state, which `deviceVerifyMode`
 * then weighs against the code targets and the security question. The caller passes the time in,
 * so the same input gives the same step.
 */
import type { DeviceChallenge } from '@/api/deviceApi';

export type DeviceVerifyMode = 'code' | 'sq' | 'recovery' | 'limit';
type RecoveryState = 'none' | 'available' | 'pending' | 'ready';

type Recovery = DeviceChallenge['recovery'];

/** Whether a sign-in without any other device can be asked for, waits, or is allowed by now. */
export function recoveryState(recovery: Recovery, now: number): RecoveryState {
  if (!recovery) return 'none';
  const { eligibleAt = 0, available } = recovery;
  // A set time outranks `available`: with eligibleAt 1001, now 1000 gives 'pending' and now 1001
  // gives 'ready'.
  if (eligibleAt > 0) return now >= eligibleAt ? 'ready' : 'pending';
  return available ? 'available' : 'none';
}

type ChallengeFacts = Pick<DeviceChallenge, 'sentTo' | 'fallback' | 'recovery'>;

export const hasCodeTargets = (challenge?: Pick<DeviceChallenge, 'sentTo'> | null) =>
  (challenge?.sentTo?.length ?? 0) > 0;
export const isSecurityQuestionFallback = (challenge?: { fallback?: string } | null) =>
  challenge?.fallback === 'security_question';

/** What the device verification begins with. */
export function deviceVerifyMode(
  challenge: ChallengeFacts | null,
  limitReached: boolean,
  now: number,
): DeviceVerifyMode {
  if (!challenge) return limitReached ? 'limit' : 'code';
  const recovery = recoveryState(challenge.recovery, now);
  // Checked before the code targets, so a request already made is not hidden by a code that went
  // out.
  if (recovery === 'pending' || recovery === 'ready') return 'recovery';
  if (hasCodeTargets(challenge)) return 'code';
  // Reached when no code was sent; a security question wins over a recovery that is merely
  // available.
  return !isSecurityQuestionFallback(challenge) && recovery === 'available' ? 'recovery' : 'sq';
}

/** Keys of the `mobile` texts. */
export const DEVICE_VERIFY_TITLE_KEYS: Record<DeviceVerifyMode, string> = {
  code: 'login.deviceVerify.title',
  sq: 'login.deviceVerify.sq.title',
  recovery: 'login.deviceVerify.recovery.title',
  limit: 'login.deviceVerify.limit.title',
};

export function deviceVerifySubtitleKey(mode: DeviceVerifyMode, hasOtherDevices: boolean): string | undefined {
  if (mode === 'code') return 'login.deviceVerify.sentTo';
  // It says that no other device is signed in.
  return mode === 'sq' && !hasOtherDevices ? 'login.deviceVerify.sq.subtitle' : undefined;
}
