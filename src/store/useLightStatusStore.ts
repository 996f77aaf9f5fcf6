import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { patchPerson, usePeopleStore } from './usePeopleStore';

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
