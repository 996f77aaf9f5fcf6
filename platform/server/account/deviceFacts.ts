import { z } from 'zod';

/** What every sign-in says about the device it comes from, at the top level of its body. */
export const deviceFields = {
  deviceID: z.string().regex(/^[A-Za-z0-9-]{8,64}$/),
  appVersion: z
    .string()
    .regex(/^[\w.+-]{0,64}$/)
    .catch(''),
  manufacturer: z.string().max(64).optional(),
  model: z.string().max(64).optional(),
  osVersion: z.string().max(64).optional(),
};

/** Only its app knows what the device is called. */
export const ANDROID = 2;
/** IM platform numbers: 1 iOS, 2 Android, 3 Windows, 4 macOS, 5 browser, 7 Linux */
export const platformField = z.number().int().min(1).max(10).default(5);

export interface DeviceFacts {
  deviceID: string;
  appVersion: string;
  manufacturer?: string;
  model?: string;
  osVersion?: string;
  platform: number;
}

const PLATFORM_NAMES: Record<number, string> = {
  1: 'iOS',
  2: 'Android',
  3: 'Windows',
  4: 'macOS',
  5: 'Web',
  6: 'Web',
  7: 'Linux',
};

export const platformNameOf = (platform: number) => PLATFORM_NAMES[platform] ?? '';

export const clientKindOf = (platform: number) =>
  platform === ANDROID ? 'android' : [3, 4, 7].includes(platform) ? 'desktop' : 'web';

const BROWSERS: [RegExp, string][] = [
  [/Edg\w*\//, 'Edge'],
  [/OPR\//, 'Opera'],
  [/SamsungBrowser\//, 'Samsung Internet'],
  [/Firefox\/|FxiOS\//, 'Firefox'],
  [/Chrome\/|CriOS\//, 'Chrome'],
  [/Safari\//, 'Safari'],
];
const SYSTEMS: [RegExp, string][] = [
  [/iPhone/, 'iPhone'],
  [/iPad/, 'iPad'],
  [/Android/, 'Android'],
  [/Windows/, 'Windows'],
  [/Mac OS X/, 'Mac'],
  [/Linux|CrOS/, 'Linux'],
];

const firstMatch = (table: [RegExp, string][], text: string) => table.find(([pattern]) => pattern.test(text))?.[1];

/** "Chrome, Windows": words of ours, whoever asks. */
export const browserNameOf = (userAgent: string) =>
  [firstMatch(BROWSERS, userAgent) ?? 'Browser', firstMatch(SYSTEMS, userAgent)].filter(Boolean).join(', ');

/** "Pixel 8" for a phone that names itself: it may say what it likes, so nobody reads it before the device is free. */
export function deviceNameOf({ platform, manufacturer = '', model = '' }: DeviceFacts, userAgent: string) {
  if (!model || platform !== ANDROID) return browserNameOf(userAgent);
  return model.toLowerCase().startsWith(manufacturer.toLowerCase()) ? model : `${manufacturer} ${model}`;
}
