import type { DeviceEntry } from '@/api/deviceApi';
import { serverNow } from '@/base/serverClock';
import { formatAgo } from '@/format/duration';

/* All keys are keys of the `mobile` texts. */
type Texts = (key: string, values?: Record<string, unknown>) => string;

const isFilled = (text: string | undefined): text is string => Boolean(text?.trim());

export const deviceTitle = ({ deviceName, platform, clientKind, deviceID }: DeviceEntry): string =>
  [deviceName, platform, clientKind].find(isFilled)?.trim() ?? deviceID;

export function devicePlatformLine({ platform, clientKind, appVersion }: DeviceEntry): string {
  const line = platform || clientKind || '';
  return appVersion ? `${line} · ${appVersion}` : line;
}

export const deviceRegion = ({ lastRegion }: DeviceEntry, t: Texts): string =>
  lastRegion || t('settings_devices.region.unknown');

/** How long ago the device was last used, to stand after other words; clocks may differ. */
export const deviceIdleTime = ({ lastActiveAt }: Pick<DeviceEntry, 'lastActiveAt'>, now = serverNow()): string =>
  formatAgo(Math.max(0, now - (lastActiveAt || 0))).toLowerCase();

export const deviceCaption = (device: DeviceEntry, t: Texts): string =>
  [deviceRegion(device, t), deviceIdleTime(device), device.signedOut && t('settings_devices.signed_out')]
    .filter(Boolean)
    .join(' · ');

/** What removing a device does to it. `enforce`: new devices need a login code. */
export function removalTextKey(signedOut: boolean, enforce: boolean): string {
  const key = signedOut ? 'body_signed_out' : 'body';
  return `settings_devices.confirm.remove.${key}${enforce ? '' : '_shadow'}`;
}

/** Texts that name a number have a form of their own for one. */
export const countText = (t: Texts, key: string, count: number): string =>
  t(count === 1 ? `${key}_one` : key, { v1: count });
