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
  type Moment,
  type MomentComment,
  type MomentPage,
  unlikeMoment,
} from '@/api/momentsApi';
import { newOperationID } from '@/base/ids';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { useUserStore } from '@/store/useUserStore';
import {
  authorOfList,
  FEED_KEY,
  type MomentList,
  type MomentsState,
  NO_MOMENTS,
  withChange,
  withComments,
  withList,
  withoutMoment,
  withReceived,
} from './momentsState';
import { hasNoAnswer, withRetry } from './withRetry';

/** Pages that are loaded to find a post. */
const LOCATE_MAX_PAGES = 4;
const PINNED_MAX_PAGES = 2;

interface MomentsApi {
  /** without an author: what friends post */
  list(cursorAt: number, cursorID: string, authorID?: string): Promise<MomentPage>;
  like(id: string): Promise<unknown>;
  unlike(id: string): Promise<unknown>;
  remove(id: string): Promise<unknown>;
  /** oldest first */
  listComments(id: string): Promise<MomentComment[]>;
  addComment(momentID: string, content: string, requestID: string): Promise<unknown>;
  deleteComment(commentID: string): Promise<unknown>;
  isMomentGone(error: unknown): boolean;
  isCommentGone(error: unknown): boolean;
  selfUserID(): string;
  newRequestID(): string;
  sleep?: (ms: number) => Promise<void>;
}

const pageFacts = ({ nextCursorAt, nextCursorID, hasMore }: MomentPage): Partial<MomentList> => ({
  more: hasMore ? 'idle' : 'end',
  cursorAt: nextCursorAt,
  cursorID: nextCursorID,
});

const idsOf = (moments: readonly Moment[]) => moments.map(({ id }) => id);

const warn = (what: string, error: unknown) => diagLog(`moments ${what} failed: ${describeError(error)}`, 'warn');

