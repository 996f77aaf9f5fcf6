import type { Moment, MomentComment } from '@/api/momentsApi';

export interface MomentList {
  /** newest first */
  ids: readonly string[];
  /** "error" when not even the first page came */
  phase: 'loading' | 'ready' | 'error';
  /** the next page */
  more: 'idle' | 'loading' | 'error' | 'end';
  /** what is shown could not be refreshed */
  offline: boolean;
  /** where the next page begins */
  cursorAt: number;
  cursorID: string;
}

export interface MomentsState {
  byId: Readonly<Record<string, Moment>>;
  /** by post, oldest first; absent until loaded */
  comments: Readonly<Record<string, readonly MomentComment[]>>;
  /** by list key; absent until first asked for */
  lists: Readonly<Record<string, MomentList>>;
  /** of the official account */
  pinned: { ids: readonly string[]; expanded: boolean; isSettled: boolean };
  /** the feed has posts that are not shown yet */
  newPosts: boolean;
}

export const EMPTY_LIST: MomentList = {
  ids: [],
  phase: 'loading',
  more: 'idle',
  offline: false,
  cursorAt: 0,
  cursorID: '',
};

export const NO_MOMENTS: MomentsState = {
  byId: {},
  comments: {},
  lists: {},
  pinned: { ids: [], expanded: false, isSettled: false },
  newPosts: false,
};

export const FEED_KEY = 'feed';
const USER_KEY_START = 'user:';

/** `fromID`: without what this person posted after that post */
export const userListKey = (userID: string, fromID = '') => `${USER_KEY_START}${userID}/${fromID}`;

/** Whose posts a list holds, and with which of them it begins: nothing for the feed. */
export function originOfList(key: string): { authorID?: string; fromID?: string } {
  const [authorID, fromID] = key === FEED_KEY ? [] : key.slice(USER_KEY_START.length).split('/');
  return { authorID, fromID: fromID || undefined };
}

/** A post never changes what it says; what others say about it does. */
export function withReceived(
  state: MomentsState,
  received: readonly Moment[],
  keepsOwnLike: (id: string) => boolean,
): MomentsState {
  const byId = { ...state.byId };
  for (const moment of received) {
    const { author, likeCount, liked, commentCount, pinned, interactionsDisabled } = moment;
    const held = byId[moment.id];
    const like = held && keepsOwnLike(moment.id) ? undefined : { likeCount, liked };
    byId[moment.id] = held ? { ...held, author, commentCount, pinned, interactionsDisabled, ...like } : moment;
  }
  return { ...state, byId };
}

export function withChange(state: MomentsState, id: string, change: (moment: Moment) => Partial<Moment>): MomentsState {
  const moment = state.byId[id];
  return moment ? { ...state, byId: { ...state.byId, [id]: { ...moment, ...change(moment) } } } : state;
}

export function withList(state: MomentsState, key: string, change: Partial<MomentList>): MomentsState {
  return { ...state, lists: { ...state.lists, [key]: { ...(state.lists[key] ?? EMPTY_LIST), ...change } } };
}

export const withComments = (state: MomentsState, id: string, comments: readonly MomentComment[]): MomentsState => ({
  ...state,
  comments: { ...state.comments, [id]: comments },
});

export function withoutMoment(state: MomentsState, goneID: string): MomentsState {
  const others = (ids: readonly string[]) => (ids.includes(goneID) ? ids.filter((id) => id !== goneID) : ids);
  const { [goneID]: _, ...byId } = state.byId;
  const { [goneID]: __, ...comments } = state.comments;
  const lists = Object.fromEntries(
    Object.entries(state.lists).map(([key, list]) => [key, { ...list, ids: others(list.ids) }]),
  );
  return { ...state, byId, comments, lists, pinned: { ...state.pinned, ids: others(state.pinned.ids) } };
}

export const withoutAuthor = (state: MomentsState, userID: string): MomentsState =>
  Object.values(state.byId)
    .filter(({ author }) => author.userID === userID)
    .reduce((rest, { id }) => withoutMoment(rest, id), state);
