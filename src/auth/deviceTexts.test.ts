/*
 * Checks the wording for devices: which fact names one, how its last use reads, and which text key
 * fits a removal or a number.
 */
import { expect, test } from 'vitest';
import type { DeviceEntry } from '@/api/deviceApi';
import { countText, deviceCaption, devicePlatformLine, deviceTitle, removalTextKey } from './deviceTexts';

const device = (facts: Partial<DeviceEntry>): DeviceEntry => ({
  deviceID: 'd-1',
  current: false,
  lastActiveAt: 0,
  ...facts,
});

// A blank name is passed over for the title, down to the ID if need be. The last row shows the
// difference in the platform line, which takes any non-empty text, so a single blank stays.
test.each([
  ['its name', { deviceName: ' Pixel 8 ', platform: 'Android' }, 'Pixel 8', 'Android'],
  ['its platform', { deviceName: ' ', platform: 'Web', appVersion: '1.0.0' }, 'Web', 'Web · 1.0.0'],
  ['its kind', { platform: '', clientKind: 'web' }, 'web', 'web'],
  ['its ID', { clientKind: ' ' }, 'd-1', ' '],
])('a device is called by %s', (_, facts, title, line) => {
  expect([deviceTitle(device(facts)), devicePlatformLine(device(facts))]).toEqual([title, line]);
});

test('a device whose clock runs ahead was used just now', () => {
  // A last use in the future would give a negative age; it is raised to 0 and reads "just now".
  const ahead = device({ lastActiveAt: Date.now() + 60_000, lastRegion: 'Oslo', signedOut: true });
  expect(deviceCaption(ahead, (key) => key)).toBe('Oslo · just now · settings_devices.signed_out');
});

test('texts say what a removal does, and count', () => {
  expect([removalTextKey(false, true), removalTextKey(true, false)]).toEqual([
    'settings_devices.confirm.remove.body',
    'settings_devices.confirm.remove.body_signed_out_shadow',
  ]);
  // Stands in for the translator and prints key and values, so the choice of the "_one" form
  // becomes visible.
  const show = (key: string, values?: object) => `${key} ${JSON.stringify(values)}`;
  expect([0, 1, 2].map((count) => countText(show, 'removed', count))).toEqual([
    'removed {"v1":0}',
    'removed_one {"v1":1}',
    'removed {"v1":2}',
  ]);
});
