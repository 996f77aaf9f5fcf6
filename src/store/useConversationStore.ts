import { create } from 'zustand';
import { runWhenIdle } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { IMSDK } from '@/im/imsdk';
import type { ImConversation, ImGroup, ImGroupMember } from '@/im/types';
import { isGroupConversationType, rememberUnreadCarryOver, sortConversations } from './conversationOrder';
import { isSoftDeleted } from './deletionTombstone';
import { clearRecentlyJoinedGroup, isRecentlyJoinedGroup, resetGroupJoinMarks } from './groupJoinMarks';
import { groupNameCache } from './groupNameCache';
import { keepUnchanged, sameOr } from './keepUnchanged';
import { useChatGoneStore } from './useChatGoneStore';
import { useConnectionStore } from './useConnectionStore';
import { isGroupMembershipKnown, useContactStore } from './useContactStore';
import { ensurePeople } from './usePeopleStore';
import { onUserCleared } from './userScope';
import { useUserStore } from './useUserStore';

const CONVERSATION_PAGE_SIZE = 500;
const RECEIVE_NOTHING = 1;
const RECEIVE_SILENTLY = 2;

interface ConversationFacts {
  /** in display order, one entry a conversation */
  conversationList: ImConversation[];
  conversationLoadFailed: boolean;
  /** a page has arrived since the store was cleared */
  conversationListLoaded: boolean;
  /** grows whenever the list was read anew: there may be more chats again */
  freshLoads: number;
  currentConversation?: ImConversation;
  currentGroupInfo?: ImGroup;
  /** the signed-in user's record in the open group */
  currentMemberInGroup?: ImGroupMember;
  /** undefined while it cannot be told yet */
  currentGroupJoined?: boolean;
}

interface ConversationState extends ConversationFacts {
  /** Reads the list anew, or a page more of it. Gives whether there may be more than it holds now. */
  getConversationListByReq(loadMore?: boolean): Promise<boolean>;
  reloadAfterSyncFailed(): Promise<void>;
  /** "filter" keeps the order of equal chats, "push" puts the changed ones first among them. */
  updateConversationList(changed: ImConversation[], mode: 'filter' | 'push'): void;
  updateCurrentConversation(conversation?: ImConversation): void;
  hydrateCurrentGroupContext(groupID: string): Promise<void>;
  getCurrentGroupInfoByReq(groupID: string): Promise<void>;
  updateCurrentGroupInfo(group: ImGroup): void;
  getCurrentMemberInGroupByReq(groupID: string): Promise<void>;
  setCurrentMemberInGroup(member?: ImGroupMember): void;
  tryUpdateCurrentMemberInGroup(member: ImGroupMember): void;
  markCurrentGroupLeft(groupID: string): void;
  removeConversationsFromList(conversationIDs: string[]): void;
  clearConversationStore(): void;
}

const NO_GROUP = { currentGroupInfo: undefined, currentMemberInGroup: undefined, currentGroupJoined: undefined };

const EMPTY: Omit<ConversationFacts, 'freshLoads'> = {
  conversationList: [],
  conversationLoadFailed: false,
  conversationListLoaded: false,
  currentConversation: undefined,
  ...NO_GROUP,
};

const conversationIDOf = ({ conversationID }: ImConversation) => conversationID;

/** Grows with every load and at a sign-out; answers of earlier loads are dropped. */
let generation = 0;

/**
 * How many chats have been read so far. Each load reads them all at once: chats change their places all the
 * time, and one that went over the border between two pages would be in neither.
 */
let pagedCount = 0;

/** What has changed since the last load began, undefined for what was removed: its answer may be older. */
const changedSince = new Map<string, ImConversation | undefined>();

/** Lays what came while the list was being read over what was read. */
function withChangesSince(list: ImConversation[]): ImConversation[] {
  if (changedSince.size === 0) return list;
  const read = new Map(list.map((conversation) => [conversation.conversationID, conversation]));
  for (const [conversationID, changed] of changedSince) {
    if (!changed) read.delete(conversationID);
    else if (!(changed.latestMsgSendTime < (read.get(conversationID)?.latestMsgSendTime ?? 0))) {
      read.set(conversationID, changed);
    }
  }
  return sortConversations([...read.values()], list);
}

/** Conversations whose receive option was already corrected in this page's life. */
const healed = new Set<string>();

