/*
 * Counts the unread friend and group requests for the badges. The received requests and the keys
 * already read come from their stores, and a change in either brings a new count.
 */
import { useMemo } from 'react';
import {
  countUnreadApplications,
  friendApplicationKey,
  groupApplicationKey,
  useReadApplications,
} from '@/store/applicationReads';
import { useReceivedGroupApplications } from '@/store/contactViews';
import { useContactStore } from '@/store/useContactStore';

/** How many received requests the user has neither answered nor seen. */
export function useApplicationBadges(): { friend: number; group: number } {
  const friendRequests = useContactStore((state) => state.recvFriendApplicationList);
  const groupRequests = useReceivedGroupApplications();
  const readFriend = useReadApplications('friend');
  const readGroup = useReadApplications('group');
  // The same object is returned until one of the four inputs changes, so it can serve as a
  // dependency itself.
  return useMemo(
    () => ({
      friend: countUnreadApplications(friendRequests, readFriend, friendApplicationKey),
      group: countUnreadApplications(groupRequests, readGroup, groupApplicationKey),
    }),
    [friendRequests, groupRequests, readFriend, readGroup],
  );
}
