import { delay } from '@/base/timers';
import { isUnanswered, readErrCode } from './errorText';

const MAX_RETRIES = 3;
const MAX_DELAY_MS = 8000;
const JITTER = 0.2;
/** Refusals below this code are final. */
const PASSING_CODES_FROM = 10_000;

interface RetryOptions {
  retries?: number;
  /** before the first retry; doubles with each */
  delayMs?: number;
  isRetryable?: (error: unknown) => boolean;
  random?: () => number;
  sleep?: (ms: number) => Promise<void>;
}

const isPassing = (error: unknown) => isUnanswered(error) || Number(readErrCode(error)) >= PASSING_CODES_FROM;

/** For work that may be done twice without harm. */
export async function withRetry<T>(operation: () => Promise<T>, options: RetryOptions = {}): Promise<T> {
  const { retries = 2, delayMs = 1000, isRetryable = isPassing, random = Math.random, sleep = delay } = options;
  const limit = Math.min(MAX_RETRIES, Math.trunc(retries));
  for (let retry = 1; ; retry += 1) {
    try {
      return await operation();
    } catch (error) {
      if (retry > limit || !isRetryable(error)) throw error;
      await sleep(Math.min(MAX_DELAY_MS, Math.round(delayMs * 2 ** (retry - 1) * (1 + JITTER * random()))));
    }
  }
}