/** A chat that receives nothing at all would stay silent for ever; muted ones receive without notifying. */
async function healRecvOptions(conversations: ImConversation[]): Promise<void> {
  for (const { conversationID, recvMsgOpt } of conversations) {
    if (recvMsgOpt !== RECEIVE_NOTHING || healed.has(conversationID)) continue;
    healed.add(conversationID);
    try {
      await IMSDK.setConversationRecvMessageOpt({ conversationID, opt: RECEIVE_SILENTLY });
    } catch (error) {
      healed.delete(conversationID);
      diagLog(`recv opt heal failed: ${conversationID} ${describeError(error)}`, 'warn');
    }
  }
}

function followUp(conversations: ImConversation[]): void {
  const { userID } = useUserStore.getState().selfInfo;
  const peers = conversations.filter(({ groupID }) => !groupID).map((conversation) => conversation.userID);
  ensurePeople(peers.filter((peerID) => peerID !== userID && peerID !== OFFICIAL_ACCOUNT_ID));
  groupNameCache.rememberGroupNames(userID, conversations);
  void healRecvOptions(conversations);
}

/** Leaves out what was deleted on another device, and hides it on this one. */
function hideConversationsDeletedElsewhere(conversations: ImConversation[]): ImConversation[] {
  return conversations.filter((conversation) => {
    if (!isSoftDeleted(conversation)) return true;
    const { conversationID, latestMsgSendTime } = conversation;
    if (latestMsgSendTime > 0) {
      IMSDK.hideConversation(conversationID).catch((error) =>
        diagLog(
          `hideConversation(deleted elsewhere) failed conv=${conversationID.slice(-6)} ${describeError(error)}`,
          'warn',
        ),
      );
    }
    return false;
  });
}

let stopWaitingForMembership = () => {};

/** Runs the check once it can be told who belongs to a group. */
function whenMembershipKnown(check: () => void): void {
  stopWaitingForMembership();
  const look = () => {
    if (!isGroupMembershipKnown()) return;
    stopWaitingForMembership();
    check();
  };
  const stops = [useConnectionStore.subscribe(look), useContactStore.subscribe(look)];
  stopWaitingForMembership = () => {
    for (const stop of stops.splice(0)) stop();
  };
}

