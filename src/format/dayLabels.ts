import { HOUR_MS, MINUTE_MS } from '@/base/durations';
import { serverNow } from '@/base/serverClock';
import { clockText, dayNumber, isValidTimestamp, type TimeOptions, timeTextsFor } from './timeTexts';

/** "Aug 5" in the year of `now`, else "2023/8/5". */
function dateLabel(date: Date, now: number, locale?: string): string {
  return date.getFullYear() === new Date(now).getFullYear()
    ? timeTextsFor(locale).monthDay(date.getMonth(), date.getDate())
    : `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`;
}

/** The clock time for today, then "Yesterday", the weekday, the date; `withTime` adds the clock time to those. */
export function formatRelativeDay(time: number | null | undefined, options: TimeOptions, withTime: boolean): string {
  if (!isValidTimestamp(time)) return '';
  const { locale, now = serverNow() } = options;
  const date = new Date(time);
  const clock = clockText(date, options);
  const daysAgo = dayNumber(now) - dayNumber(time);
  if (daysAgo === 0) return clock;
  const texts = timeTextsFor(locale);
  let day = dateLabel(date, now, locale);
  if (daysAgo === 1) day = texts.yesterday;
  else if (daysAgo >= 2 && daysAgo <= 6) day = texts.weekdays[date.getDay()] ?? day;
  return withTime ? `${day} ${clock}` : day;
}

/** The age of a post, a notification or an order. */
export function formatMomentAge(time: number | null | undefined, options: TimeOptions = {}): string {
  if (!isValidTimestamp(time)) return '';
  const { locale, now = serverNow() } = options;
  const texts = timeTextsFor(locale);
  const age = now - time;
  if (age < MINUTE_MS) return texts.justNow;
  if (age < HOUR_MS) return texts.momentMinutes(Math.floor(age / MINUTE_MS));
  if (age < 24 * HOUR_MS) return texts.momentHours(Math.floor(age / HOUR_MS));
  if (dayNumber(now) - dayNumber(time) === 1) return texts.yesterday;
  return dateLabel(new Date(time), now, locale);
}
