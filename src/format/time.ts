import { DAY_MS } from '@/base/durations';
import { serverNow } from '@/base/serverClock';
import { formatRelativeDay } from './dayLabels';
import { clockText, dayNumber, isValidTimestamp, padTwo, type TimeOptions, timeTextsFor } from './timeTexts';

/* Times are milliseconds since the epoch; one that is missing or not above 0 gives "". */
type Time = number | null | undefined;

/** By language. To make one takes longer than to draw a row of a list, and so does getting rid of it. */
const dateFormats = new Map<string, Intl.DateTimeFormat>();

/** The calendar day goes in as a day of UTC: a format that is kept would keep the time zone that it was made in. */
function intlDate(time: number, locale?: string): string {
  const language = timeTextsFor(locale).intl;
  let format = dateFormats.get(language);
  if (!format) {
    format = new Intl.DateTimeFormat(language, { year: 'numeric', month: 'short', day: 'numeric', timeZone: 'UTC' });
    dateFormats.set(language, format);
  }
  return format.format(dayNumber(time) * DAY_MS);
}

export const formatClock = (time: Time, options: TimeOptions = {}) =>
  isValidTimestamp(time) ? clockText(new Date(time), options) : '';

/** Year, short month and day. */
export const formatDate = (time: Time, { locale }: TimeOptions = {}) =>
  isValidTimestamp(time) ? intlDate(time, locale) : '';

export const formatDateTime = (time: Time, options: TimeOptions = {}) =>
  isValidTimestamp(time) ? `${formatDate(time, options)} ${formatClock(time, options)}` : '';

/** "Today", "Yesterday", "Aug 5", or the date with its year. */
export function formatDayLabel(time: Time, options: TimeOptions = {}): string {
  if (!isValidTimestamp(time)) return '';
  const { locale, now = serverNow() } = options;
  const texts = timeTextsFor(locale);
  const daysAgo = dayNumber(now) - dayNumber(time);
  if (daysAgo === 0) return texts.today;
  if (daysAgo === 1) return texts.yesterday;
  const date = new Date(time);
  return date.getFullYear() === new Date(now).getFullYear()
    ? texts.monthDay(date.getMonth(), date.getDate())
    : formatDate(time, options);
}

/** YYYY-MM */
function formatYearMonth(time: Time): string {
  if (!isValidTimestamp(time)) return '';
  const date = new Date(time);
  return `${`${date.getFullYear()}`.padStart(4, '0')}-${padTwo(date.getMonth() + 1)}`;
}

/** A time zone as people call it; '' for one that this device does not know. */
export function timeZoneName(timeZone: string, { locale }: TimeOptions = {}): string {
  try {
    const parts = new Intl.DateTimeFormat(timeTextsFor(locale).intl, {
      timeZone,
      timeZoneName: 'long',
    }).formatToParts();
    return parts.find(({ type }) => type === 'timeZoneName')?.value ?? '';
  } catch {
    return '';
  }
}

/** YYYY-MM-DD */
export const formatIsoDate = (time: Time) =>
  isValidTimestamp(time) ? `${formatYearMonth(time)}-${padTwo(new Date(time).getDate())}` : '';

/** For sentences: a line never ends within the date. */
export const formatUnbrokenDate = (time: Time) => formatIsoDate(time).replaceAll('-', '-\u2060');

/** The day of a message with its clock time; the clock time alone for today. */
export const formatListTime = (time: Time, options: TimeOptions = {}) => formatRelativeDay(time, options, true);

/** The clock time for today, the day alone for the rest. */
export const formatListDay = (time: Time, options: TimeOptions = {}) => formatRelativeDay(time, options, false);
