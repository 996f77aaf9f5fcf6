/*
 * Holds the user's friends, blocked users, groups and applications, and keeps them right while
 * slow reads and live changes overlap. A read of friends, blocked users or groups begins a load,
 * fetches, checks that no newer load has begun, and settles, which applies the changes noted
 * meanwhile to the older answer. Live changes are therefore noted and applied by the same
 * function. The lists also touch each other and other stores: blocking takes a friend out, names
 * come from the people store, and group loads tell the membership store which groups have ended.
 */
import { create } from 'zustand';
import { createFreshReads } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import {
  GROUP_STATUS,
  type ImBlockedUser,
  type ImFriend,
  type ImFriendApplication,
  type ImGroup,
  type ImGroupApplication,
} from '@/im/types';
import { filterGroupsByMembership, isRecentlyJoinedGroup } from './groupJoinMarks';
import { keepUnchanged, sameOr } from './keepUnchanged';
import { type Change, createListLoads, listChange, putOrAppend, removeListed } from './listLoads';
import { retryWhileSyncing } from './retryWhileSyncing';
import { useConnectionStore } from './useConnectionStore';
import { isGroupEnd, readOwnMember, useMembershipStore } from './useMembershipStore';
import { ensurePeople, usePeopleStore } from './usePeopleStore';
import { selfUserID } from './useUserStore';

export type LoadState = 'loading' | 'ready' | 'error';

interface ContactLists {
  /** never holds a blocked user */
  friendList: ImFriend[];
  blackList: ImBlockedUser[];
  groupList: ImGroup[];
  recvFriendApplicationList: ImFriendApplication[];
  sendFriendApplicationList: ImFriendApplication[];
  recvGroupApplicationList: ImGroupApplication[];
  sendGroupApplicationList: ImGroupApplication[];
  friendListLoadState: LoadState;
  friendApplicationLoadState: LoadState;
  groupApplicationLoadState: LoadState;
  blackListLoadState: LoadState;
  groupListLoadState: LoadState;
}

interface ContactState extends ContactLists {
  reloadFriendList(): Promise<void>;
  getFriendListByReq(): Promise<void>;
  reloadBlackList(): Promise<void>;
  getBlackListByReq(): Promise<void>;
  /** As `getBlackListByReq`, but the caller learns of a failure. */
  fetchBlackList(): Promise<void>;
  getGroupListByReq(): Promise<void>;
  getRecvFriendApplicationListByReq(): Promise<void>;
  getSendFriendApplicationListByReq(): Promise<void>;
  getRecvGroupApplicationListByReq(): Promise<void>;
  getSendGroupApplicationListByReq(): Promise<void>;
  reloadFriendApplications(): Promise<void>;
  reloadGroupApplications(): Promise<void>;
  setFriendList(list: ImFriend[]): void;
  updateFriend(friend: ImFriend, remove?: boolean): void;
  pushNewFriend(friend: ImFriend): void;
  updateBlack(user: ImBlockedUser, remove?: boolean): void;
  pushNewBlack(user: ImBlockedUser): void;
  setGroupList(list: ImGroup[]): void;
  updateGroup(group: ImGroup, remove?: boolean): void;
  pushNewGroup(group: ImGroup): void;
  updateRecvFriendApplication(application: ImFriendApplication): void;
  updateSendFriendApplication(application: ImFriendApplication): void;
  updateRecvGroupApplication(application: ImGroupApplication): void;
  updateSendGroupApplication(application: ImGroupApplication): void;
}

const FIRST_FRIEND_PAGE = 10_000;
const FRIEND_PAGE = 1000;
const GROUP_PAGE = 1000;

const userIDOf = (record: { userID: string }) => record.userID;
const groupIDOf = (record: { groupID: string }) => record.groupID;

const isUser = (userID: string) => (item: { userID: string }) => item.userID === userID;
const isGroup = (groupID: string) => (item: { groupID: string }) => item.groupID === groupID;

/**
 * Each list has its own tracker, shared by its loads and its live changes. They stand outside the
 * store state, so setting the state does not touch them.
 */
