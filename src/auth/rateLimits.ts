import { useEffect, useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { serverNow } from '@/base/serverClock';
import { formatDuration } from '@/format/duration';
import { tMobile } from '@/i18n/i18n';
import { retryAfterOf } from './accountErrors';
import { normalizeAccount } from './accountRules';

const LOGIN_LOCKED_CODE = 20024;

/** Until when each account may not try to sign in. */
class LoginRateLimitMemory {
  private readonly endsAt = new Map<string, number>();

  markLimited(account: string, seconds: number, now: number): void {
    this.endsAt.set(normalizeAccount(account), now + seconds * 1000);
  }

  remainSecondsFor(account: string, now: number): number {
    const key = normalizeAccount(account);
    const left = (this.endsAt.get(key) ?? now) - now;
    if (left > 0) return Math.ceil(left / 1000);
    this.endsAt.delete(key);
    return 0;
  }

  /** After a new password the server counts anew. */
  forget(): void {
    this.endsAt.clear();
  }
}

/** Kept as long as the page lives, over every visit of the login page. */
export const loginRateLimits = new LoginRateLimitMemory();

/** For whoever gives a password that was given wrongly too often; undefined for every other failure. */
export function tooManyTriesText(error: unknown): string | undefined {
  const seconds = readErrCode(error) === LOGIN_LOCKED_CODE ? retryAfterOf(error) : undefined;
  return seconds ? tMobile('login.rateLimitedCountdown', { v1: formatDuration(seconds) }) : undefined;
}

const TICK_MS = 1000;

/** The time now; the component is drawn again every second while that is needed. */
export function useTickingNow(active: boolean): number {
  const [, setTick] = useState(0);
  useEffect(() => {
    if (!active) return;
    const timer = setInterval(() => setTick((tick) => tick + 1), TICK_MS);
    return () => clearInterval(timer);
  }, [active]);
  return serverNow();
}

export const secondsUntil = (deadline: number, now: number) => Math.max(0, Math.ceil((deadline - now) / 1000));
