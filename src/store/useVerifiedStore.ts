import { useEffect } from 'react';
import { create } from 'zustand';
import { type BusinessUser, findUsersFull } from '@/api/userApi';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { BatchFetcher } from './batchFetcher';

interface VerifiedOrg {
  orgName: string;
  /** 0 when unknown */
  verifiedAt: number;
  source: string;
}

interface VerifiedState {
  verifiedMap: Record<string, boolean>;
  /** only of verified users whose record names an organisation */
  orgMap: Record<string, VerifiedOrg>;
  isVerified(userID: string): boolean;
  getOrgInfo(userID: string): VerifiedOrg | undefined;
  ensureFetched(userID: string): void;
  fetchVerifiedStatus(userIDs: string[]): Promise<void>;
  refresh(userID: string): Promise<void>;
}

const VERIFIED_FRESH_MS = 30_000;
const VERIFIED_POLL_MS = 2000;

const fetchedAt = new Map<string, number>();

const isOrdinary = (userID: string) => userID !== '' && userID !== OFFICIAL_ACCOUNT_ID;

/** Users whom the server did not return count as not verified, unless they are known already. */
export function applyVerifiedUsers(askedIDs: string[], users: BusinessUser[]): void {
  const state = useVerifiedStore.getState();
  const verifiedMap = { ...state.verifiedMap };
  const orgMap = { ...state.orgMap };
  const now = Date.now();
  for (const { userID, verified, verifiedOrgName, verifiedAt = 0, verifiedSource = '' } of users) {
    if (!isOrdinary(userID)) continue;
    verifiedMap[userID] = verified === 1;
    delete orgMap[userID];
    if (verified === 1 && verifiedOrgName) {
      orgMap[userID] = { orgName: verifiedOrgName, verifiedAt, source: verifiedSource };
    }
    fetchedAt.set(userID, now);
  }
  for (const userID of askedIDs) {
    if (verifiedMap[userID] !== undefined) continue;
    verifiedMap[userID] = false;
    fetchedAt.set(userID, now);
  }
  useVerifiedStore.setState({ verifiedMap, orgMap });
}

async function lookUp(userIDs: string[]): Promise<void> {
  const { users } = (await findUsersFull(userIDs)).data;
  applyVerifiedUsers(userIDs, users);
}

const verifiedFetcher = new BatchFetcher({ name: 'VerifiedCache', batchWindowMs: 300, fetch: lookUp });

export const useVerifiedStore = create<VerifiedState>()((_, get) => {
  const isFresh = (userID: string) =>
    get().verifiedMap[userID] !== undefined && Date.now() - (fetchedAt.get(userID) ?? 0) < VERIFIED_FRESH_MS;

  return {
    verifiedMap: { [OFFICIAL_ACCOUNT_ID]: true },
    orgMap: {},
    isVerified: (userID) => get().verifiedMap[userID] ?? false,
    getOrgInfo: (userID) => get().orgMap[userID],
    ensureFetched: (userID) => {
      if (isOrdinary(userID) && !isFresh(userID)) verifiedFetcher.schedule(userID);
    },
    fetchVerifiedStatus: async (userIDs) => {
      const stale = userIDs.filter((userID) => isOrdinary(userID) && !isFresh(userID));
      if (stale.length === 0) return;
      try {
        await lookUp(stale);
      } catch (error) {
        console.warn('fetchVerifiedStatus failed:', error);
      }
    },
    refresh: async (userID) => {
      if (!isOrdinary(userID)) return;
      try {
        await lookUp([userID]);
      } catch (error) {
        console.warn('verified refresh failed:', error);
      }
    },
  };
});

export function useVerified(userID: string | undefined): boolean {
  const id = userID ?? '';
  useEffect(() => useVerifiedStore.getState().ensureFetched(id), [id]);
  return useVerifiedStore((state) => state.isVerified(id));
}

export function useVerifiedOrg(userID: string | undefined): {
  verified: boolean;
  orgName: string;
  verifiedAt: number;
  /** the profile offers the organisation card */
  canOpenCard: boolean;
} {
  const verified = useVerified(userID);
  const org = useVerifiedStore((state) => state.getOrgInfo(userID ?? ''));
  const orgName = org?.orgName.trim() ?? '';
  const canOpenCard = verified && orgName !== '' && org?.source !== 'official';
  return { verified, orgName, verifiedAt: org?.verifiedAt ?? 0, canOpenCard };
}

/** Lets a withdrawn badge disappear from an open profile within two seconds. */
export function useVerifiedPolling(userID: string | undefined, active: boolean): void {
  const id = userID ?? '';
  const isPolling = useVerifiedStore((state) => active && id !== '' && state.isVerified(id));
  useEffect(() => {
    if (!isPolling) return;
    const timer = setInterval(() => {
      if (document.visibilityState === 'visible') void useVerifiedStore.getState().refresh(id);
    }, VERIFIED_POLL_MS);
    return () => clearInterval(timer);
  }, [isPolling, id]);
}
