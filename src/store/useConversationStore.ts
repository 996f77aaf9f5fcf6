import { create } from 'zustand';
import { createGenerationCounter } from '@/base/singleFlight';
import { runWhenIdle } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { IMSDK } from '@/im/imsdk';
import { type ImConversation, RECEIVE_OPTION } from '@/im/types';
import { sortConversations } from './conversationOrder';
import { isSoftDeleted } from './deletionTombstone';
import { groupNameCache } from './groupNameCache';
import { keepUnchanged } from './keepUnchanged';
import { onUnreadMarksChange, withUnreadMarks } from './unreadMarks';
import { ensurePeople } from './usePeopleStore';
import { useUserStore } from './useUserStore';

/** What shows at first is there soon; then one more load reads all the rest. */
const CONVERSATION_PAGE_SIZE = 500;
const ALL_CONVERSATIONS = 1_000_000;

interface ConversationFacts {
  /** in display order, one entry a conversation */
  conversationList: ImConversation[];
  conversationLoadFailed: boolean;
  /** a page has arrived */
  conversationListLoaded: boolean;
  /** grows whenever the list was read anew: there may be more chats again */
  freshLoads: number;
  /** chats that were opened although the list lacks them */
  unlisted: Record<string, ImConversation>;
}

interface ConversationState extends ConversationFacts {
  /** Reads the list anew, or a page more of it. Gives whether there may be more than it holds now. */
  getConversationListByReq(loadMore?: boolean): Promise<boolean>;
  reloadAfterSyncFailed(): Promise<void>;
  /** "filter" keeps the order of equal chats, "push" puts the changed ones first among them. */
  updateConversationList(changed: ImConversation[], mode: 'filter' | 'push'): void;
  /** Keeps the newest record of a chat that is opened, in case the list lacks it. */
  keepConversation(conversation: ImConversation): void;
  removeConversationsFromList(conversationIDs: string[]): void;
}

const conversationIDOf = ({ conversationID }: ImConversation) => conversationID;

/** The core lists no chat that holds neither a message nor a draft. */
const isHidden = ({ latestMsgSendTime }: ImConversation) => latestMsgSendTime === 0;

/** Answers of earlier loads are dropped. */
const loads = createGenerationCounter();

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
    if (recvMsgOpt !== RECEIVE_OPTION.nothing || healed.has(conversationID)) continue;
    healed.add(conversationID);
    try {
      await IMSDK.setConversationRecvMessageOpt({ conversationID, opt: RECEIVE_OPTION.silently });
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

export const useConversationStore = create<ConversationState>()((set, get) => {
  return {
    conversationList: [],
    conversationLoadFailed: false,
    conversationListLoaded: false,
    unlisted: {},
    freshLoads: 0,

    getConversationListByReq: async (loadMore = false) => {
      const load = loads.bump();
      changedSince.clear();
      const { conversationList, conversationListLoaded } = get();
      if (!loadMore && conversationListLoaded && conversationList.length === 0) set({ conversationListLoaded: false });
      const count = loadMore ? ALL_CONVERSATIONS : Math.max(pagedCount, CONVERSATION_PAGE_SIZE);
      let read: ImConversation[];
      try {
        read = (await IMSDK.getConversationListSplit({ offset: 0, count })).data;
      } catch (error) {
        diagLog(`getConversationListByReq failed: ${describeError(error)}`, 'warn');
        if (loads.isCurrent(load)) set({ conversationLoadFailed: true });
        return true;
      }
      // A newer load says how it goes on.
      if (!loads.isCurrent(load)) return true;
      pagedCount = count;
      const kept = withUnreadMarks(hideConversationsDeletedElsewhere(read));
      set((state) => ({
        conversationList: keepUnchanged(state.conversationList, withChangesSince(kept), conversationIDOf),
        conversationLoadFailed: false,
        conversationListLoaded: true,
        freshLoads: loadMore ? state.freshLoads : state.freshLoads + 1,
      }));
      followUp(kept);
      const mayHaveMore = read.length === count;
      // The unread total, pickers and notifications go by the whole list, however far it has been scrolled.
      if (mayHaveMore) runWhenIdle(() => loads.isCurrent(load) && void get().getConversationListByReq(true));
      return mayHaveMore;
    },

    reloadAfterSyncFailed: async () => {
      await get().getConversationListByReq();
      if (get().conversationList.length === 0) set({ conversationLoadFailed: true });
    },

    updateConversationList: (changed, mode) => {
      const listed = changed.filter((conversation) => !isHidden(conversation));
      const kept = withUnreadMarks(hideConversationsDeletedElsewhere(listed));
      if (kept.length < changed.length) {
        const keptIDs = new Set(kept.map(conversationIDOf));
        get().removeConversationsFromList(changed.map(conversationIDOf).filter((id) => !keptIDs.has(id)));
      }
      // Its page may be open.
      for (const conversation of changed) if (isHidden(conversation)) get().keepConversation(conversation);
      followUp(kept);
      for (const conversation of kept) changedSince.set(conversation.conversationID, conversation);
      set(({ conversationList }) => {
        const list = [...kept, ...conversationList];
        const sorted = sortConversations(list, mode === 'filter' ? conversationList : undefined);
        return { conversationList: keepUnchanged(conversationList, sorted, conversationIDOf) };
      });
    },

    keepConversation: (conversation) => {
      const { conversationID } = conversation;
      if (get().conversationList.some((listed) => listed.conversationID === conversationID)) return;
      set(({ unlisted }) => ({ unlisted: { ...unlisted, [conversationID]: conversation } }));
    },

    removeConversationsFromList: (conversationIDs) => {
      const removed = new Set(conversationIDs);
      for (const conversationID of removed) changedSince.set(conversationID, undefined);
      const { conversationList, unlisted } = get();
      if (conversationList.some(({ conversationID }) => removed.has(conversationID))) {
        set({ conversationList: conversationList.filter(({ conversationID }) => !removed.has(conversationID)) });
      }
      const kept = Object.entries(unlisted).filter(([conversationID]) => !removed.has(conversationID));
      if (kept.length < Object.keys(unlisted).length) set({ unlisted: Object.fromEntries(kept) });
    },
  };
});

// When another tab marks a chat as unread, or reads a marked one, the core has nothing to tell.
onUnreadMarksChange(() => {
  const { conversationListLoaded, getConversationListByReq } = useConversationStore.getState();
  if (conversationListLoaded) void getConversationListByReq();
});

/** What is known of a conversation: the list's record, else that of a chat that was opened without it. */
export function findConversation(
  conversationID: string,
  { conversationList, unlisted } = useConversationStore.getState(),
): ImConversation | undefined {
  return (
    conversationList.find((conversation) => conversation.conversationID === conversationID) ?? unlisted[conversationID]
  );
}

export const useKnownConversation = (conversationID: string): ImConversation | undefined =>
  useConversationStore((state) => findConversation(conversationID, state));
