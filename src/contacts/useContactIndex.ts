/*
 * Builds the letter index of all friends from the contact store and reports its load phase.
 * Effects ask for the people behind the friends and load the list again after an error.
 */
import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { LetterGroup } from '@/format/letterIndex';
import { loadPhaseOf } from '@/store/contactViews';
import { fallbackNames } from '@/store/displayNames';
import { useConnectionStore } from '@/store/useConnectionStore';
import { type LoadState, useContactStore } from '@/store/useContactStore';
import { ensurePeople } from '@/store/usePeopleStore';
import { buildContactIndex, type ContactRow } from './contactIndex';

/** All friends by letter, and how far they are loaded. */
export function useContactIndex(): { phase: LoadState; groups: LetterGroup<ContactRow>[]; count: number } {
  const { t } = useTranslation();
  const friendList = useContactStore((state) => state.friendList);
  const loadState = useContactStore((state) => state.friendListLoadState);
  const settled = useConnectionStore((state) => state.firstSyncSettled);
  // A new `t` also rebuilds the index, since the fallback names come from it.
  const groups = useMemo(() => buildContactIndex(friendList, fallbackNames(t)), [friendList, t]);

  // Joined to a string so that the effect compares contents: a changed remark gives a new list but
  // the same IDs, and asks for nobody again.
  const userIDs = useMemo(() => friendList.map(({ userID }) => userID).join(','), [friendList]);
  useEffect(() => {
    // The check matters, as splitting an empty string would give one empty ID.
    if (userIDs) ensurePeople(userIDs.split(','));
  }, [userIDs]);
  const mustReload = settled && loadState === 'error';
  useEffect(() => {
    if (mustReload) void useContactStore.getState().getFriendListByReq();
  }, [mustReload]);

  const count = groups.reduce((sum, { items }) => sum + items.length, 0);
  return { phase: loadPhaseOf({ loadState, count, settled }), groups, count };
}
