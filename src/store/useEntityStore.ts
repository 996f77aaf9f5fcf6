import { create } from 'zustand';
import { type BusinessUser, findImUsers, findUsersFull, type PublicImUser } from '@/api/userApi';
import { diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroup } from '@/im/types';
import { BatchFetcher } from './batchFetcher';
import { isSyncBusy } from './useConnectionStore';
import { useLightStatusStore } from './useLightStatusStore';

/** A group as screens show it, whether the user belongs to it or not. */
export type GroupView = Pick<
  ImGroup,
  | 'groupID'
  | 'groupName'
  | 'faceURL'
  | 'memberCount'
  | 'ownerUserID'
  | 'notification'
  | 'status'
  | 'introduction'
  | 'createTime'
  | 'needVerification'
  | 'applyMemberFriend'
  | 'lookMemberInfo'
> & { joined: boolean };

interface BusinessDetails {
  signature: string;
  allowAddFriend?: number;
}

type Stamped<T> = T & { at: number };

interface EntityState {
  /** people who need not be friends */
  publicUsers: Record<string, Stamped<PublicImUser>>;
  business: Record<string, Stamped<BusinessDetails>>;
  /** groups that the user has not joined */
  groups: Record<string, Stamped<GroupView>>;
}

const FRESH_MS = 60_000;
const GATHERING_MS = 50;
/** over about two minutes */
const FETCH_ATTEMPTS = 8;
const USER_NOT_FOUND = 10100;
const DELETED_EX = JSON.stringify({ vrelDeleted: true });

export const useEntityStore = create<EntityState>()(() => ({ publicUsers: {}, business: {}, groups: {} }));

export const isFreshEntity = (entry: { at: number } | undefined): boolean =>
  entry !== undefined && Date.now() - entry.at < FRESH_MS;

export const toGroupView = (group: ImGroup, joined: boolean): GroupView => ({
  groupID: group.groupID,
  groupName: group.groupName,
  faceURL: group.faceURL,
  memberCount: group.memberCount,
  ownerUserID: group.ownerUserID,
  notification: group.notification,
  status: group.status,
  joined,
  introduction: group.introduction,
  createTime: group.createTime,
  needVerification: group.needVerification,
  applyMemberFriend: group.applyMemberFriend,
  lookMemberInfo: group.lookMemberInfo,
});

function cacheUsers(users: PublicImUser[]): void {
  if (users.length === 0) return;
  const at = Date.now();
  const entries = users.map(({ userID, nickname = '', faceURL = '', ex = '' }) => [
    userID,
    { userID, nickname, faceURL, ex, at },
  ]);
  useEntityStore.setState(({ publicUsers }) => ({ publicUsers: { ...publicUsers, ...Object.fromEntries(entries) } }));
}

export const cacheUser = (user: PublicImUser): void => cacheUsers([user]);

const deletedUser = (userID: string): PublicImUser => ({ userID, nickname: '', faceURL: '', ex: DELETED_EX });

export function isUserNotFound(error: unknown): boolean {
  const { errCode, errMsg } = (error ?? {}) as { errCode?: unknown; errMsg?: unknown };
  return Number(errCode) === USER_NOT_FOUND || /(?<!\d)10100(?!\d)/.test(String(errMsg ?? ''));
}

async function fetchUsersFromServer(userIDs: string[]): Promise<void> {
  const found = await findImUsers(userIDs);
  const foundIDs = new Set(found.map(({ userID }) => userID));
  cacheUsers([...found, ...userIDs.filter((userID) => !foundIDs.has(userID)).map(deletedUser)]);
}

export async function fetchPublicUsers(userIDs: string[]): Promise<void> {
  if (isSyncBusy()) return fetchUsersFromServer(userIDs);
  try {
    cacheUsers((await IMSDK.getUsersInfo(userIDs)).data);
  } catch (error) {
    if (!isUserNotFound(error)) {
      await fetchUsersFromServer(userIDs).catch(() => Promise.reject(error));
      return;
    }
    // One missing user fails the whole call; asked one by one, the others answer.
    if (userIDs.length === 1) cacheUsers(userIDs.map(deletedUser));
    else await Promise.allSettled(userIDs.map((userID) => fetchPublicUsers([userID])));
  }
}

async function fetchBusinessDetails(userIDs: string[]): Promise<void> {
  const { users } = (await findUsersFull(userIDs)).data;
  const byID = new Map<string, BusinessUser>(users.map((user) => [user.userID, user]));
  const at = Date.now();
  const entries = userIDs.map((userID) => {
    const { signature = '', allowAddFriend } = byID.get(userID) ?? {};
    return [userID, { signature, allowAddFriend, at }];
  });
  useEntityStore.setState(({ business }) => ({ business: { ...business, ...Object.fromEntries(entries) } }));
  for (const { userID, status = 0, statusExpireAt = 0 } of users) {
    useLightStatusStore.getState().setStatus(userID, status, statusExpireAt);
  }
}

function cacheGroups(groups: ImGroup[]): void {
  const at = Date.now();
  const entries = groups.filter(Boolean).map((group) => [group.groupID, { ...toGroupView(group, false), at }]);
  useEntityStore.setState((state) => ({ groups: { ...state.groups, ...Object.fromEntries(entries) } }));
}

export const cacheGroup = (group: ImGroup) => cacheGroups([group]);

/** Gathers the IDs that rows ask for as they appear together into one request. */
function createScheduler(fetch: (ids: string[]) => Promise<void>) {
  const inFlight = new Set<string>();
  const fetcher = new BatchFetcher({
    name: 'entities',
    batchWindowMs: GATHERING_MS,
    // An open page waits for the answer: nothing else would ask again once the network is back.
    maxAttempts: FETCH_ATTEMPTS,
    log: (line) => diagLog(line, 'warn'),
    async fetch(ids) {
      for (const id of ids) inFlight.add(id);
      try {
        await fetch(ids);
      } finally {
        for (const id of ids) inFlight.delete(id);
      }
    },
  });
  return (id: string): void => {
    if (!inFlight.has(id)) fetcher.schedule(id);
  };
}

export const schedulePublicUser = createScheduler(fetchPublicUsers);
export const scheduleBusinessInfo = createScheduler(fetchBusinessDetails);
export const scheduleGroupInfo = createScheduler(async (groupIDs) => {
  cacheGroups((await IMSDK.getSpecifiedGroupsInfo(groupIDs)).data);
});

/** The friend's record has changed: what is held of them is out of date. */
export function refreshEntityOnFriendChange(userID: string): void {
  const { publicUsers, business } = useEntityStore.getState();
  const hadBusiness = business[userID] !== undefined;
  if (!publicUsers[userID] && !hadBusiness) return;
  useEntityStore.setState((state) => {
    const { [userID]: _user, ...otherUsers } = state.publicUsers;
    const { [userID]: _details, ...otherDetails } = state.business;
    return { publicUsers: otherUsers, business: otherDetails };
  });
  if (hadBusiness) scheduleBusinessInfo(userID);
}
