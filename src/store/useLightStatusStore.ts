import { recordOf } from '@/base/records';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { IMSDK } from '@/im/imsdk';
import type { SdkEvent } from '@/im/sdkEvents';
import { patchPerson, usePeopleStore } from './usePeopleStore';
import { useUserStore } from './useUserStore';

const STATUS_SIGNAL = 'vrel.user.status_changed';

const lastSignalAt = new Map<string, number>();

const hasNoStatus = (userID: string) => !userID || userID === OFFICIAL_ACCOUNT_ID;

/** The status preset that each user has chosen for themselves, 0 none, as the people store knows it. */
const statusView = {
  statusOf: (userID: string): number =>
    hasNoStatus(userID) ? 0 : (usePeopleStore.getState().people[userID]?.status ?? 0),
  /** Gives whether the signal was news. */
  applySignal: (userID: string, status: number, statusExpireAt: number, serverTime: number): boolean => {
    if (hasNoStatus(userID)) return false;
    if (serverTime > 0) {
      if (serverTime < (lastSignalAt.get(userID) ?? 0)) return false;
      lastSignalAt.set(userID, serverTime);
    }
    patchPerson(userID, { status, statusExpireAt });
    return true;
  },
};

const useStatusView = <T>(select: (view: typeof statusView) => T): T => usePeopleStore(() => select(statusView));
export const useLightStatusStore = Object.assign(useStatusView, { getState: () => statusView });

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
