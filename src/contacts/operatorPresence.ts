/*
 * Tells an operator whether another person is online and from which address and region. The online
 * flag comes from usePresence, while the place is asked for once per person and kept in state. The
 * hook joins both, and presenceLine turns them into text.
 */
import { useEffect, useState } from 'react';
import { getOnlineStatus, getUserIpInfo } from '@/api/managerApi';
import { capabilitiesOf } from '@/store/capabilities';
import { usePresence } from '@/store/useUserStatusStore';
import { useUserStore } from '@/store/useUserStore';

interface PresencePlace {
  ip?: string;
  region?: string;
}

interface OperatorPresence extends PresencePlace {
  online: boolean;
}

/** Where somebody was last seen; nothing when neither question was answered. */
async function askPlace(userID: string): Promise<PresencePlace | undefined> {
  // Settled separately, so one failure does not discard the other answer. The status is used here
  // just to see whether it was answered.
  const [place, status] = await Promise.allSettled([getUserIpInfo(userID), getOnlineStatus([userID])]);
  // An empty place still counts as an answer: the hook then returns the online flag alone, even
  // for somebody offline.
  if (place.status === 'rejected') return status.status === 'rejected' ? undefined : {};
  const [latest] = place.value.data?.records ?? [];
  return { ip: latest?.ip || undefined, region: latest?.region || undefined };
}

/** Whether somebody else is online, and where from. Only operators learn it. */
export function useOperatorPresence(userID: string): OperatorPresence | undefined {
  const isAllowed = useUserStore(
    ({ selfInfo }) => capabilitiesOf(selfInfo).canSeePresence && userID !== '' && selfInfo.userID !== userID,
  );
  const { online } = usePresence(isAllowed ? userID : undefined);
  const [found, setFound] = useState<{ userID: string; place: PresencePlace }>();
  useEffect(() => {
    if (!isAllowed) return;
    // Cleared by the cleanup, so an answer that arrives after the person changed or the component
    // unmounted is ignored.
    let isCurrent = true;
    void askPlace(userID).then((place) => {
      if (isCurrent && place) setFound({ userID, place });
    });
    return () => {
      isCurrent = false;
    };
  }, [isAllowed, userID]);
  // The state outlives a change of userID; comparing the ids keeps the previous person's place
  // from showing under the new one.
  const place = found?.userID === userID ? found.place : undefined;
  return isAllowed && (place || online) ? { online, ...place } : undefined;
}

/** "Online · Berlin · 203.0.113.7"; a region that only repeats the address is left out. */
export const presenceLine = (stateText: string, { region, ip }: PresencePlace): string =>
  [stateText, region === ip ? undefined : region, ip].filter(Boolean).join(' · ');
