/*
 * Checks the arithmetic on minutes of the day, above all where a span runs past midnight. The
 * cases share one night and look at its edges, since the start belongs to a span and the end does
 * not.
 */
import { expect, test } from 'vitest';
import { afterQuiet, isWithin, liesInside, sleepOf } from './dayHours';

/**
 * From 23:30 to 07:30, which is 480 minutes across midnight.
 */
const night = { start: 1410, end: 450 };
/**
 * Builds local time, as minuteOfDay reads it; month 2 is March.
 */
const at = (hours: number, minutes: number) => new Date(2026, 2, 9, hours, minutes).getTime();

test.each([
  ['inside, before midnight', 1420, night, true],
  ['inside, after midnight', 449, night, true],
  ['at the end', 450, night, false],
  ['in the day', 720, night, false],
  ['the whole day', 3, { start: 0, end: 0 }, true],
])('a span past midnight: %s', (_, minute, span, expected) => {
  expect(isWithin(minute, span)).toBe(expected);
});

test.each([
  ['wholly in the night', { start: 0, end: 300 }, true],
  ['the night itself', night, true],
  ['begins in the night and goes on', { start: 0, end: 480 }, false],
  ['around the night', { start: 1380, end: 480 }, false],
  ['the whole day', { start: 0, end: 0 }, false],
])('a window %s', (_, window, expected) => {
  // The window from 0 to 480 starts 30 minutes into the night and so ends at 510, past its length
  // of 480.
  expect(liesInside(window, night)).toBe(expected);
});

test('what falls into the quiet hours waits for their end', () => {
  expect(afterQuiet(at(12, 0), night)).toBe(at(12, 0));
  expect(afterQuiet(at(3, 15), night)).toBe(at(7, 30));
  // 23:45 is minute 1425, and (450 - 1425 + 1440) % 1440 gives 465 minutes, which leads to the
  // next day.
  expect(afterQuiet(at(23, 45), night)).toBe(new Date(2026, 2, 10, 7, 30).getTime());
  expect(afterQuiet(at(3, 15), null)).toBe(at(3, 15));
});

test.each([
  ['early', { start: 1320, end: 450 }],
  ['normal', night],
  ['late', { start: 1410, end: 600 }],
])('an account that is up %s', (chronotype, expected) => {
  expect(sleepOf(chronotype, night)).toEqual(expected);
});
