import { timeZoneName } from '@/format/time';
import { padTwo } from '@/format/timeTexts';
import type { GroupPumpConfig, QuietHours } from './groupPumpApi';

/** Stored and sent as these words. */
export const PUMP_MODES = [
  { value: '炒产品', label: 'uirPumpModeProduct' },
  { value: '炒活动', label: 'uirPumpModeEvent' },
  { value: '活跃气氛', label: 'uirPumpModeVibe' },
] as const;

export const PUMP_LANGUAGES = [
  { value: 'auto', label: 'uirPumpLanguageAuto' },
  { value: 'zh', label: 'uirPumpLanguageZh' },
  { value: 'en', label: 'uirPumpLanguageEn' },
  { value: 'ja', label: 'uirPumpLanguageJa' },
  { value: 'ko', label: 'uirPumpLanguageKo' },
] as const;

export const PUMP_WINDOW_PRESETS = [
  { value: 'allday', label: 'uirPumpWindowAllDay' },
  { value: 'earlybird', label: 'uirPumpWindowEarlyBird' },
  { value: 'office', label: 'uirPumpWindowOffice' },
  { value: 'nightowl', label: 'uirPumpWindowNightOwl' },
  { value: 'custom', label: 'uirPumpWindowCustom' },
] as const;

export const PUMP_TOPIC_MAX = 60;
const ROUNDS_LIMIT_DEFAULT = 6;
const DAY_MINUTES = 1440;

/** Every half hour of the day. */
export const PUMP_WINDOW_SLOTS: readonly number[] = Array.from({ length: 48 }, (_, index) => index * 30);

const labelIn = <Label extends string>(
  options: readonly { value: string; label: Label }[],
  value: string,
  otherwise: Label,
): Label => options.find((option) => option.value === value)?.label ?? otherwise;

export const pumpModeLabelKey = (mode: string) => labelIn(PUMP_MODES, mode, 'uirPumpModeVibe');
export const pumpLanguageLabelKey = (language: string) => labelIn(PUMP_LANGUAGES, language, 'uirPumpLanguageAuto');

export function formatWindowMinute(minute: number): string {
  const ofDay = ((Math.floor(minute) % DAY_MINUTES) + DAY_MINUTES) % DAY_MINUTES;
  return [Math.floor(ofDay / 60), ofDay % 60].map(padTwo).join(':');
}

/** The texts for both ends, the second one with the time zone; nothing where the AI knows no quiet hours. */
export function quietHoursText(quiet: QuietHours): { s: string; e: string } | undefined {
  const { quietStartMinute, quietEndMinute, timeZone } = quiet;
  if (!(quietStartMinute >= 0 && quietEndMinute >= 0) || quietStartMinute === quietEndMinute) return undefined;
  const [s, e] = [formatWindowMinute(quietStartMinute), formatWindowMinute(quietEndMinute)];
  const zone = timeZone && timeZoneName(timeZone);
  return { s, e: zone ? `${e} (${zone})` : e };
}

type ActiveWindow = Pick<GroupPumpConfig, 'activeWindowPreset' | 'activeWindowStart' | 'activeWindowEnd'>;

/** The hours of a window of one's own, or the key of the preset's text. */
export function activeWindowLabel(config: ActiveWindow): { text: string } | { key: string } {
  if (config.activeWindowPreset !== 'custom') {
    return { key: labelIn(PUMP_WINDOW_PRESETS, config.activeWindowPreset, 'uirPumpWindowOffice') };
  }
  const [start, end] = [config.activeWindowStart, config.activeWindowEnd].map(formatWindowMinute);
  return { text: `${start}–${end}` };
}

/** What can be chosen as the number of rounds a day. */
export function dailyCapChoices(limit: number, current: number): number[] {
  const most = Math.max(limit < 1 ? ROUNDS_LIMIT_DEFAULT : limit, current);
  return Array.from({ length: most }, (_, index) => index + 1);
}
