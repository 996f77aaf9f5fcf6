/*
 * Gathers what a request can offer, filters it by the query and puts it under letters or headings,
 * with a status for the screen. The source hooks run for every scene, and the scene then decides
 * which of their lists are shown. The query narrows only what is listed: `sources` carries the
 * full lists, so a picked item stays known while a search hides it.
 */
import { useMemo } from 'react';
import { groupByIndexLetter } from '@/format/letterIndex';
import { useAddMemberLockedIds } from '@/store/groupViews';
import type { IndexedGroup } from '@/ui/IndexedList';
import { useTexts } from '@/ui/useTexts';
import type { PickerStatus } from './PickerShell';
import type { PickerItem, PickerRequest } from './pickerRegistry';
import { pickerItemMatches, pickerSourcesSettled, type SourceStatus } from './pickerRules';
import { picksChats } from './pickerScenes';
import {
  useConversationPickerSource,
  useFriendPickerSource,
  useGroupPickerSource,
  useMemberPickerSource,
  useSavedPickerEntry,
} from './pickerSources';

/**
 * Shared, so that a request without locked IDs passes the same array on every render.
 */
const NO_IDS: readonly string[] = [];

interface PickerContent {
  /** what is listed, under letters or headings */
  groups: IndexedGroup<PickerItem>[];
  status: PickerStatus;
  retry?: () => void;
  /** all that can be picked; the last item with an ID counts */
  sources: readonly (readonly PickerItem[])[];
  /** nothing more will come from the sources */
  settled: boolean;
  lockedIDs: ReadonlySet<string>;
  /** it is not known yet who cannot be picked */
  isLocking: boolean;
}

/** The state of a list that shows `found` of the `all` that its source has. */
function listStatusOf(source: SourceStatus, all: readonly PickerItem[], found: readonly PickerItem[]): PickerStatus {
  // The order counts: a source that is loading or has failed says so before its items are looked
  // at. After that, 0 found of 12 is 'noMatch', while 0 of 0 is 'empty'.
  if (source !== 'data') return source;
  if (all.length === 0) return 'empty';
  return found.length === 0 ? 'noMatch' : 'data';
}

/** What a request offers, and what of it matches the query. */
export function usePickerContent(request: PickerRequest, query: string): PickerContent {
  const { scene, groupID, lockedIDs = NO_IDS, excludeIDs } = request;
  const t = useTexts();
  const friends = useFriendPickerSource(excludeIDs);
  const joined = useGroupPickerSource();
  const conversations = useConversationPickerSource();
  const savedEntry = useSavedPickerEntry();
  const saved = useMemo(() => [savedEntry], [savedEntry]);
  // The other scenes pass undefined, which keeps the hook from fetching members that nobody will
  // see.
  const members = useMemberPickerSource(scene === 'removeMember' ? groupID : undefined);
  const locked = useAddMemberLockedIds(scene === 'addMember' ? groupID : undefined, lockedIDs);
  const isLocking = locked.status === 'loading';

  const listed = useMemo((): Pick<PickerContent, 'groups' | 'status'> => {
    const search = (items: PickerItem[]) => items.filter((item) => pickerItemMatches(item, query));
    if (picksChats(scene)) {
      // `letter` carries a heading here. The saved messages come first, without a heading, and
      // only for 'forward'; sections in which the search finds nothing are dropped along with
      // their headings.
      const groups = [
        { letter: '', items: scene === 'forward' ? search(saved) : [] },
        { letter: t('recentConversations'), items: search(conversations) },
        { letter: t('globalSearchContacts'), items: search(friends.items) },
        { letter: t('globalSearchGroup'), items: search(joined) },
      ].filter(({ items }) => items.length > 0);
      // Whatever is found is shown at once, even while friends are still loading. Only when
      // nothing is found does the status wait for them before it says so.
      const emptyStatus = friends.status === 'loading' ? 'loading' : 'noMatch';
      return { groups, status: groups.length > 0 ? 'data' : emptyStatus };
    }
    if (scene === 'removeMember') {
      const items = search(members.items);
      return { groups: [{ letter: '', items }], status: listStatusOf(members.status, members.items, items) };
    }
    // While the locked IDs are loading, the list counts as loading too, so that nobody is shown as
    // free to pick who may turn out to be locked.
    const found = search(friends.items);
    return {
      groups: groupByIndexLetter(found, ({ name }) => name),
      status: isLocking ? 'loading' : listStatusOf(friends.status, friends.items, found),
    };
  }, [scene, query, saved, conversations, joined, isLocking, t, friends.items, friends.status, members]);

  // The order of `sources` matters because the last item with an ID counts: for a friend who also
  // has a chat, that is the item of the conversation. `settled` waits for the locked IDs as well
  // as for the friends or members.
  return {
    ...listed,
    retry: scene === 'removeMember' ? members.retry : friends.retry,
    sources: [members.items, friends.items, joined, conversations, saved],
    settled: !isLocking && pickerSourcesSettled(scene, { friends: friends.status, members: members.status }),
    lockedIDs: locked.ids,
    isLocking,
  };
}
