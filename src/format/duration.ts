/*
 * Turns lengths of time into text, either in words of the locale or in digits as on a clock. The
 * word forms take their texts from timeTextsFor, and the rounded form only rounds before it hands
 * over to formatDuration. The clock forms share clockParts. Some functions take seconds and others
 * milliseconds, as the parameter or the first division shows.
 */
import { padTwo, type TimeOptions, timeTextsFor } from './timeTexts';

const MINUTE_S = 60;
const HOUR_S = 3600;
const DAY_S = 86_400;
const UNITS = [
  ['day', DAY_S],
  ['hour', HOUR_S],
  ['minute', MINUTE_S],
  ['second', 1],
] as const;

/**
 * Undefined, NaN, infinite and negative values all become 0.
 */
const wholeSeconds = (seconds: number | undefined) =>
  Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds ?? 0)) : 0;

/** "1 hour 5 minutes", at least one second. */
export function formatDuration(seconds: number | undefined, { locale }: TimeOptions = {}): string {
  const texts = timeTextsFor(locale);
  let rest = Math.max(1, wholeSeconds(seconds));
  const parts: string[] = [];
  // Goes from the largest unit down, each taking its share of the rest: 3900 leaves 300 after one
  // hour, which gives 5 minutes.
  for (const [unit, length] of UNITS) {
    const count = Math.floor(rest / length);
    rest -= count * length;
    if (count) parts.push(texts.unit(unit, count));
  }
  return parts.join(' ');
}

/** How long something still takes: whole minutes rounded up, from one day on whole hours. */
export function formatRoundedDuration(ms: number, options: TimeOptions = {}): string {
  const seconds = ms > 0 ? Math.ceil(ms / 1000) : 0;
  // 61 seconds become 2 minutes, and nothing left still gives 1 minute. From a day on it is the
  // nearest hour, so 88,000 seconds (24.4 hours) become 1 day.
  const rounded =
    seconds >= DAY_S
      ? Math.round(seconds / HOUR_S) * HOUR_S
      : Math.max(MINUTE_S, Math.ceil(seconds / MINUTE_S) * MINUTE_S);
  return formatDuration(rounded, options);
}

export function formatAgo(ms: number, { locale }: TimeOptions = {}): string {
  const texts = timeTextsFor(locale);
  const seconds = Math.floor(ms / 1000);
  // A negative age, as from clocks that differ, also lands here.
  if (seconds < MINUTE_S) return texts.justNow;
  if (seconds < HOUR_S) return texts.agoMinutes(Math.floor(seconds / MINUTE_S));
  if (seconds < DAY_S) return texts.agoHours(Math.floor(seconds / HOUR_S));
  return texts.agoDays(Math.floor(seconds / DAY_S));
}

function clockParts(seconds: number | undefined) {
  const total = wholeSeconds(seconds);
  const hours = Math.floor(total / HOUR_S);
  return { hours, minutes: Math.floor((total % HOUR_S) / MINUTE_S), seconds: padTwo(total % MINUTE_S) };
}

/** "03:25", "1:03:25" */
export function formatClockDuration(duration: number | undefined): string {
  const { hours, minutes, seconds } = clockParts(duration);
  return `${hours ? `${hours}:` : ''}${padTwo(minutes)}:${seconds}`;
}

/** "3:25", "1:03:25" */
export function formatMediaDuration(duration: number | undefined): string {
  const { hours, minutes, seconds } = clockParts(duration);
  return hours ? `${hours}:${padTwo(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

/** What is left in minutes and seconds: "04:59", "100:00" */
export function formatCountdown(ms: number): string {
  // Rounded up, so 1 ms left still shows "00:01" and "00:00" appears only at the end.
  const seconds = Math.ceil(Math.max(0, ms) / 1000);
  return `${padTwo(Math.floor(seconds / MINUTE_S))}:${padTwo(seconds % MINUTE_S)}`;
}
