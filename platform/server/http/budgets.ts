import { DAY_MS, HOUR_MS } from '@/base/durations';
import { delay } from '@/base/timers';
import { Refusal } from './refusal';

/** `[requests, within so many milliseconds, code of the refusal]` */
export type Budget = readonly (readonly [count: number, windowMs: number, errCode: number])[];

export const TOO_FREQUENT = 20005;

/** Videos come with a cover: this is a person who sends nine of them every few seconds. */
export const UPLOAD_BUDGET: Budget = [
  [200, 60_000, TOO_FREQUENT],
  [3000, DAY_MS, TOO_FREQUENT],
];

/** Of files that are kept: a hundred of the longest videos a day, and not the whole disk. */
export const STORED_BYTES_BUDGET: Budget = [[10 * 1024 ** 3, DAY_MS, TOO_FREQUENT]];

/** Of messages, which are kept for good: texts for a whole life, and more forwarded histories than anybody reads. */
export const MESSAGE_BYTES_BUDGET: Budget = [
  [64 * 1024 ** 2, HOUR_MS, TOO_FREQUENT],
  [256 * 1024 ** 2, DAY_MS, TOO_FREQUENT],
];

/** IDs that name nothing: an app has a few of them, somebody who tries all numbers has nothing else. */
const UNKNOWN_IDS = 100;
const UNKNOWN_WITHIN_MS = 60_000;

/** An app that starts with thousands of chats is served without a break; after that the server is one caller's half of the time. */
const WORK_BURST_MS = 2000;

const FORGET_ABOVE = 10_000;

export type Budgets = ReturnType<typeof createBudgets>;

/** Counts requests in memory: a restart forgives them. */
export function createBudgets({ enabled }: { enabled: boolean }) {
  const windows = new Map<string, { count: number; endsAt: number }>();
  /** until when the work for each caller is made up for */
  const busyUntil = new Map<string, number>();

  let forgetAbove = FORGET_ABOVE;

  /** Some windows stay open for a day: with thousands of them, not every request looks through all. */
  const forgetOld = (now: number) => {
    for (const [key, window] of windows) if (window.endsAt <= now) windows.delete(key);
    for (const [key, until] of busyUntil) if (until <= now) busyUntil.delete(key);
    forgetAbove = Math.max(FORGET_ABOVE, 2 * windows.size);
  };

  const windowOf = (key: string, windowMs: number, now: number) => {
    if (windows.size > forgetAbove) forgetOld(now);
    const name = `${windowMs} ${key}`;
    let window = windows.get(name);
    if (!window || window.endsAt <= now) {
      window = { count: 0, endsAt: now + windowMs };
      windows.set(name, window);
    }
    return window;
  };

  /** Notes how long the server worked for somebody, or the others would wait behind a thousand costly requests. */
  const noteWork = (key: string, ms: number, now = Date.now()) => {
    if (enabled) busyUntil.set(key, Math.max(busyUntil.get(key) ?? 0, now) + 2 * ms);
  };

  /** 0, or the milliseconds for which it is the others' turn */
  const pauseOf = (key: string, now = Date.now()): number => {
    const until = busyUntil.get(key) ?? 0;
    if (until <= now) busyUntil.delete(key);
    return Math.max(0, until - now - WORK_BURST_MS);
  };

  return {
    noteWork,
    pauseOf,
    /** Does something for somebody and notes the time that it took. */
    counted<T>(key: string, work: () => T): T {
      const startedAt = performance.now();
      try {
        return work();
      } finally {
        noteWork(key, performance.now() - startedAt);
      }
    },
    async turnOf(key: string): Promise<void> {
      for (let pause = pauseOf(key); pause > 0; pause = pauseOf(key)) await delay(pause);
    },
    spend(key: string, budget: Budget, amount = 1, now = Date.now()) {
      if (!enabled) return;
      // what is refused takes no room from something smaller
      for (const [count, windowMs, errCode] of budget) {
        if (windowOf(key, windowMs, now).count + amount > count) throw new Refusal(errCode, 'Too many requests');
      }
      for (const [, windowMs] of budget) windowOf(key, windowMs, now).count += amount;
    },
    /** Whoever has named too much that does not exist learns nothing of anything else for a while. */
    requireKnowing(userID: string, now = Date.now()) {
      const { count } = windowOf(`unknown ${userID}`, UNKNOWN_WITHIN_MS, now);
      if (enabled && count >= UNKNOWN_IDS) throw new Refusal(TOO_FREQUENT, 'Too many unknown IDs');
    },
    noteUnknown(userID: string, count: number, now = Date.now()) {
      windowOf(`unknown ${userID}`, UNKNOWN_WITHIN_MS, now).count += count;
    },
    /** For what is not refused: 0 and the request is counted, or the milliseconds after which to ask again. */
    waitFor(key: string, count: number, windowMs: number, now = Date.now()): number {
      if (!enabled) return 0;
      const window = windowOf(key, windowMs, now);
      if (window.count >= count) return window.endsAt - now;
      window.count += 1;
      return 0;
    },
  };
}
