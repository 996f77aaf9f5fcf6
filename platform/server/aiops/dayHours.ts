import { MINUTE_MS } from '@/base/durations';

/** Minutes of the day on this machine's clock; a span may go on past midnight. */
export interface DaySpan {
  start: number;
  end: number;
}

const DAY_MINUTES = 1440;

export const WINDOW_PRESETS = {
  allday: { start: 0, end: 0 },
  earlybird: { start: 420, end: 1320 },
  office: { start: 540, end: 0 },
  nightowl: { start: 720, end: 120 },
} as const satisfies Record<string, DaySpan>;

export function minuteOfDay(at: number): number {
  const date = new Date(at);
  return date.getHours() * 60 + date.getMinutes();
}

/** From midnight to midnight, and with the same start and end, it is the whole day. */
export const lengthOf = ({ start, end }: DaySpan): number => (end - start + DAY_MINUTES) % DAY_MINUTES || DAY_MINUTES;

export const isWithin = (minute: number, span: DaySpan): boolean =>
  (minute - span.start + DAY_MINUTES) % DAY_MINUTES < lengthOf(span);

/** Whether nothing of `inner` lies outside of `outer`. */
export const liesInside = (inner: DaySpan, outer: DaySpan): boolean =>
  isWithin(inner.start, outer) &&
  ((inner.start - outer.start + DAY_MINUTES) % DAY_MINUTES) + lengthOf(inner) <= lengthOf(outer);

/** `at`, or the end of the quiet hours when it falls into them. */
export function afterQuiet(at: number, quiet: DaySpan | null): number {
  if (!quiet || !isWithin(minuteOfDay(at), quiet)) return at;
  const minutes = (quiet.end - minuteOfDay(at) + DAY_MINUTES) % DAY_MINUTES;
  return at - (at % MINUTE_MS) + minutes * MINUTE_MS;
}

/** How many minutes early risers go to bed before the quiet hours, and night owls sleep on after them. */
const SLEEPS_LONGER: Record<string, DaySpan> = { early: { start: -90, end: 0 }, late: { start: 0, end: 150 } };

/** When an AI account says nothing: the quiet hours, and what its habits add to them. */
export function sleepOf(chronotype: string, quiet: DaySpan | null): DaySpan | null {
  const more = SLEEPS_LONGER[chronotype];
  if (!quiet || !more) return quiet;
  return {
    start: (quiet.start + more.start + DAY_MINUTES) % DAY_MINUTES,
    end: (quiet.end + more.end) % DAY_MINUTES,
  };
}

export const startOfDay = (at: number): number => new Date(at).setHours(0, 0, 0, 0);
