import { useEffect } from 'react';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { ensurePeople, refreshPerson, usePeopleStore } from './usePeopleStore';

interface VerifiedOrg {
  orgName: string;
  /** 0 when unknown */
  verifiedAt: number;
  source: string;
}

const VERIFIED_POLL_MS = 2000;

const personOf = (userID: string) => usePeopleStore.getState().people[userID];

/** The badges, as the people store knows them. */
const verifiedView = {
  isVerified: (userID: string): boolean => userID === OFFICIAL_ACCOUNT_ID || personOf(userID)?.verified === 1,
  /** only of verified users whose record names an organisation */
  getOrgInfo: (userID: string): VerifiedOrg | undefined => {
    const { verified, verifiedOrgName, verifiedAt = 0, verifiedSource = '' } = personOf(userID) ?? {};
    if (userID === OFFICIAL_ACCOUNT_ID || verified !== 1 || !verifiedOrgName) return undefined;
    return { orgName: verifiedOrgName, verifiedAt, source: verifiedSource };
  },
  ensureFetched: (userID: string): void => {
    if (userID !== OFFICIAL_ACCOUNT_ID) ensurePeople([userID]);
  },
  refresh: async (userID: string): Promise<void> => {
    if (userID !== OFFICIAL_ACCOUNT_ID) await refreshPerson(userID);
  },
};

const useVerifiedView = <T>(select: (view: typeof verifiedView) => T): T => usePeopleStore(() => select(verifiedView));
export const useVerifiedStore = Object.assign(useVerifiedView, { getState: () => verifiedView });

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
  usePeopleStore((state) => state.people[userID ?? '']);
  const org = useVerifiedStore.getState().getOrgInfo(userID ?? '');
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