const friendLoads = createListLoads<ImFriend>();
const blackLoads = createListLoads<ImBlockedUser>();
const groupLoads = createListLoads<ImGroup>();
/**
 * One for all four application lists: a change to one of them is noted for reads of the others
 * too.
 */
const applicationReads = createFreshReads();
/**
 * Whether the block list in use was asked for after the first sync had ended. Until then an empty
 * one is not believed.
 */
let blackLoadedAfterFirstSync = false;

async function readFriendPages(): Promise<ImFriend[]> {
  const friends: ImFriend[] = [];
  // `offset` grows by the size of the page just read, before `count` shrinks: 0 with 10,000, then
  // 10,000 with 1000, then 11,000 with 1000. Swapping the two steps would read friends twice.
  for (let offset = 0, count = FIRST_FRIEND_PAGE; ; offset += count, count = FRIEND_PAGE) {
    const request = { offset, count, filterBlack: true };
    const { data } = await retryWhileSyncing(() => IMSDK.getFriendListPage(request));
    friends.push(...data);
    // A short page is the last one. If the friends fill their pages exactly, one more request
    // comes back empty and ends the loop.
    if (data.length < count) return friends;
  }
}

/** The friend under the name and picture that the business server has: the core may be behind it. */
function withPresentName(friend: ImFriend): ImFriend {
  // Undefined for a person not loaded and null for a deleted one: both leave the friend as the
  // core has it.
  const person = usePeopleStore.getState().people[friend.userID];
  if (!person) return friend;
  // `||` and not `??`, so that an empty name or picture does not replace one that the core knows.
  const named = { ...friend, nickname: person.nickname || friend.nickname, faceURL: person.faceURL || friend.faceURL };
  // The subscription to the people store finds renamed friends by identity, so a friend without a
  // change has to come back as the same object.
  return sameOr(friend, named);
}

async function readGroupPages(): Promise<ImGroup[]> {
  const groups: ImGroup[] = [];
  for (let offset = 0; ; offset += GROUP_PAGE) {
    const request = { offset, count: GROUP_PAGE };
    const { data } = await retryWhileSyncing(() => IMSDK.getJoinedGroupListPage(request));
    groups.push(...data);
    if (data.length < GROUP_PAGE) return groups;
  }
}

/** False only when it is certain. */
async function isSelfStillMember(groupID: string): Promise<boolean | undefined> {
  // Without a user there is no membership to ask for, so the answer is "unknown" and not "no".
  if (!selfUserID()) return undefined;
  // A group joined a moment ago counts even if the core has no member entry yet; otherwise it
  // would vanish from the list right after joining.
  return (await readOwnMember(groupID)) !== undefined || isRecentlyJoinedGroup(groupID);
}

/** Notes which groups were disbanded or left, and which are in use again. */
function reportMemberships(loaded: ImGroup[], kept: ImGroup[]): void {
  const keptIDs = new Set(kept.map(groupIDOf));
  const { memberships, endMembership, forgetMembership } = useMembershipStore.getState();
  for (const { groupID, status } of loaded) {
    // Asked before `keptIDs`, because a disbanded group may stay in the list and has ended all the
    // same.
    if (status === GROUP_STATUS.dismissed) endMembership(groupID, 'dismissed');
    else if (!keptIDs.has(groupID)) endMembership(groupID, 'left');
    else if (isGroupEnd(memberships[groupID])) forgetMembership(groupID);
  }
  // Set last, so that whoever waits for the flag finds the ends already noted.
  useMembershipStore.setState({ isListed: true });
}