/** What the screens of Moments show, and everything that changes it. */
export function createMomentsStore(api: MomentsApi) {
  const store = createStore<MomentsState>()(() => NO_MOMENTS);
  const { getState, setState } = store;
  const update = (change: (state: MomentsState) => MomentsState) => setState(change, true);

  /** grows when the user changes: what was asked for before concerns nobody any more */
  let epoch = 0;
  const refreshes = new Map<string, Promise<void>>();
  /** the last page that was asked for */
  const pages = new Map<string, Promise<void>>();
  const deletions = new Set<string>();
  /** comments that are being loaded: only the latest load of a post counts */
  const commentLoads = new Map<string, symbol>();
  const missedComments = new Set<string>();
  /** the same comment sent again keeps its ID, so that it is not written twice */
  const commentRequestIDs = new Map<string, string>();
  let isChecking = false;

  const likes = new Set<string>();
  /** when the user last tapped a heart: an answer that was asked for before knows less */
  const likedAt = new Map<string, number>();
  let clock = 0;
  const noteLike = (id: string) => {
    clock += 1;
    likedAt.set(id, clock);
  };

  /** Gives the question whether the same user is still signed in. */
  const sameUser = () => {
    const before = epoch;
    return () => epoch === before;
  };

  function receive(moments: readonly Moment[], askedAt: number): string[] {
    const { byId, comments } = getState();
    const changed = moments.filter(
      ({ id, commentCount }) =>
        missedComments.has(id) || (comments[id] && byId[id] && byId[id].commentCount !== commentCount),
    );
    update((state) => withReceived(state, moments, (id) => (likedAt.get(id) ?? 0) > askedAt));
    for (const { id } of changed) void ensureComments(id, true);
    return idsOf(moments);
  }

  // Lists

  async function loadFirstPage(key: string): Promise<void> {
    const isCurrent = sameUser();
    const askedAt = clock;
    update((state) => withList(state, key, {}));
    try {
      const page = await api.list(0, '', authorOfList(key));
      if (!isCurrent()) return;
      const ids = receive(page.moments, askedAt);
      update((state) => ({
        ...withList(state, key, { ids, phase: 'ready', offline: false, ...pageFacts(page) }),
        newPosts: key === FEED_KEY ? false : state.newPosts,
      }));
    } catch (error) {
      if (!isCurrent()) return;
      warn(`refresh ${key}`, error);
      const wasReady = getState().lists[key]?.phase === 'ready';
      update((state) => withList(state, key, wasReady ? { offline: true } : { phase: 'error' }));
    }
  }

  function refreshList(key: string): Promise<void> {
    const running = refreshes.get(key);
    if (running) return running;
    const refresh = loadFirstPage(key).finally(() => {
      if (refreshes.get(key) === refresh) refreshes.delete(key);
    });
    refreshes.set(key, refresh);
    return refresh;
  }

  async function loadNextPage(key: string, { cursorAt, cursorID }: MomentList): Promise<void> {
    const isCurrent = sameUser();
    const askedAt = clock;
    /** A refresh has begun the list anew: this page would leave a gap. */
    const isStale = () => !isCurrent() || getState().lists[key]?.cursorID !== cursorID;
    update((state) => withList(state, key, { more: 'loading' }));
    try {
      const page = await api.list(cursorAt, cursorID, authorOfList(key));
      if (isStale()) return;
      const received = receive(page.moments, askedAt);
      const shown = getState().lists[key]?.ids ?? [];
      const ids = [...shown, ...received.filter((id) => !shown.includes(id))];
      update((state) => withList(state, key, { ids, ...pageFacts(page) }));
    } catch (error) {
      if (isStale()) return;
      warn(`loadMore ${key}`, error);
      update((state) => withList(state, key, { more: 'error' }));
    }
  }

  function loadMore(key: string): Promise<void> {
    const list = getState().lists[key];
    if (list?.phase !== 'ready' || list.more !== 'idle') return pages.get(key) ?? Promise.resolve();
    const page = loadNextPage(key, list);
    pages.set(key, page);
    return page;
  }

  function retryMore(key: string): Promise<void> {
    if (getState().lists[key]?.more === 'error') update((state) => withList(state, key, { more: 'idle' }));
    return loadMore(key);
  }

  async function refreshPinned(): Promise<void> {
    const isCurrent = sameUser();
    const askedAt = clock;
    try {
      const moments: Moment[] = [];
      let cursor: [at: number, id: string] = [0, ''];
      for (let number = 0; number < PINNED_MAX_PAGES; number += 1) {
        const page = await api.list(...cursor, OFFICIAL_ACCOUNT_ID);
        moments.push(...page.moments);
        if (!page.hasMore) break;
        cursor = [page.nextCursorAt, page.nextCursorID];
      }
      if (!isCurrent()) return;
      const ids = receive(
        moments.filter(({ pinned }) => pinned),
        askedAt,
      );
      update((state) => ({ ...state, pinned: { ...state.pinned, ids } }));
    } catch (error) {
      if (isCurrent()) warn('pinned', error);
    }
  }

  const refreshFeedAll = async () => void (await Promise.all([refreshList(FEED_KEY), refreshPinned()]));

  // New posts

  async function hasNewPosts(list: MomentList): Promise<boolean> {
    const { byId } = getState();
    const oldest = byId[list.ids.at(-1) ?? '']?.createdAt ?? 0;
    const { moments } = await api.list(0, '');
    // an older post takes the place of one that was deleted
    const isNew = ({ id, author, createdAt }: Moment) =>
      !list.ids.includes(id) && createdAt >= oldest && author.userID !== api.selfUserID();
    if (moments.some(isNew)) return true;
    try {
      const official = await api.list(0, '', OFFICIAL_ACCOUNT_ID);
      return official.moments.some(({ id, pinned }) => pinned && !getState().pinned.ids.includes(id));
    } catch (error) {
      warn('poll official', error);
      return false;
    }
  }

  async function checkNewPosts(): Promise<void> {
    const list = getState().lists[FEED_KEY];
    if (isChecking || getState().newPosts || list?.phase !== 'ready') return;
    const isCurrent = sameUser();
    isChecking = true;
    try {
      const newPosts = await hasNewPosts(list);
      // a refresh meanwhile has brought them
      const isShown = getState().lists[FEED_KEY]?.ids !== list.ids;
      if (isCurrent())
        update((state) => withList({ ...state, newPosts: newPosts && !isShown }, FEED_KEY, { offline: false }));
    } catch (error) {
      if (isCurrent()) warn('poll', error);
    } finally {
      if (isCurrent()) isChecking = false;
    }
  }

  /** Gives false when the post is gone, or too far down. */
  async function locate(id: string): Promise<boolean> {
    await refreshes.get(FEED_KEY);
    await pages.get(FEED_KEY);
    for (let loaded = 0; id; loaded += 1) {
      const { lists, pinned } = getState();
      const feed = lists[FEED_KEY];
      if (feed?.ids.includes(id) || pinned.ids.includes(id)) {
        update((state) => ({ ...state, focusID: id }));
        // Whoever comes from a notification wants to see what it was about; and the post may be gone by now.
        await ensureComments(id, true);
        return getState().byId[id] !== undefined;
      }
      if (loaded === LOCATE_MAX_PAGES || feed?.more !== 'idle') return false;
      await loadMore(FEED_KEY);
    }
    return false;
  }

  // One post

  /** Gives false when it failed, and nothing when nothing was tried. */
  async function toggleLike(id: string): Promise<boolean | undefined> {
    const moment = getState().byId[id];
    if (!moment || moment.interactionsDisabled || likes.has(id)) return undefined;
    const isCurrent = sameUser();
    const show = (liked: boolean) =>
      update((state) =>
        withChange(state, id, ({ likeCount }) => ({ liked, likeCount: Math.max(0, likeCount + (liked ? 1 : -1)) })),
      );
    const target = !moment.liked;
    likes.add(id);
    noteLike(id);
    show(target);
    try {
      await (target ? api.like(id) : api.unlike(id));
      return true;
    } catch (error) {
      if (!isCurrent()) return undefined;
      if (api.isMomentGone(error)) {
        update((state) => withoutMoment(state, id));
        return true;
      }
      show(!target);
      warn('toggleLike', error);
      return false;
    } finally {
      if (isCurrent()) {
        likes.delete(id);
        noteLike(id);
      }
    }
  }

  /** Fails as the server does. */
  async function deleteOwnMoment(id: string): Promise<void> {
    if (deletions.has(id)) return;
    const isCurrent = sameUser();
    deletions.add(id);
    try {
      await api.remove(id);
    } catch (error) {
      if (!api.isMomentGone(error)) {
        warn('delete', error);
        throw error;
      }
    } finally {
      if (isCurrent()) deletions.delete(id);
    }
    if (isCurrent()) update((state) => withoutMoment(state, id));
  }

  // Comments

  async function ensureComments(id: string, force = false): Promise<void> {
    if (!force && (getState().comments[id] || commentLoads.has(id))) return;
    const load = Symbol(id);
    commentLoads.set(id, load);
    const isLatest = () => commentLoads.get(id) === load;
    try {
      const comments = await api.listComments(id);
      if (!isLatest()) return;
      missedComments.delete(id);
      update((state) => (state.byId[id] ? withComments(state, id, comments) : state));
    } catch (error) {
      if (!isLatest()) return;
      warn('listComments', error);
      missedComments.add(id);
      if (api.isMomentGone(error)) update((state) => withoutMoment(state, id));
    } finally {
      if (isLatest()) commentLoads.delete(id);
    }
  }

  async function addComment(momentID: string, content: string): Promise<boolean> {
    const isCurrent = sameUser();
    const key = `${momentID}\0${content}`;
    const requestID = commentRequestIDs.get(key) ?? api.newRequestID();
    commentRequestIDs.set(key, requestID);
    const send = () => {
      if (!isCurrent()) throw new Error('somebody else has signed in');
      return api.addComment(momentID, content, requestID);
    };
    try {
      await withRetry(send, { isRetryable: (error) => isCurrent() && hasNoAnswer(error), sleep: api.sleep });
    } catch (error) {
      if (!isCurrent()) return false;
      warn('addComment', error);
      if (api.isMomentGone(error)) {
        commentRequestIDs.delete(key);
        update((state) => withoutMoment(state, momentID));
      }
      return false;
    }
    if (!isCurrent()) return true;
    commentRequestIDs.delete(key);
    update((state) => withChange(state, momentID, ({ commentCount }) => ({ commentCount: commentCount + 1 })));
    await ensureComments(momentID, true);
    return true;
  }

  async function deleteComment(momentID: string, commentID: string): Promise<boolean> {
    const isCurrent = sameUser();
    try {
      await api.deleteComment(commentID);
    } catch (error) {
      if (!api.isCommentGone(error)) {
        warn('deleteComment', error);
        return false;
      }
    }
    if (!isCurrent()) return true;
    const { comments } = getState();
    const others = comments[momentID]?.filter(({ id }) => id !== commentID);
    if (others) update((state) => withComments(state, momentID, others));
    update((state) =>
      withChange(state, momentID, ({ commentCount }) => ({ commentCount: Math.max(0, commentCount - 1) })),
    );
    return true;
  }

  return {
    ...store,
    refreshList,
    refreshFeedAll,
    refreshPinned,
    loadMore,
    retryMore,
    checkNewPosts,
    locate,
    toggleLike,
    deleteMoment: deleteOwnMoment,
    ensureComments,
    addComment,
    deleteComment,
    togglePinnedExpanded: () =>
      update((state) => ({ ...state, pinned: { ...state.pinned, expanded: !state.pinned.expanded } })),
    consumeNewPosts: () => {
      update((state) => ({ ...state, newPosts: false }));
      return refreshFeedAll();
    },
    clearFocus: () => update((state) => ({ ...state, focusID: '' })),
    reset: () => {
      epoch += 1;
      for (const running of [
        refreshes,
        pages,
        deletions,
        commentLoads,
        missedComments,
        commentRequestIDs,
        likes,
        likedAt,
      ]) {
        running.clear();
      }
      isChecking = false;
      update(() => NO_MOMENTS);
    },
  };
}

export const momentsStore = createMomentsStore({
  list: async (cursorAt, cursorID, authorID) => {
    const {
      moments,
      nextCursorAt = 0,
      nextCursorID = '',
      hasMore,
    } = (await fetchMomentList(cursorAt, cursorID, authorID)).data ?? {};
    return { moments: moments ?? [], nextCursorAt, nextCursorID, hasMore: hasMore === true };
  },
  like: likeMoment,
  unlike: unlikeMoment,
  remove: deleteMoment,
  listComments: async (id) => ((await fetchMomentComments(id)).data?.comments ?? []).reverse(),
  addComment: addMomentComment,
  deleteComment: deleteMomentComment,
  isMomentGone: isMomentNotFound,
  isCommentGone: isMomentCommentNotFound,
  selfUserID: () => useUserStore.getState().selfInfo.userID,
  newRequestID: newOperationID,
});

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
