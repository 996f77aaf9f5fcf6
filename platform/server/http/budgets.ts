import { Refusal } from './refusal';

/** `[requests, within so many milliseconds, code of the refusal]` */
export type Budget = readonly (readonly [count: number, windowMs: number, errCode: number])[];

/** Counts requests in memory: a restart forgives them. */
export function createBudgets() {
  const windows = new Map<string, { count: number; endsAt: number }>();

  const forgetOld = (now: number) => {
    for (const [key, window] of windows) if (window.endsAt <= now) windows.delete(key);
  };

  return {
    spend(key: string, budget: Budget, now = Date.now()) {
      if (windows.size > 10_000) forgetOld(now);
      for (const [count, windowMs, errCode] of budget) {
        const name = `${windowMs} ${key}`;
        let window = windows.get(name);
        if (!window || window.endsAt <= now) {
          window = { count: 0, endsAt: now + windowMs };
          windows.set(name, window);
        }
        window.count += 1;
        if (window.count > count) throw new Refusal(errCode, 'Too many requests');
      }
    },
  };
}
