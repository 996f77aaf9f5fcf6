import { clamp } from './numbers';
import { readLocal, writeLocal } from './storage';

const AHEAD_KEY = 'vrel.serverAhead';
/** The date of an answer is given in whole seconds. */
const DATE_STEP_MS = 1000;

let ahead: number | undefined;

/**
 * By how much the server's clock is ahead of this device's, which may be wrong by hours. Read with the first use: the
 * platform, which has no such storage, brings this file along.
 */
function clockAhead(): number {
  ahead ??= Number(readLocal(AHEAD_KEY)) || 0;
  return ahead;
}

/** The time now, for whatever is compared with a time that the server gave, or is sent to it. */
export const serverNow = (): number => Date.now() + clockAhead();

/**
 * Learns from the date of an answer, which was written at some moment between question and answer. A clock that may be
 * right is left alone.
 */
export function noteServerDate(date: unknown, askedAt: number, answeredAt = Date.now()): void {
  const time = typeof date === 'string' ? Date.parse(date) : Number.NaN;
  if (Number.isNaN(time) || answeredAt < askedAt) return;
  const learned = clamp(clockAhead(), time - answeredAt, time + DATE_STEP_MS - askedAt);
  if (learned === ahead) return;
  ahead = learned;
  writeLocal(AHEAD_KEY, String(learned));
}