export const useConversationStore = create<ConversationState>()((set, get) => {
  const isOpenGroup = (groupID: string) => get().currentConversation?.groupID === groupID;

  return {
    ...EMPTY,
    freshLoads: 0,

    getConversationListByReq: async (loadMore = false) => {
      generation += 1;
      changedSince.clear();
      const load = generation;
      const { conversationList, conversationListLoaded } = get();
      if (!loadMore && conversationListLoaded && conversationList.length === 0) set({ conversationListLoaded: false });
      const count = loadMore ? pagedCount + CONVERSATION_PAGE_SIZE : Math.max(pagedCount, CONVERSATION_PAGE_SIZE);
      let read: ImConversation[];
      try {
        read = (await IMSDK.getConversationListSplit({ offset: 0, count })).data;
      } catch (error) {
        diagLog(`getConversationListByReq failed: ${describeError(error)}`, 'warn');
        if (load === generation) set({ conversationLoadFailed: true });
        return true;
      }
      // A newer load says how it goes on, or the user has signed out.
      if (load !== generation) return true;
      pagedCount = count;
      const kept = hideConversationsDeletedElsewhere(read);
      set((state) => ({
        conversationList: keepUnchanged(state.conversationList, withChangesSince(kept), conversationIDOf),
        conversationLoadFailed: false,
        conversationListLoaded: true,
        freshLoads: loadMore ? state.freshLoads : state.freshLoads + 1,
      }));
      followUp(kept);
      const mayHaveMore = read.length === count;
      // The unread total, pickers and notifications go by the whole list, however far it has been scrolled.
      if (mayHaveMore) runWhenIdle(() => load === generation && void get().getConversationListByReq(true));
      return mayHaveMore;
    },

    reloadAfterSyncFailed: async () => {
      await get().getConversationListByReq();
      if (get().conversationList.length === 0) set({ conversationLoadFailed: true });
    },

    updateConversationList: (changed, mode) => {
      const kept = hideConversationsDeletedElsewhere(changed);
      if (kept.length < changed.length) {
        const keptIDs = new Set(kept.map(conversationIDOf));
        get().removeConversationsFromList(changed.map(conversationIDOf).filter((id) => !keptIDs.has(id)));
      }
      const openID = get().currentConversation?.conversationID;
      const open = kept.find(({ conversationID }) => conversationID === openID);
      if (open) get().updateCurrentConversation(open);
      followUp(kept);
      for (const conversation of kept) changedSince.set(conversation.conversationID, conversation);
      set(({ conversationList }) => {
        const list = [...kept, ...conversationList];
        const sorted = sortConversations(list, mode === 'filter' ? conversationList : undefined);
        return { conversationList: keepUnchanged(conversationList, sorted, conversationIDOf) };
      });
    },

    updateCurrentConversation: (conversation) => {
      if (!conversation) {
        stopWaitingForMembership();
        set({ currentConversation: undefined, ...NO_GROUP });
        return;
      }
      const { currentConversation } = get();
      const { conversationID, conversationType, groupID, unreadCount } = conversation;
      if (conversationID === currentConversation?.conversationID) {
        set({ currentConversation: sameOr(currentConversation, { ...conversation }) });
        return;
      }
      stopWaitingForMembership();
      rememberUnreadCarryOver(conversationID, unreadCount);
      set({ currentConversation: { ...conversation }, ...NO_GROUP });
      if (isGroupConversationType(conversationType)) void get().hydrateCurrentGroupContext(groupID);
    },

    hydrateCurrentGroupContext: async (groupID) => {
      await get().getCurrentMemberInGroupByReq(groupID);
      if (isOpenGroup(groupID) && get().currentGroupJoined !== false) await get().getCurrentGroupInfoByReq(groupID);
    },

    getCurrentGroupInfoByReq: async (groupID) => {
      try {
        const [group] = (await IMSDK.getSpecifiedGroupsInfo([groupID])).data;
        if (group && isOpenGroup(groupID)) get().updateCurrentGroupInfo(group);
      } catch (error) {
        diagLog(`getCurrentGroupInfoByReq failed: ${describeError(error)}`, 'warn');
      }
    },

    updateCurrentGroupInfo: (group) =>
      set(({ currentGroupInfo }) => ({ currentGroupInfo: sameOr(currentGroupInfo, { ...group }) })),

    getCurrentMemberInGroupByReq: async (groupID) => {
      const { userID } = useUserStore.getState().selfInfo;
      let member: ImGroupMember | undefined;
      try {
        [member] = (await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList: [userID] })).data;
      } catch (error) {
        diagLog(`getCurrentMemberInGroupByReq failed: ${describeError(error)}`, 'warn');
        if (isOpenGroup(groupID)) set({ currentMemberInGroup: undefined, currentGroupJoined: undefined });
        return;
      }
      if (member) clearRecentlyJoinedGroup(groupID);
      // The answer may come after another chat was opened.
      if (!isOpenGroup(groupID)) return;
      if (member) {
        set({ currentMemberInGroup: { ...member }, currentGroupJoined: true });
        return;
      }
      if (isRecentlyJoinedGroup(groupID)) {
        set({ currentMemberInGroup: undefined, currentGroupJoined: true });
        return;
      }
      const isKnown = isGroupMembershipKnown();
      set({ currentMemberInGroup: undefined, currentGroupJoined: isKnown ? false : undefined });
      if (isKnown) return;
      whenMembershipKnown(() => {
        if (isOpenGroup(groupID)) void get().getCurrentMemberInGroupByReq(groupID);
      });
    },

    setCurrentMemberInGroup: (currentMemberInGroup) => set({ currentMemberInGroup }),

    tryUpdateCurrentMemberInGroup: (member) =>
      set((state) => {
        const current = state.currentMemberInGroup;
        const isSame = current?.groupID === member.groupID && current.userID === member.userID;
        return isSame ? { currentMemberInGroup: { ...member } } : state;
      }),

    markCurrentGroupLeft: (groupID) => {
      if (groupID && isOpenGroup(groupID)) set({ currentGroupJoined: false, currentMemberInGroup: undefined });
    },

    removeConversationsFromList: (conversationIDs) => {
      const removed = new Set(conversationIDs);
      for (const conversationID of removed) changedSince.set(conversationID, undefined);
      const { conversationList, currentConversation } = get();
      if (conversationList.some(({ conversationID }) => removed.has(conversationID))) {
        set({ conversationList: conversationList.filter(({ conversationID }) => !removed.has(conversationID)) });
      }
      if (currentConversation && removed.has(currentConversation.conversationID)) get().updateCurrentConversation();
    },

    clearConversationStore: () => {
      generation += 1;
      pagedCount = 0;
      changedSince.clear();
      stopWaitingForMembership();
      useChatGoneStore.getState().reset();
      resetGroupJoinMarks();
      set(EMPTY);
    },
  };
});

onUserCleared(() => useConversationStore.getState().clearConversationStore());