export const useContactStore = create<ContactState>()((set, get) => {
  // The change is applied to the shown list now, and noted so that a running load can apply it to
  // its older answer. It may thus run twice, on different lists, and must depend on nothing but
  // the list it is given.
  const changeFriends = (change: Change<ImFriend>) => {
    friendLoads.note(change);
    set(({ friendList }) => ({ friendList: change(friendList) }));
  };
  const changeBlack = (change: Change<ImBlockedUser>) => {
    blackLoads.note(change);
    set(({ blackList }) => ({ blackList: change(blackList) }));
  };
  const changeGroups = (change: Change<ImGroup>) => {
    groupLoads.note(change);
    set(({ groupList }) => ({ groupList: change(groupList) }));
  };

  const publishFriends = (loaded: ImFriend[]) =>
    set(({ friendList, blackList }) => {
      // Read at the time of publishing: someone may have been blocked after the core had filtered
      // the pages, and the core may not know of it yet.
      const blocked = new Set(blackList.map(userIDOf));
      const friends = loaded.filter(({ userID }) => !blocked.has(userID)).map(withPresentName);
      return { friendList: keepUnchanged(friendList, friends, userIDOf), friendListLoadState: 'ready' };
    });

  // A failure goes through to the caller. The two reload methods turn it into a load state; a
  // direct caller has to handle it.
  const readApplications = async <T>(read: () => Promise<{ data: T }>, apply: (list: T) => Partial<ContactLists>) => {
    const { data } = await applicationReads.read(() => retryWhileSyncing(read));
    set(apply(data));
  };

  // For changes to applications, so that `applicationReads` hears of them. A plain `set` would
  // leave a running read unaware that its answer has become old.
  const changeApplications = (change: (lists: ContactLists) => Partial<ContactLists>) => {
    applicationReads.noteChange();
    set(change);
  };

  return {
    friendList: [],
    blackList: [],
    groupList: [],
    recvFriendApplicationList: [],
    sendFriendApplicationList: [],
    recvGroupApplicationList: [],
    sendGroupApplicationList: [],
    friendListLoadState: 'loading',
    friendApplicationLoadState: 'loading',
    groupApplicationLoadState: 'loading',
    blackListLoadState: 'loading',
    groupListLoadState: 'loading',

    // Shows 'loading' even over a filled list. `getFriendListByReq` alone refreshes such a list
    // quietly.
    reloadFriendList: async () => {
      set({ friendListLoadState: 'loading' });
      await get().getFriendListByReq();
    },

    getFriendListByReq: async () => {
      // Has to come before the first request: changes are noted for this load from here on, and
      // any earlier one stops being current.
      const load = friendLoads.begin();
      // An empty list marked 'ready' would say that there are no friends while that is still being
      // asked.
      if (get().friendList.length === 0 && get().friendListLoadState === 'ready') {
        set({ friendListLoadState: 'loading' });
      }
      try {
        const loaded = await readFriendPages();
        // A newer load has taken over, and list and load state are now its business.
        if (!friendLoads.isCurrent(load)) return;
        publishFriends(friendLoads.settle(loaded));
        // Not awaited: the list is shown already, and the names reach it through the subscription
        // to the people store.
        ensurePeople(loaded.map(userIDOf));
      } catch (error) {
        // A superseded load fails in silence, or its error would cover the state of the newer one.
        if (!friendLoads.isCurrent(load)) return;
        friendLoads.drop();
        diagLog(`getFriendListByReq failed: ${describeError(error)}`, 'warn');
        set({ friendListLoadState: 'error' });
      }
    },

    reloadBlackList: async () => {
      set({ blackListLoadState: 'loading' });
      await get().getBlackListByReq();
    },

    // For callers that do not care: the failure is swallowed here, after `fetchBlackList` has
    // logged it for a current load.
    getBlackListByReq: () =>
      get()
        .fetchBlackList()
        .catch(() => {}),

    fetchBlackList: async () => {
      const load = blackLoads.begin();
      // Taken before the read. If the sync ends while the request runs, the answer may still date
      // from before it and must not count as read after it.
      const { firstSyncSettled } = useConnectionStore.getState();
      const { blackList, blackListLoadState } = get();
      // An empty list that was read before the first sync had ended says nothing.
      if (firstSyncSettled && !blackLoadedAfterFirstSync && blackList.length === 0 && blackListLoadState === 'ready') {
        set({ blackListLoadState: 'loading' });
      }
      try {
        const { data } = await retryWhileSyncing(() => IMSDK.getBlackList());
        // Ends without an error, so a resolved `fetchBlackList` does not prove that this very
        // answer was used.
        if (!blackLoads.isCurrent(load)) return;
        blackLoadedAfterFirstSync = firstSyncSettled;
        const loaded = blackLoads.settle(data ?? []);
        const blocked = new Set(loaded.map(userIDOf));
        // Both lists change in one step, so nobody sees a user who is blocked and still a friend.
        // The friend list keeps its identity if no one in it is blocked. A running friend load
        // needs no note of this, as `publishFriends` filters by the new block list.
        set((state) => ({
          blackList: keepUnchanged(state.blackList, loaded, userIDOf),
          blackListLoadState: 'ready',
          friendList: state.friendList.some(({ userID }) => blocked.has(userID))
            ? state.friendList.filter(({ userID }) => !blocked.has(userID))
            : state.friendList,
        }));
      } catch (error) {
        if (blackLoads.isCurrent(load)) {
          blackLoads.drop();
          diagLog(`fetchBlackList failed: ${describeError(error)}`, 'warn');
          if (get().blackList.length === 0) set({ blackListLoadState: 'error' });
        }
        // Thrown on by a superseded load too, though that one leaves the state alone.
        throw error;
      }
    },

    getGroupListByReq: async () => {
      const load = groupLoads.begin();
      if (get().groupList.length === 0 && get().groupListLoadState === 'ready') set({ groupListLoadState: 'loading' });
      try {
        const loaded = await readGroupPages();
        // The core may still list groups that the user is no longer in, so each is checked against
        // the own member entry.
        const kept = await filterGroupsByMembership(loaded, isSelfStillMember);
        // Stands behind both waits, since a newer load can begin during the pages or during the
        // membership checks.
        if (!groupLoads.isCurrent(load)) return;
        if (kept.length < loaded.length) {
          diagLog(`getGroupListByReq filtered: ${loaded.length} -> ${kept.length}`, 'info');
        }
        const groups = groupLoads.settle(kept);
        set(({ groupList }) => ({
          groupList: keepUnchanged(groupList, groups, groupIDOf),
          groupListLoadState: 'ready',
        }));
        // Gets the settled groups and not `kept`: a group that a live change removed or brought
        // back during the load is judged by that change.
        reportMemberships(loaded, groups);
      } catch (error) {
        diagLog(`getGroupListByReq failed: ${describeError(error)}`, 'warn');
        if (!groupLoads.isCurrent(load)) return;
        groupLoads.drop();
        // A list that was read once stays usable after a failed refresh; the error shows only
        // where nothing is 'ready'.
        if (get().groupListLoadState !== 'ready') set({ groupListLoadState: 'error' });
      }
    },

    getRecvFriendApplicationListByReq: () =>
      readApplications(
        () => IMSDK.getFriendApplicationListAsRecipient(),
        (recvFriendApplicationList) => ({ recvFriendApplicationList }),
      ),
    getSendFriendApplicationListByReq: () =>
      readApplications(
        () => IMSDK.getFriendApplicationListAsApplicant(),
        (sendFriendApplicationList) => ({ sendFriendApplicationList }),
      ),
    getRecvGroupApplicationListByReq: () =>
      readApplications(
        () => IMSDK.getGroupApplicationListAsRecipient(),
        (recvGroupApplicationList) => ({ recvGroupApplicationList }),
      ),
    getSendGroupApplicationListByReq: () =>
      readApplications(
        () => IMSDK.getGroupApplicationListAsApplicant(),
        (sendGroupApplicationList) => ({ sendGroupApplicationList }),
      ),

    reloadFriendApplications: async () => {
      set({ friendApplicationLoadState: 'loading' });
      try {
        // One failure makes the whole reload an error, even if the other list has already been
        // updated.
        await Promise.all([get().getRecvFriendApplicationListByReq(), get().getSendFriendApplicationListByReq()]);
        set({ friendApplicationLoadState: 'ready' });
      } catch (error) {
        diagLog(`contact.reloadFriendApplications failed: ${describeError(error)}`, 'warn');
        set({ friendApplicationLoadState: 'error' });
      }
    },

    reloadGroupApplications: async () => {
      set({ groupApplicationLoadState: 'loading' });
      try {
        await Promise.all([get().getRecvGroupApplicationListByReq(), get().getSendGroupApplicationListByReq()]);
        set({ groupApplicationLoadState: 'ready' });
      } catch (error) {
        diagLog(`contact.reloadGroupApplications failed: ${describeError(error)}`, 'warn');
        set({ groupApplicationLoadState: 'error' });
      }
    },

    setFriendList: (friendList) => set({ friendList }),
    // The friend may come from the core with an old name, so the present one is put over it before
    // the change is noted.
    updateFriend: (friend, remove = false) =>
      changeFriends(listChange(isUser(friend.userID), withPresentName(friend), remove)),
    // Replaces the entry with the same ID or appends one, so a friend who is announced twice is
    // listed once.
    pushNewFriend: (friend) => changeFriends(putOrAppend(isUser(friend.userID), withPresentName(friend))),

    // Lifting a block does not bring the friend back into `friendList`; that takes `pushNewFriend`
    // or a new load.
    updateBlack: (user, remove = false) => changeBlack(listChange(isUser(user.userID), user, remove)),
    // An already blocked user moves to the end instead of appearing twice. The friend is removed
    // through `changeFriends`, so a running load that still contains them cannot list them again.
    pushNewBlack: (user) => {
      changeBlack((list) => [...list.filter(({ userID }) => userID !== user.userID), user]);
      changeFriends(removeListed<ImFriend>(isUser(user.userID)));
    },

    setGroupList: (groupList) => set({ groupList }),
    updateGroup: (group, remove = false) => changeGroups(listChange(isGroup(group.groupID), group, remove)),
    pushNewGroup: (group) => changeGroups(putOrAppend(isGroup(group.groupID), group)),

    // Received applications are told apart by the sender, sent ones by the recipient. A repeated
    // application therefore replaces the earlier one.
    updateRecvFriendApplication: (application) =>
      changeApplications(({ recvFriendApplicationList: list }) => ({
        recvFriendApplicationList: putOrAppend<ImFriendApplication>(
          (item) => item.fromUserID === application.fromUserID,
          application,
        )(list),
      })),
    updateSendFriendApplication: (application) =>
      changeApplications(({ sendFriendApplicationList: list }) => ({
        sendFriendApplicationList: putOrAppend<ImFriendApplication>(
          (item) => item.toUserID === application.toUserID,
          application,
        )(list),
      })),
    // Needs both IDs, as several users may apply to the same group.
    updateRecvGroupApplication: (application) =>
      changeApplications(({ recvGroupApplicationList: list }) => ({
        recvGroupApplicationList: putOrAppend<ImGroupApplication>(
          (item) => item.groupID === application.groupID && item.userID === application.userID,
          application,
        )(list),
      })),
    // The group is enough here: the applicant is the user in every case.
    updateSendGroupApplication: (application) =>
      changeApplications(({ sendGroupApplicationList: list }) => ({
        sendGroupApplicationList: putOrAppend<ImGroupApplication>(
          (item) => item.groupID === application.groupID,
          application,
        )(list),
      })),
  };
});

