import type { Moment, MomentPage } from '@/api/momentsApi';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { type MomentsContext, warn } from './momentsContext';
import { FEED_KEY, type MomentList, originOfList, withList, withoutAuthor, withoutMoment } from './momentsState';

/** Pages that are loaded to find a post. */
const LOCATE_MAX_PAGES = 4;
const PINNED_MAX_PAGES = 2;

const pageFacts = ({ nextCursorAt, nextCursorID, hasMore }: MomentPage): Partial<MomentList> => ({
  more: hasMore ? 'idle' : 'end',
  cursorAt: nextCursorAt,
  cursorID: nextCursorID,
});

const idsAfter = (ids: readonly string[], id = '') => (ids.includes(id) ? ids.slice(ids.indexOf(id) + 1) : []);

/**
 * Takes in what the server answers to a question that is asked now; gives the IDs. `isWanted`: the person asks, not the
 * app by itself, which may do so several times a second.
 */
type Receiver = (isWanted: boolean) => (moments: readonly Moment[]) => string[];

/** The feed, the posts of one person and those that the official account has pinned. */
export function createListActions({ api, getState, update, sameUser }: MomentsContext, receiver: Receiver) {
  const refreshes = new Map<string, Promise<void>>();
  /** the last page that was asked for */
  const pages = new Map<string, Promise<void>>();
  let isChecking = false;

  async function loadFirstPage(key: string, isWanted: boolean): Promise<void> {
    const isCurrent = sameUser();
    const receive = receiver(isWanted);
    const isRetry = getState().lists[key]?.phase === 'error';
    update((state) => withList(state, key, isRetry ? { phase: 'loading' } : {}));
    try {
      const { authorID, fromID } = originOfList(key);
      const page = await api.list(0, '', authorID, fromID);
      if (!isCurrent()) return;
      const ids = receive(page.moments);
      const further = isWanted ? [] : idsAfter(getState().lists[key]?.ids ?? [], ids.at(-1));
      const pages = further.length > 0 ? { ids: [...ids, ...further] } : { ids, ...pageFacts(page) };
      update((state) => ({
        ...withList(state, key, { phase: 'ready', offline: false, ...pages }),
        newPosts: key === FEED_KEY ? false : state.newPosts,
      }));
    } catch (error) {
      if (!isCurrent()) return;
      warn(`refresh ${key}`, error);
      const wasReady = getState().lists[key]?.phase === 'ready';
      update((state) => withList(state, key, wasReady ? { offline: true } : { phase: 'error' }));
    }
  }

  function refreshList(key: string, isWanted = true): Promise<void> {
    const running = refreshes.get(key);
    if (running) return running;
    const refresh = loadFirstPage(key, isWanted).finally(() => {
      if (refreshes.get(key) === refresh) refreshes.delete(key);
    });
    refreshes.set(key, refresh);
    return refresh;
  }

  /** For news of this moment: a refresh that runs already may have missed them. */
  async function refreshListAnew(key: string): Promise<void> {
    await refreshes.get(key);
    await refreshList(key, false);
  }

  async function loadNextPage(key: string, { cursorAt, cursorID }: MomentList): Promise<void> {
    const isCurrent = sameUser();
    const receive = receiver(true);
    /** A refresh has begun the list anew: this page would leave a gap. */
    const isStale = () => !isCurrent() || getState().lists[key]?.cursorID !== cursorID;
    update((state) => withList(state, key, { more: 'loading' }));
    try {
      const page = await api.list(cursorAt, cursorID, originOfList(key).authorID);
      if (isStale()) return;
      const received = receive(page.moments);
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
    const receive = receiver(true);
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
      const ids = receive(moments.filter(({ pinned }) => pinned));
      update((state) => ({ ...state, pinned: { ...state.pinned, ids, isSettled: true } }));
    } catch (error) {
      if (!isCurrent()) return;
      warn('pinned', error);
      update((state) => ({ ...state, pinned: { ...state.pinned, isSettled: true } }));
    }
  }

  const refreshFeedAll = async () => void (await Promise.all([refreshList(FEED_KEY), refreshPinned()]));

  /** Posts that are deleted leave the screen, and with somebody who has ended the friendship all that person's posts. */
  async function dropMissing(list: MomentList, { moments, hasMore }: MomentPage): Promise<void> {
    const isCurrent = sameUser();
    const { byId } = getState();
    const oldest = hasMore ? (moments.at(-1)?.createdAt ?? 0) : 0;
    const received = new Set(moments.map(({ id }) => id));
    const missing = list.ids
      .flatMap((id) => byId[id] ?? [])
      .filter((post) => post.createdAt > oldest && !received.has(post.id));
    update((state) => missing.reduce((rest, { id }) => withoutMoment(rest, id), state));
    for (const authorID of new Set(missing.map(({ author }) => author.userID))) {
      const left = await api.list(0, '', authorID);
      if (isCurrent() && left.moments.length === 0) update((state) => withoutAuthor(state, authorID));
    }
  }

  async function hasNewPosts(list: MomentList, { moments }: MomentPage): Promise<boolean> {
    const { byId } = getState();
    const oldest = byId[list.ids.at(-1) ?? '']?.createdAt ?? 0;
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
    if (isChecking || list?.phase !== 'ready' || (getState().newPosts && !list.offline)) return;
    const isCurrent = sameUser();
    isChecking = true;
    try {
      const page = await api.list(0, '');
      const newPosts = await hasNewPosts(list, page);
      if (!isCurrent()) return;
      // a refresh meanwhile has brought them
      const isShown = getState().lists[FEED_KEY]?.ids[0] !== list.ids[0];
      update((state) => withList({ ...state, newPosts: newPosts && !isShown }, FEED_KEY, { offline: false }));
      await dropMissing(list, page);
    } catch (error) {
      if (isCurrent()) warn('poll', error);
    } finally {
      if (isCurrent()) isChecking = false;
    }
  }

  /** Refreshes what could not be refreshed before; whoever has scrolled down keeps the place. */
  const catchUp = (key: string) => (key === FEED_KEY ? checkNewPosts() : refreshList(key, false));

  function isInFeed(id: string): boolean {
    const { lists, pinned } = getState();
    return lists[FEED_KEY]?.ids.includes(id) || pinned.ids.includes(id);
  }

  /** Loads the feed as far as the post; gives false when it is gone, or too far down. */
  async function loadUpTo(id: string): Promise<boolean> {
    await refreshes.get(FEED_KEY);
    await pages.get(FEED_KEY);
    // it may be newer than what is shown: posted from another device, for example
    if (!isInFeed(id)) await refreshList(FEED_KEY);
    for (let loaded = 0; !isInFeed(id); loaded += 1) {
      if (loaded === LOCATE_MAX_PAGES || getState().lists[FEED_KEY]?.more !== 'idle') return false;
      await loadMore(FEED_KEY);
    }
    return true;
  }

  /** Who wrote a post that is too far down the feed; nothing when it is gone. Fails as the server does. */
  async function authorFarDown(id: string): Promise<string | undefined> {
    if (getState().lists[FEED_KEY]?.more === 'end') return undefined;
    const { moments } = await api.list(0, '', '', id);
    return moments[0]?.id === id ? moments[0].author.userID : undefined;
  }

  return {
    refreshList,
    refreshListAnew,
    refreshPinned,
    refreshFeedAll,
    loadMore,
    retryMore,
    checkNewPosts,
    catchUp,
    isInFeed,
    loadUpTo,
    authorFarDown,
    reset: () => {
      refreshes.clear();
      pages.clear();
      isChecking = false;
    },
  };
}
