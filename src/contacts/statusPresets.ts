import { HOUR_MS, MINUTE_MS } from '@/base/durations';
import type { StatusArtName } from '@/ui/StatusArt';

interface StatusPreset {
  id: number;
  iconKey: StatusArtName;
}

const ICON_KEYS: readonly StatusArtName[] = [
  'work',
  'study',
  'meet',
  'sleep',
  'game',
  'tv',
  'sport',
  'fish',
  'travel',
  'dnd',
];

/** What people can say that they are doing; the text of a preset is `status.preset.<id>`. */
export const STATUS_PRESETS: readonly StatusPreset[] = ICON_KEYS.map((iconKey, index) => ({ id: index + 1, iconKey }));

/** Nothing for "no status" and for whatever a later version may have stored. */
export const statusPresetOf = (status: unknown): StatusPreset | undefined =>
  STATUS_PRESETS.find(({ id }) => id === status);

export const validStatusPresetID = (status: unknown): number | undefined => statusPresetOf(status)?.id;

export const STATUS_EXPIRY_CHOICES = ['1h', '4h', 'today', '24h', 'never'] as const;
export type StatusExpiry = (typeof STATUS_EXPIRY_CHOICES)[number];

function endOfDay(now: number): number {
  const date = new Date(now);
  return date.setHours(23, 59, 59, 0);
}

/** When a status that is chosen now ends; 0 = never. */
export function expiryTimeOf(choice: StatusExpiry, now: number): number {
  switch (choice) {
    case '1h':
      return now + HOUR_MS;
    case '4h':
      return now + 4 * HOUR_MS;
    case '24h':
      return now + 24 * HOUR_MS;
    case 'today':
      return Math.max(endOfDay(now), now + MINUTE_MS);
    case 'never':
      return 0;
  }
}
