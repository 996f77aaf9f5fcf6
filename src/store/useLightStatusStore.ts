import { create } from 'zustand';
import { findUsersFull } from '@/api/userApi';
import { recordOf } from '@/base/records';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { IMSDK } from '@/im/imsdk';
import type { SdkEvent } from '@/im/sdkEvents';
import { BatchFetcher } from './batchFetcher';
import { useUserStore } from './useUserStore';

/** The status preset that each user has chosen for themselves, 0 none. */
interface LightStatusState {
  statusMap: Record<string, number>;
  statusOf(userID: string): number;
  ensureFetched(userID: string): void;
  setStatus(userID: string, status: number, expireAt?: number): void;
  /** Gives whether the signal was news. */
  applySignal(userID: string, status: number, expireAt: number, serverTime: number): boolean;
}

interface StatusEntry {
  userID: string;
  status: number;
  expireAt: number;
}

const FRESH_MS = 60_000;
const LONGEST_TIMER_MS = 2 ** 31 - 1;
const STATUS_SIGNAL = 'vrel.user.status_changed';

const fetchedAt = new Map<string, number>();
const expiryTimers = new Map<string, ReturnType<typeof setTimeout>>();
const lastSignalAt = new Map<string, number>();

const hasNoStatus = (userID: string) => !userID || userID === OFFICIAL_ACCOUNT_ID;

function expire(userID: string): void {
  expiryTimers.delete(userID);
  fetchedAt.delete(userID);
  useLightStatusStore.setState(({ statusMap: { [userID]: _, ...statusMap } }) => ({ statusMap }));
}

function watchExpiry({ userID, status, expireAt }: StatusEntry): void {
  clearTimeout(expiryTimers.get(userID));
  expiryTimers.delete(userID);
  const left = expireAt - Date.now();
  // A longer time would fire at once; the status is fetched again long before.
  if (status === 0 || left <= 0 || left > LONGEST_TIMER_MS) return;
  expiryTimers.set(
    userID,
    setTimeout(() => expire(userID), left),
  );
}

function store(entries: StatusEntry[]): void {
  const now = Date.now();
  for (const entry of entries) {
    fetchedAt.set(entry.userID, now);
    watchExpiry(entry);
  }
  useLightStatusStore.setState((state) => {
    const changed = entries.filter(({ userID, status }) => state.statusMap[userID] !== status);
    if (changed.length === 0) return state;
    return { statusMap: { ...state.statusMap, ...Object.fromEntries(changed.map((e) => [e.userID, e.status])) } };
  });
}

const statusFetcher = new BatchFetcher({
  name: 'LightStatusCache',
  batchWindowMs: 300,
  fetch: async (userIDs) => {
    const { users } = (await findUsersFull(userIDs)).data;
    const entries = users.map(({ userID, status = 0, statusExpireAt = 0 }) => ({
      userID,
      status,
      expireAt: statusExpireAt,
    }));
    const answered = new Set(entries.map(({ userID }) => userID));
    const { statusMap } = useLightStatusStore.getState();
    const unknown = userIDs.filter((userID) => !answered.has(userID) && statusMap[userID] === undefined);
    store([...entries, ...unknown.map((userID) => ({ userID, status: 0, expireAt: 0 }))]);
  },
});

export const useLightStatusStore = create<LightStatusState>()((_, get) => ({
  statusMap: {},
  statusOf: (userID) => (hasNoStatus(userID) ? 0 : (get().statusMap[userID] ?? 0)),
  ensureFetched: (userID) => {
    if (hasNoStatus(userID)) return;
    if (Date.now() - (fetchedAt.get(userID) ?? Number.NEGATIVE_INFINITY) >= FRESH_MS) statusFetcher.schedule(userID);
  },
  setStatus: (userID, status, expireAt = 0) => {
    if (!hasNoStatus(userID)) store([{ userID, status, expireAt }]);
  },
  applySignal: (userID, status, expireAt, serverTime) => {
    if (hasNoStatus(userID)) return false;
    if (serverTime > 0) {
      if (serverTime < (lastSignalAt.get(userID) ?? 0)) return false;
      lastSignalAt.set(userID, serverTime);
    }
    store([{ userID, status, expireAt }]);
    return true;
  },
}));

interface StatusSignal {
  userID: string;
  status: number;
  /** 0 = never */
  statusExpireAt: number;
  /** 0 = unknown */
  serverTime: number;
}

const toNumber = (value: unknown) => (typeof value === 'number' ? value : 0);

/** Reads the business signal {key, data}, which may come as text or inside `detail`. */
export function parseStatusSignal(payload: unknown): StatusSignal | null {
  const outer = recordOf(payload);
  const signal = outer && 'key' in outer ? outer : recordOf(outer?.detail);
  if (signal?.key !== STATUS_SIGNAL) return null;
  const data = recordOf(signal.data);
  const { userID, status } = data ?? {};
  if (typeof userID !== 'string' || !userID || typeof status !== 'number') return null;
  return {
    userID,
    status,
    statusExpireAt: toNumber(data?.statusExpireAt),
    serverTime: toNumber(data?.serverTime),
  };
}

function onBusinessMessage({ data }: SdkEvent): void {
  const signal = parseStatusSignal(data);
  if (!signal) return;
  const { userID, status, statusExpireAt, serverTime } = signal;
  if (!useLightStatusStore.getState().applySignal(userID, status, statusExpireAt, serverTime)) return;
  const { selfInfo, updateSelfInfo } = useUserStore.getState();
  if (userID === selfInfo.userID) updateSelfInfo({ status, statusExpireAt });
}

export function subscribeStatusSignals(): () => void {
  IMSDK.on('OnRecvCustomBusinessMessage', onBusinessMessage);
  return () => void IMSDK.off('OnRecvCustomBusinessMessage', onBusinessMessage);
}
