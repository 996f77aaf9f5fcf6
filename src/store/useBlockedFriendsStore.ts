import { create } from 'zustand';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImFriend } from '@/im/types';
import { onSynced } from './useConnectionStore';
import { findFriend, useContactStore } from './useContactStore';

/**
 * The friend list leaves out whom the user has blocked. Here stands the record of each of them who is a friend, and
 * null for strangers; nothing while that is not known.
 */
export const useBlockedFriendsStore = create<Record<string, ImFriend | null>>()(() => ({}));

let newestRead = 0;

async function read(): Promise<void> {
  const friendUserIDList = useContactStore.getState().blackList.map(({ userID }) => userID);
  newestRead += 1;
  const thisRead = newestRead;
  if (friendUserIDList.length === 0) return;
  let friends: ImFriend[] | undefined;
  try {
    friends = (await IMSDK.getSpecifiedFriendsInfo({ friendUserIDList, filterBlack: false })).data;
  } catch (error) {
    diagLog(`which of the blocked are friends cannot be told: ${describeError(error)}`, 'warn');
  }
  if (thisRead !== newestRead) return;
  const held = useBlockedFriendsStore.getState();
  const recordOf = (userID: string) => (friends ? findFriend(friends, userID) : held[userID]) ?? null;
  useBlockedFriendsStore.setState(Object.fromEntries(friendUserIDList.map((userID) => [userID, recordOf(userID)])));
}

useContactStore.subscribe((now, before) => {
  if (now.blackList === before.blackList) return;
  const held = useBlockedFriendsStore.getState();
  // until the answer comes they are what they were before the block
  const known = now.blackList.flatMap(({ userID }) => {
    const friend = held[userID] ?? findFriend(before.friendList, userID);
    return friend === undefined ? [] : [[userID, friend] as const];
  });
  useBlockedFriendsStore.setState(Object.fromEntries(known), true);
  void read();
});
onSynced(() => void read());

/** A friend, who may be blocked, has got another remark, or is none any more. */
export const noteBlockedFriend = (userID: string, friend: ImFriend | null): void =>
  useBlockedFriendsStore.setState((held) => (held[userID] ? { [userID]: friend } : held));