// Puts names that arrive later into the friends already listed. It is not noted for a running
// load, because `publishFriends` takes the present names itself.
usePeopleStore.subscribe((now, before) => {
  const { friendList } = useContactStore.getState();
  // The entries are compared by identity, so friends whose person did not change skip the work.
  const isUnchanged = ({ userID }: ImFriend) => now.people[userID] === before.people[userID];
  const named = friendList.map((friend) => (isUnchanged(friend) ? friend : withPresentName(friend)));
  // Without this test every update of the people store would give a new friend list and wake all
  // who use it.
  if (named.some((friend, index) => friend !== friendList[index])) useContactStore.setState({ friendList: named });
});

/**
 * The index hangs on the array itself. That holds because the store replaces its lists and does
 * not change them in place; an array changed in place would keep a stale index. Being weak, the
 * map lets an index go together with its list.
 */
const friendIndexes = new WeakMap<ImFriend[], Map<string, ImFriend>>();

/** A friend by user ID, also for screens that ask for hundreds at once. */
export function findFriend(friendList: ImFriend[], userID: string): ImFriend | undefined {
  // The first question for a list walks through it once; later ones for the same list are single
  // lookups.
  let index = friendIndexes.get(friendList);
  if (!index) {
    index = new Map(friendList.map((friend) => [friend.userID, friend]));
    friendIndexes.set(friendList, index);
  }
  return index.get(userID);
}
