/*
 * Checks which stored values name a preset and when a chosen status ends.
 */
import { expect, test } from 'vitest';
import { expiryTimeOf, type StatusExpiry, validStatusPresetID } from './statusPresets';

// Presets are numbered from 1 to 10 and compared strictly, so the string '3' finds none.
test.each([
  [1, 1],
  [10, 10],
  [0, undefined],
  [11, undefined],
  [-1, undefined],
  [0.5, undefined],
  ['3', undefined],
  [undefined, undefined],
])('the status %s shows the preset %s', (status, preset) => {
  expect(validStatusPresetID(status)).toBe(preset);
});

const local = (time: string) => new Date(`2026-03-14T${time}`).getTime();

// At 23:59:30 the day has 29 seconds left, so the minimum of one minute wins.
test.each<[StatusExpiry, string, number]>([
  ['1h', '10:00:00', local('11:00:00')],
  ['today', '10:00:00', local('23:59:59')],
  ['today', '23:59:30', local('23:59:30') + 60_000],
  ['never', '10:00:00', 0],
])('"%s", chosen at %s', (choice, now, end) => {
  expect(expiryTimeOf(choice, local(now))).toBe(end);
});
