/*
 * Edits the people in the draft's scope for one mode, which comes from the route. The selection is
 * a local copy of the draft's list and is written back, together with the mode, only on confirm;
 * leaving earlier drops it. Candidates are friends who are also among the owned users, so the list
 * needs both sources. Selected IDs that turn out not to be owned, or owned but no friends, appear
 * in a strip of their own, and removing one there also reaches the store at once.
 */
import { useCallback, useEffect, useState } from 'react';
import { PickerList } from '@/components/picker/PickerList';
import { PickerShell, type PickerStatus } from '@/components/picker/PickerShell';
import type { PickerItem } from '@/components/picker/pickerRegistry';
import { pickerItemMatches } from '@/components/picker/pickerRules';
import { useFriendPickerSource } from '@/components/picker/pickerSources';
import { openProfile } from '@/contacts/profilePath';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage, useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { useReloadHold } from '@/store/reloadHold';
import { Button } from '@/ui/Button';
import { SearchField } from '@/ui/SearchField';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { classifyScopeIDs } from './aiReplyModel';
import { getAiReplyState, loadOwnedUsers, removeScopeIDs, updateDraft, useAiReplyStore } from './aiReplyStore';
import { type OutsideKind, ScopeOutsideRow, ScopeOutsideSection } from './ScopeNotices';

const BARS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-composer' } as const;
const SEARCH_PAUSE_MS = 150;
const NOBODY: ReadonlySet<string> = new Set();

interface OutsideProps {
  userID: string;
  kind: OutsideKind;
  onRemove: (userID: string) => void;
}

/**
 * The name is held back as null until the user view is there, which makes the row show a
 * placeholder and disables opening the profile.
 */
function OutsideUser({ userID, kind, onRemove }: OutsideProps) {
  const user = useUserView(userID);
  const name = useDisplayName(userID);
  return (
    <ScopeOutsideRow
      userID={userID}
      kind={kind}
      name={user ? name : null}
      faceURL={user?.faceURL ?? ''}
      deleted={user?.deleted === true}
      onRemove={() => onRemove(userID)}
      onOpen={() => openProfile(userID)}
    />
  );
}

/** Chooses whom the AI answers, or whom it does not. */
export default function ReplyScopePage() {
  const t = useTexts();
  // Any other value, or none, counts as 'exclude'.
  const mode = useRouteParams().mode === 'include' ? 'include' : 'exclude';
  const { draft, owned, ownedFailed, invalidIDs } = useAiReplyStore();
  const hasDraft = draft !== null;
  const friends = useFriendPickerSource();
  const closePage = useClosePage();
  // Read once on the first render. The setter is left out on purpose of the destructuring, so
  // `before` stays the same array for as long as the page lives and can serve as the reference for
  // changes.
  const [before] = useState(() => getAiReplyState().draft?.userList ?? []);
  const [selection, setSelection] = useState(before);
  const [query, setQuery] = useState('');
  useBarColors(BARS);
  // Compares identity, not content: picking somebody and dropping them again leaves a new array,
  // which still counts as a change.
  useReloadHold(selection !== before);
  useCloseWithout(draft);
  useEffect(() => {
    if (hasDraft) void loadOwnedUsers();
  }, [hasDraft]);

  // While the owned users are unknown nobody passes this filter; statusOf reports 'loading' or
  // 'error' then, not 'empty'.
  const candidates = friends.items.filter(({ id }) => owned?.has(id));
  const visible = candidates.filter((item) => pickerItemMatches(item, query));
  // The length check matters because `every` is true for an empty list.
  const areAllPicked = visible.length > 0 && visible.every(({ id }) => selection.includes(id));
  // Failure is tested before loading: after a failed load `owned` can still be null, and the other
  // order would show a loading state instead of the retry. 'empty' means no candidates at all,
  // 'noMatch' that the query hides them.
  const statusOf = (): PickerStatus => {
    if (ownedFailed || friends.status === 'error') return 'error';
    if (friends.status === 'loading' || !owned) return 'loading';
    if (candidates.length === 0) return 'empty';
    return visible.length === 0 ? 'noMatch' : 'data';
  };
  const status = statusOf();
  // Friends are passed only once they have loaded. A half-loaded list would put owned people into
  // 'ownedNotFriend' too early; null leaves them 'unknown', which the strip does not show.
  const outside = classifyScopeIDs(selection, {
    owned,
    friends: friends.status === 'data' ? new Set(friends.items.map(({ id }) => id)) : null,
    rejected: invalidIDs,
  });

  // Works on the previous IDs, so the callback needs no dependencies and keeps its identity. New
  // people go to the end of the list.
  const toggle = useCallback(({ id }: PickerItem) => {
    setSelection((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]));
  }, []);
  // Touches only the people the query shows. With a and b selected and b and c visible, the first
  // tap gives a, b, c, and the next one removes b and c and leaves a.
  const toggleAll = () => {
    const ids = visible.map(({ id }) => id);
    setSelection(areAllPicked ? selection.filter((id) => !ids.includes(id)) : [...new Set([...selection, ...ids])]);
  };
  const remove = (userID: string) => {
    setSelection((ids) => ids.filter((id) => id !== userID));
    removeScopeIDs([userID]);
  };
  const confirm = () => {
    updateDraft((current) => ({ ...current, mode, userList: selection }));
    closePage();
  };
  // Used in two places: as the list's header when there is data, and in the shell's `selected`
  // slot otherwise, so these people can be removed even when no list is drawn.
  const strip = (['notOwned', 'ownedNotFriend'] as const).map(
    (kind) =>
      outside[kind].length > 0 && (
        <ScopeOutsideSection key={kind} kind={kind}>
          {outside[kind].map((userID) => (
            <OutsideUser key={userID} userID={userID} kind={kind} onRemove={remove} />
          ))}
        </ScopeOutsideSection>
      ),
  );
  const canPickAll = status === 'data' || status === 'noMatch';
  return (
    <>
      <TopBar
        back
        title={t(mode === 'include' ? 'uirAdminAiScopeOnly' : 'uirAdminAiScopeExcept')}
        right={
          canPickAll && (
            <Button variant="text" size="sm" disabled={visible.length === 0} onClick={toggleAll}>
              {t(areAllPicked ? 'uirAdminBcClearAll' : 'uirAdminBcSelectAll')}
            </Button>
          )
        }
      />
      <PickerShell
        search={<SearchField placeholder={t('search')} debounceMs={SEARCH_PAUSE_MS} onQuery={setQuery} />}
        selected={status !== 'data' && strip}
        status={status}
        emptyTitleKey="uirAdminAiNoFriends"
        emptyDescriptionKey="uirAdminAiNoFriendsHint"
        onRetry={() => {
          // Either source can cause the error state, so both are asked again.
          friends.retry();
          void loadOwnedUsers();
        }}
        confirm={{ count: selection.length, onConfirm: confirm }}
      >
        <PickerList
          groups={[{ letter: '', items: visible }]}
          query={query}
          header={strip}
          multiSelect
          isPicked={(id) => selection.includes(id)}
          locked={NOBODY}
          onTap={toggle}
        />
      </PickerShell>
    </>
  );
}
