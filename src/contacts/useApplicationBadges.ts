import { useEffect, useMemo } from 'react';
import {
  countUnreadApplications,
  ensureApplicationReadOwner,
  friendApplicationKey,
  groupApplicationKey,
  readMarksFor,
  useApplicationReadStore,
} from '@/store/applicationReads';
import { useReceivedGroupApplications } from '@/store/contactViews';
import { useContactStore } from '@/store/useContactStore';
import { useSelfUserID } from '@/store/useUserStore';

/** How many received requests the user has neither answered nor seen. */
export function useApplicationBadges(): { friend: number; group: number } {
  const selfID = useSelfUserID();
  const friendRequests = useContactStore((state) => state.recvFriendApplicationList);
  const groupRequests = useReceivedGroupApplications();
  const marks = useApplicationReadStore();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the marks belong to the user who is signed in
  useEffect(ensureApplicationReadOwner, [selfID]);
  return useMemo(
    () => ({
      friend: countUnreadApplications(friendRequests, readMarksFor('friend', marks, selfID), friendApplicationKey),
      group: countUnreadApplications(groupRequests, readMarksFor('group', marks, selfID), groupApplicationKey),
    }),
    [friendRequests, groupRequests, marks, selfID],
  );
}
