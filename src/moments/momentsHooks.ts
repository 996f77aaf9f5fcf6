/*
 * Hooks through which components read posts, lists, comments and authors. Those for lists,
 * comments and pinned posts return what the store holds right away and start the loading in an
 * effect, so the answer arrives later through the store subscription.
 */
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Moment, MomentAuthor, MomentComment } from '@/api/momentsApi';
import { displayNameOf } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { useSelfUserID } from '@/store/useUserStore';
import { EMPTY_LIST, type MomentList } from './momentsState';
import { momentsStore } from './momentsStore';

const NOBODY: MomentAuthor = { userID: '', nickname: '', faceURL: '' };
/**
 * One shared array, so that a post without loaded comments gives the same reference on each
 * render.
 */
const NO_COMMENTS: readonly MomentComment[] = [];

/** Shows what is in memory and asks for the first page anew. */
export function useMomentList(key: string): MomentList {
  const list = useStore(momentsStore, ({ lists }) => lists[key]);
  useEffect(() => void momentsStore.refreshList(key), [key]);
  const isMissing = list === undefined;
  // Covers a list that disappears while its key stays, as when the store is emptied: the effect
  // above depends on the key alone and would not ask again.
  useEffect(() => {
    if (isMissing) void momentsStore.refreshList(key);
  }, [isMissing, key]);
  return list ?? EMPTY_LIST;
}

export const useMoment = (id: string): Moment | undefined => useStore(momentsStore, ({ byId }) => byId[id]);

export function useMomentComments(moment: Moment | undefined): readonly MomentComment[] {
  const id = moment?.id ?? '';
  const hasComments = moment !== undefined && moment.commentCount > 0 && !moment.interactionsDisabled;
  useEffect(() => {
    if (hasComments) void momentsStore.ensureComments(id);
  }, [id, hasComments]);
  return useStore(momentsStore, ({ comments }) => comments[id]) ?? NO_COMMENTS;
}

export function usePinnedMoments() {
  const selfUserID = useSelfUserID();
  useEffect(() => {
    if (selfUserID) void momentsStore.refreshPinned();
  }, [selfUserID]);
  return useStore(momentsStore, ({ pinned }) => pinned);
}

/** Name and picture as everywhere else; a post also tells them of people who are not known here yet. */
export function useMomentAuthor(author: MomentAuthor | undefined): { name: string; faceURL: string } {
  const { userID, nickname, faceURL } = author ?? NOBODY;
  const view = useUserView(userID);
  const { remark, deleted } = view ?? {};
  // With || an empty nickname in the view also falls back to the one the post brought.
  const name = displayNameOf({ userID, remark, nickname: view?.nickname || nickname, deleted });
  return { name, faceURL: view?.faceURL || faceURL };
}
