import { createListeners } from '@/base/emitter';
import { clamp } from '@/base/numbers';

const GROUP_ARRIVAL_WAIT_MS = 8000;
const GROUP_FILTER_CONCURRENCY = 8;

/** Groups whose own member record may still be on its way. */
const recentlyJoined = new Set<string>();
const joins = createListeners<[groupID: string]>();
const arrivals = new Map<string, number>();
const waiters = new Map<string, Set<() => void>>();

export function markRecentlyJoinedGroup(groupID: string): void {
  if (!groupID) return;
  recentlyJoined.add(groupID);
  joins.tell(groupID);
}

export const isRecentlyJoinedGroup = (groupID: string): boolean => recentlyJoined.has(groupID);

/** The member record was found, or the group was left. */
export function clearRecentlyJoinedGroup(groupID: string): void {
  recentlyJoined.delete(groupID);
}

export const subscribeGroupJoined = joins.listen;

/** The IM core has told about the group. */
export function markGroupArrived(groupID: string, now = Date.now()): void {
  if (!groupID) return;
  arrivals.set(groupID, now);
  const waiting = waiters.get(groupID);
  waiters.delete(groupID);
  for (const wake of waiting ?? []) wake();
}

/** Whether the IM core tells about the group, counted from `since`, before the time is up. */
export function waitForGroupArrival(
  groupID: string,
  since: number,
  timeoutMs = GROUP_ARRIVAL_WAIT_MS,
): Promise<boolean> {
  if ((arrivals.get(groupID) ?? Number.NEGATIVE_INFINITY) >= since) return Promise.resolve(true);
  return new Promise((resolve) => {
    const waiting = waiters.get(groupID) ?? new Set();
    waiters.set(groupID, waiting);
    const wake = () => {
      clearTimeout(timer);
      resolve(true);
    };
    const timer = setTimeout(() => {
      waiting.delete(wake);
      resolve(false);
    }, timeoutMs);
    waiting.add(wake);
  });
}

/** Drops the groups that the check denies; one that cannot be checked stays. Order is kept. */
export async function filterGroupsByMembership<T extends { groupID: string }>(
  groups: T[],
  check: (groupID: string) => Promise<boolean | undefined>,
  concurrency = GROUP_FILTER_CONCURRENCY,
): Promise<T[]> {
  const denied = new Set<number>();
  let next = 0;
  const work = async () => {
    while (next < groups.length) {
      const index = next;
      next += 1;
      const isMember = await check(groups[index]?.groupID ?? '').catch(() => undefined);
      if (isMember === false) denied.add(index);
    }
  };
  await Promise.all(Array.from({ length: clamp(concurrency, 1, groups.length) }, work));
  return groups.filter((_, index) => !denied.has(index));
}
