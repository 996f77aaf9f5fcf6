import { DAY_MS } from '@/base/durations';
import { serverNow } from '@/base/serverClock';

/** How times read in each language. These texts need no pack: they are wanted before one has loaded. */
interface TimeTexts {
  today: string;
  yesterday: string;
  /** Sunday first */
  weekdays: readonly string[];
  /** month counted from 0 */
  monthDay: (month: number, day: number) => string;
  justNow: string;
  momentMinutes: (n: number) => string;
  momentHours: (n: number) => string;
  /** hour from 1 to 12 */
  clock12: (hour: number, minutes: string, isAfternoon: boolean) => string;
  unit: (unit: 'day' | 'hour' | 'minute' | 'second', n: number) => string;
  agoMinutes: (n: number) => string;
  agoHours: (n: number) => string;
  agoDays: (n: number) => string;
  /** locale of the platform's date formats */
  intl: string;
}

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const ZH_UNITS = { day: '天', hour: '小时', minute: '分钟', second: '秒' };

const EN: TimeTexts = {
  today: 'Today',
  yesterday: 'Yesterday',
  weekdays: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  monthDay: (month, day) => `${MONTHS[month]} ${day}`,
  justNow: 'Just now',
  momentMinutes: (n) => `${n} min ago`,
  momentHours: (n) => `${n} h ago`,
  clock12: (hour, minutes, isAfternoon) => `${hour}:${minutes} ${isAfternoon ? 'PM' : 'AM'}`,
  unit: (unit, n) => `${n} ${unit}${n === 1 ? '' : 's'}`,
  agoMinutes: (n) => `${n} min ago`,
  agoHours: (n) => `${n} hr ago`,
  agoDays: (n) => (n === 1 ? `${n} day ago` : `${n} days ago`),
  intl: 'en-US',
};

const ZH: TimeTexts = {
  today: '今天',
  yesterday: '昨天',
  weekdays: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'],
  monthDay: (month, day) => `${month + 1}月${day}日`,
  justNow: '刚刚',
  momentMinutes: (n) => `${n} 分钟前`,
  momentHours: (n) => `${n} 小时前`,
  clock12: (hour, minutes, isAfternoon) => `${isAfternoon ? '下午' : '上午'}${hour}:${minutes}`,
  unit: (unit, n) => `${n} ${ZH_UNITS[unit]}`,
  agoMinutes: (n) => `${n} 分钟前`,
  agoHours: (n) => `${n} 小时前`,
  agoDays: (n) => `${n} 天前`,
  intl: 'zh-CN',
};

export interface TimeOptions {
  /** the page's language when absent */
  locale?: string;
  /** the system's habit when absent */
  use24h?: boolean;
  now?: number;
}

export function timeTextsFor(locale?: string): TimeTexts {
  const pageLocale = typeof document === 'undefined' ? '' : document.documentElement.lang;
  const systemLocale = typeof navigator === 'undefined' ? '' : navigator.language;
  const language = (locale || pageLocale || systemLocale || 'en').toLowerCase().split(/[-_]/)[0];
  return language === 'zh' ? ZH : EN;
}

const CLOCK_STYLE_KEPT_MS = 60_000;
let clockStyle = { is24h: true, readAt: Number.NEGATIVE_INFINITY };

function uses24HourClock(): boolean {
  const now = serverNow();
  if (now - clockStyle.readAt >= CLOCK_STYLE_KEPT_MS) {
    let hourCycle: string | undefined;
    try {
      ({ hourCycle } = new Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions());
    } catch {
      // an odd system locale: 24 hours
    }
    clockStyle = { is24h: hourCycle !== 'h12' && hourCycle !== 'h11', readAt: now };
  }
  return clockStyle.is24h;
}

export const padTwo = (n: number) => `${n}`.padStart(2, '0');

export function clockText(date: Date, { locale, use24h = uses24HourClock() }: TimeOptions): string {
  const hours = date.getHours();
  const minutes = padTwo(date.getMinutes());
  return use24h ? `${padTwo(hours)}:${minutes}` : timeTextsFor(locale).clock12(hours % 12 || 12, minutes, hours >= 12);
}

/** The last moment that a date can name: a peer's message may bring any number. */
const LAST_TIME = 8.64e15;

export const isValidTimestamp = (time: number | null | undefined): time is number =>
  typeof time === 'number' && time > 0 && time <= LAST_TIME;

/** Days from 1970-01-01 to the local calendar date. */
function localDayNumber(date: Date): number {
  return Math.floor(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS);
}

/** The calendar day of a time; NaN for none. */
export const dayNumber = (time: number | null | undefined) =>
  isValidTimestamp(time) ? localDayNumber(new Date(time)) : Number.NaN;
