import { expect, test } from 'vitest';
import { activeWindowLabel, dailyCapChoices, formatWindowMinute } from './groupPumpRules';
import { parseZombieBatchCount, remainingZombieQuota, validateZombieAge } from './zombieRules';

test.each([
  [0, '00:00'],
  [1410, '23:30'],
  [1440, '00:00'],
  [-30, '23:30'],
  [90.9, '01:30'],
])('minute %s is %s', (minute, text) => {
  expect(formatWindowMinute(minute)).toBe(text);
});

test('hours of one’s own are shown, presets by their names', () => {
  const hours = { activeWindowStart: 1320, activeWindowEnd: 360 };
  expect(activeWindowLabel({ ...hours, activeWindowPreset: 'custom' })).toEqual({ text: '22:00–06:00' });
  expect(activeWindowLabel({ ...hours, activeWindowPreset: 'new' })).toEqual({ key: 'uirPumpWindowOffice' });
  expect(dailyCapChoices(0, 3)).toHaveLength(6);
  expect(dailyCapChoices(4, 8)).toHaveLength(8);
});

test('the quota and what is typed into it', () => {
  const rights = { canCreate: true, canPump: true };
  expect(remainingZombieQuota(undefined)).toBe(0);
  expect(remainingZombieQuota({ ...rights, remaining: -3 })).toBe(0);
  expect(remainingZombieQuota({ ...rights, zombieQuota: 80, used: 75 })).toBe(5);
  expect(remainingZombieQuota(rights)).toBe(50);
  expect([' 7 ', '0', '11', '3a', ''].map((text) => parseZombieBatchCount(text, 10))).toEqual([
    7,
    null,
    null,
    null,
    null,
  ]);
  expect(['', '18', '80', '17', '81', '2a'].map((text) => validateZombieAge(text) === null)).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
  ]);
});
