import { clamp } from './numbers';
import { readLocal, writeLocal } from './storage';

const AHEAD_KEY = 'vrel.serverAhead';
/** The date of an answer is given in whole seconds. */
const DATE_STEP_MS = 1000;

/** By how much the server's clock is ahead of this device's, which may be wrong by hours. */
let ahead = Number(readLocal(AHEAD_KEY)) || 0;

/** The time now, for whatever is compared with a time that the server gave, or is sent to it. */
export const serverNow = (): number => Date.now() + ahead;

/**
 * Learns from the date of an answer, which was written at some moment between question and answer. A clock that may be
 * right is left alone.
 */
export function noteServerDate(date: unknown, askedAt: number, answeredAt = Date.now()): void {
  const time = typeof date === 'string' ? Date.parse(date) : Number.NaN;
  if (Number.isNaN(time) || answeredAt < askedAt) return;
  const learned = clamp(ahead, time - answeredAt, time + DATE_STEP_MS - askedAt);
  if (learned === ahead) return;
  ahead = learned;
  writeLocal(AHEAD_KEY, String(learned));
}
