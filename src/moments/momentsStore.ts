import { createStore } from 'zustand';
import {
  addMomentComment,
  deleteMoment,
  deleteMomentComment,
  fetchMomentComments,
  fetchMomentList,
  isMomentCommentNotFound,
  isMomentNotFound,
  likeMoment,
  type MomentComment,
  unlikeMoment,
} from '@/api/momentsApi';
import { createFreshReads } from '@/base/singleFlight';
import { onSynced } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { selfUserID, useUserStore } from '@/store/useUserStore';
import { createCommentActions } from './commentActions';
import { createLikeActions } from './likeActions';
import { createListActions } from './listActions';
import { type MomentsApi, warn } from './momentsContext';
import {
  FEED_KEY,
  type MomentsState,
  NO_MOMENTS,
  userListKey,
  withoutAuthor,
  withoutMoment,
  withReceived,
} from './momentsState';
import { endAllRequests } from './unsentText';

/** What the screens of Moments show, and everything that changes it. */
export function createMomentsStore(server: MomentsApi) {
  const store = createStore<MomentsState>()(() => NO_MOMENTS);
  const { getState, setState } = store;
  const update = (change: (state: MomentsState) => MomentsState) => setState(change, true);
  let epoch = 0;
  const sameUser = () => {
    const before = epoch;
    return () => epoch === before;
  };
  const { read, noteChange } = createFreshReads();
  const api: MomentsApi = {
    ...server,
    list: (...page) => read(() => server.list(...page)),
    listComments: (id) => read(() => server.listComments(id)),
  };
  const context = { api, getState, update, sameUser, noteChange };

  const likes = createLikeActions(context);
  const comments = createCommentActions(context);
  const lists = createListActions(context, (isWanted) => {
    const isTapped = likes.tappedSince();
    return (moments) => {
      const changed = comments.changedAmong(moments, isWanted);
      update((state) => withReceived(state, moments, isTapped));
      for (const { id } of changed) void comments.ensureComments(id, true);
      return moments.map(({ id }) => id);
    };
  });

  const deletions = new Set<string>();

  /** Fails as the server does. */
  async function deleteOwnMoment(id: string): Promise<void> {
    if (deletions.has(id)) return;
    const isCurrent = sameUser();
    deletions.add(id);
    endAllRequests();
    try {
      await api.remove(id);
    } catch (error) {
      if (!api.isMomentGone(error)) {
        warn('delete', error);
        throw error;
      }
    } finally {
      noteChange();
      if (isCurrent()) deletions.delete(id);
    }
    if (isCurrent()) update((state) => withoutMoment(state, id));
  }

  /** Gives false when the post is gone, or too far down. `onFound` does not wait for what was said about it. */
  async function locate(id: string, onFound: () => void): Promise<boolean> {
    if (!(await lists.loadUpTo(id))) return false;
    onFound();
    // Whoever comes from a notification wants to see what it was about, a like included; and the post may be gone by now.
    const author = getState().byId[id]?.author.userID;
    await Promise.all([comments.ensureComments(id, true), author && lists.refreshList(userListKey(author))]);
    return getState().byId[id] !== undefined;
  }

  return {
    ...store,
    ...lists,
    ...likes,
    ...comments,
    deleteMoment: deleteOwnMoment,
    locate,
    togglePinnedExpanded: () =>
      update((state) => ({ ...state, pinned: { ...state.pinned, expanded: !state.pinned.expanded } })),
    consumeNewPosts: () => {
      update((state) => ({ ...state, newPosts: false }));
      return lists.refreshFeedAll();
    },
    /** Brings what the user has just posted. */
    showOwnPost: () => {
      noteChange();
      return lists.refreshList(FEED_KEY);
    },
    /** Somebody is no friend any more, or blocked: neither seen nor heard, under the posts of others either. */
    forgetAuthor: (userID: string) => {
      noteChange();
      update((state) => withoutAuthor(state, userID));
      for (const [id, said] of Object.entries(getState().comments)) {
        if (said.some(({ author }) => author.userID === userID)) void comments.ensureComments(id, true);
      }
    },
    reset: () => {
      epoch += 1;
      for (const part of [lists, likes, comments]) part.reset();
      deletions.clear();
      update(() => NO_MOMENTS);
    },
  };
}

export const momentsStore = createMomentsStore({
  list: async (...question) => {
    const { moments, nextCursorAt = 0, nextCursorID = '', hasMore } = (await fetchMomentList(...question)).data ?? {};
    return { moments: moments ?? [], nextCursorAt, nextCursorID, hasMore: hasMore === true };
  },
  like: likeMoment,
  unlike: unlikeMoment,
  remove: deleteMoment,
  listComments: async (id) => {
    const comments: MomentComment[] = [];
    for (let isMore = true; isMore; ) {
      const { comments: page = [], hasMore } = (await fetchMomentComments(id, comments.at(-1)?.id)).data ?? {};
      comments.push(...page);
      isMore = hasMore === true && page.length > 0;
    }
    return comments.reverse();
  },
  addComment: addMomentComment,
  deleteComment: deleteMomentComment,
  isMomentGone: isMomentNotFound,
  isCommentGone: isMomentCommentNotFound,
  selfUserID,
});

onSynced(() => momentsStore.loadMissed());

/** The post that a page above the feed wants to be looked for there. */
let pendingFocusID = '';

export function setPendingMomentFocus(id: string): void {
  pendingFocusID = id;
}

export function takePendingMomentFocus(): string {
  const id = pendingFocusID;
  pendingFocusID = '';
  return id;
}

useUserStore.subscribe(({ selfInfo }, { selfInfo: before }) => {
  if (!before.userID || selfInfo.userID === before.userID) return;
  momentsStore.reset();
  setPendingMomentFocus('');
});

type People = readonly { userID: string }[];

const without = (people: People, others: People): People => {
  const known = new Set(others.map(({ userID }) => userID));
  return people.filter(({ userID }) => !known.has(userID));
};

useContactStore.subscribe(({ friendList, friendListLoadState, blackList }, before) => {
  const hasLostFriends = friendList !== before.friendList && friendListLoadState === 'ready';
  const lost = hasLostFriends ? without(before.friendList, friendList) : [];
  const blocked = blackList === before.blackList ? [] : without(blackList, before.blackList);
  for (const { userID } of [...lost, ...blocked]) momentsStore.forgetAuthor(userID);
});
