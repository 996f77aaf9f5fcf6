/*
 * Checks how times, ages and durations are worded in English and Chinese. Labels that depend on
 * the present are measured from one fixed moment, handed over in the options, so the real clock
 * does not matter. The times are built from local calendar fields, as the labels also go by the
 * local day.
 */
import { expect, test } from 'vitest';
import { formatMomentAge } from './dayLabels';
import { formatAgo, formatClockDuration, formatCountdown, formatDuration, formatRoundedDuration } from './duration';
import { formatClock, formatDayLabel, formatListDay, formatListTime } from './time';

/**
 * Months count from 0, so the default 7 is August.
 */
const at = (day: number, hour: number, minute = 0, month = 7, year = 2024) =>
  new Date(year, month, day, hour, minute).getTime();
const now = at(14, 9, 30);
const en = { locale: 'en', use24h: true, now };
const zh = { ...en, locale: 'zh-CN' };

// Calendar days decide, not hours: 23:00 on the 13th is only 10.5 hours before now, yet reads as
// yesterday.
test.each([
  ['today', at(14, 0, 5), '00:05', '00:05'],
  ['yesterday, less than a day ago', at(13, 23), 'Yesterday', 'Yesterday 23:00'],
  ['four days ago', at(10, 8), 'Sat', 'Sat 08:00'],
  ['a week ago', at(7, 8), 'Aug 7', 'Aug 7 08:00'],
  ['last year', at(31, 8, 0, 11, 2023), '2023/12/31', '2023/12/31 08:00'],
  ['later', at(16, 8), 'Aug 16', 'Aug 16 08:00'],
  ['no time', 0, '', ''],
])('in a list: %s', (_, time, day, dayAndTime) => {
  expect(formatListDay(time, en)).toBe(day);
  expect(formatListTime(time, en)).toBe(dayAndTime);
});

test('ages of posts', () => {
  const age = (ms: number) => formatMomentAge(now - ms, en);
  // 30 hours back is 03:30 on the 13th, 40 hours back is 17:30 on the 12th, already two calendar
  // days away. The -5 is a post from slightly ahead of now.
  expect([59_000, 59 * 60_000, 3_600_000, 30 * 3_600_000, 40 * 3_600_000, -5].map(age)).toEqual([
    'Just now',
    '59 min ago',
    '1 h ago',
    'Yesterday',
    'Aug 12',
    'Just now',
  ]);
});

test('clock and day in both languages', () => {
  expect(formatClock(at(14, 0, 5), { ...en, use24h: false })).toBe('12:05 AM');
  expect(formatClock(at(14, 12, 30), { ...zh, use24h: false })).toBe('下午12:30');
  expect(formatDayLabel(at(3, 8), zh)).toBe('8月3日');
  expect(formatDayLabel(at(3, 8, 0, 7, 2023), en)).toBe('Aug 3, 2023');
});

test('durations', () => {
  expect(formatDuration(0, en)).toBe('1 second');
  expect(formatDuration(3661, en)).toBe('1 hour 1 minute 1 second');
  expect(formatDuration(7200, zh)).toBe('2 小时');
  // Seconds round up to whole minutes: 61 s gives 2 minutes, and 86,370 s gives 1,440 minutes,
  // which is a full day.
  expect([61, 25 * 3600, 86_370].map((s) => formatRoundedDuration(s * 1000, en))).toEqual([
    '2 minutes',
    '1 day 1 hour',
    '1 day',
  ]);
  expect(formatAgo(2 * 86_400_000, en)).toBe('2 days ago');
  expect([59, 3600].map(formatClockDuration)).toEqual(['00:59', '1:00:00']);
  // A started second counts as whole, so 1 ms still shows 00:01; minutes run past 59 instead of
  // turning into hours.
  expect([0, 1, 61_000, 6_000_000].map(formatCountdown)).toEqual(['00:00', '00:01', '01:01', '100:00']);
});
