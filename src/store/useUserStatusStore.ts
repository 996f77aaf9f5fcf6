import { useEffect } from 'react';
import { create } from 'zustand';
import { subscribeOnlineUsers, unsubscribeOnlineUsers } from '@/api/presenceApi';
import { IMSDK } from '@/im/imsdk';
import { capabilitiesOf } from './capabilities';
import { collectPresenceTargets, createPresenceInterest, type PresenceSource } from './presenceInterest';
import { useConnectionStore } from './useConnectionStore';
import { useUserStore } from './useUserStore';

const ONLINE = 1;
const NOWHERE: number[] = [];

interface UserStatusState {
  statusMap: Record<string, { status: number; lastUpdate: number }>;
  /** where each user was last reported online */
  platforms: Record<string, number[]>;
  setUserStatus(userID: string, status: number): void;
  setUserStatusBatch(list: { userID: string; status: number }[]): void;
  getUserStatus(userID: string): number | undefined;
  setStatusSource(source: PresenceSource, userIDs: string[]): void;
  resyncUserStatusSubscription(): void;
}

const interest: Record<PresenceSource, string[]> = { profile: [], chat: [], list: [] };
let subscribed: string[] = [];
let targetsKey = '';
let syncChain: Promise<void> = Promise.resolve();

const ignoreFailure = (call: Promise<unknown>) => call.then(() => {}).catch(() => {});

async function dropSubscription(): Promise<void> {
  const previous = subscribed;
  subscribed = [];
  if (previous.length > 0) await ignoreFailure(IMSDK.unsubscribeUsersStatus(previous));
  await ignoreFailure(unsubscribeOnlineUsers());
}

async function subscribeTargets(targets: string[]): Promise<void> {
  let accepted: string[];
  try {
    accepted = await subscribeOnlineUsers(targets);
  } catch {
    return; // what was subscribed before goes on
  }
  const refused = subscribed.filter((userID) => !accepted.includes(userID));
  if (refused.length > 0) await ignoreFailure(IMSDK.unsubscribeUsersStatus(refused));
  subscribed = accepted;
  if (accepted.length === 0) return;
  try {
    const { data } = await IMSDK.subscribeUsersStatus(accepted);
    useUserStatusStore.getState().setUserStatusBatch(data ?? []);
  } catch {
    // the next connection subscribes again
  }
}

function syncSubscription(isForced: boolean): void {
  const { state } = useConnectionStore.getState();
  // Every connection begins with a subscription of its own.
  if (state !== 'connected' && state !== 'syncing') return;
  const targets = collectPresenceTargets(interest);
  const key = targets.join(',');
  if (!isForced && key === targetsKey) return;
  targetsKey = key;
  syncChain = syncChain.then(() => (targets.length > 0 ? subscribeTargets(targets) : dropSubscription()));
}

export const useUserStatusStore = create<UserStatusState>()((set, get) => ({
  statusMap: {},
  platforms: {},
  setUserStatus: (userID, status) => get().setUserStatusBatch([{ userID, status }]),
  setUserStatusBatch: (list) => {
    if (list.length === 0) return;
    const lastUpdate = Date.now();
    const entries = Object.fromEntries(list.map(({ userID, status }) => [userID, { status, lastUpdate }]));
    set(({ statusMap }) => ({ statusMap: { ...statusMap, ...entries } }));
  },
  getUserStatus: (userID) => get().statusMap[userID]?.status,
  setStatusSource: (source, userIDs) => {
    interest[source] = userIDs;
    syncSubscription(false);
  },
  resyncUserStatusSubscription: () => syncSubscription(true),
}));

export const setStatusSource = (source: PresenceSource, userIDs: string[]) =>
  useUserStatusStore.getState().setStatusSource(source, userIDs);

export function setUserPlatforms(userID: string, platformIDs: number[] | undefined): void {
  useUserStatusStore.setState(({ platforms }) => ({ platforms: { ...platforms, [userID]: platformIDs ?? [] } }));
}

const shownUsers = createPresenceInterest({
  schedule: (publish) => void setTimeout(publish, 0),
  onChange: (userIDs) => setStatusSource('list', userIDs),
});

/** Whether a user is online and where; only operators ever learn it. */
export function usePresence(userID: string | undefined): { online: boolean; platforms: number[] } {
  const canSee = useUserStore(({ selfInfo }) => capabilitiesOf(selfInfo).canSeePresence);
  const online = useUserStatusStore(({ statusMap }) => Number(statusMap[userID ?? '']?.status) === ONLINE);
  const platforms = useUserStatusStore((state) => state.platforms[userID ?? ''] ?? NOWHERE);
  useEffect(() => {
    if (!canSee || !userID) return;
    shownUsers.acquire(userID);
    return () => shownUsers.release(userID);
  }, [canSee, userID]);
  return { online, platforms: online ? platforms : NOWHERE };
}
