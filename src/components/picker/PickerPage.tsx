import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useAddMemberLockedIds } from '@/store/groupViews';
import { showConfirm, showToast } from '@/ui/feedback';
import { SearchField } from '@/ui/SearchField';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { PickerFriendList, type PickerRows, type PickerSection, PickerSectionList } from './PickerLists';
import { PickerSelectedStrip, useSelectedPanel } from './PickerSelected';
import { PickerShell, type PickerStatus } from './PickerShell';
import {
  cancelPickerRequest,
  getPickerRequest,
  type PickerItem,
  type PickerRequest,
  resolvePickerRequest,
} from './pickerRegistry';
import { PICKER_TARGET_MAX, pickerItemMatches, pickerSourcesSettled, type SourceStatus } from './pickerRules';
import { PICKER_SCENES, picksChats } from './pickerScenes';
import {
  useConversationPickerSource,
  useFriendPickerSource,
  useGroupPickerSource,
  useMemberPickerSource,
  useSavedPickerEntry,
} from './pickerSources';
import { usePickerSelection } from './usePickerSelection';

const PICKER_BARS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-composer' } as const;
const SEARCH_PAUSE_MS = 150;
const NO_IDS: readonly string[] = [];
/** A page that was opened by its address alone offers the friends. */
const UNKNOWN_REQUEST: PickerRequest = { scene: 'createGroup' };

/** The state of a list that shows `found` of the `all` that its source has. */
function listStatusOf(source: SourceStatus, all: readonly PickerItem[], found: readonly PickerItem[]): PickerStatus {
  if (source !== 'data') return source;
  if (all.length === 0) return 'empty';
  return found.length === 0 ? 'noMatch' : 'data';
}

/** Lets the user choose people or chats for whoever asked. */
export default function PickerPage() {
  const { requestID } = useRouteParams();
  const t = useTexts();
  const [request] = useState(() => getPickerRequest(requestID) ?? UNKNOWN_REQUEST);
  const { scene, groupID, lockedIDs = NO_IDS, confirmDigest } = request;
  const { titleKey, searchKey, noMatchKey, confirmKey, countKey } = PICKER_SCENES[scene];
  const isForChats = picksChats(scene);
  const multiSelect = scene !== 'card';
  const limit = isForChats ? PICKER_TARGET_MAX : request.limit;
  useBarColors(PICKER_BARS);
  useEffect(() => () => cancelPickerRequest(requestID), [requestID]);

  const friends = useFriendPickerSource(request.excludeIDs);
  const groups = useGroupPickerSource();
  const conversations = useConversationPickerSource();
  const saved = useSavedPickerEntry();
  const members = useMemberPickerSource(scene === 'removeMember' ? groupID : undefined);
  const locked = useAddMemberLockedIds(scene === 'addMember' ? groupID : undefined, lockedIDs);
  const isLocking = locked.status === 'loading';
  const settled = !isLocking && pickerSourcesSettled(scene, { friends: friends.status, members: members.status });

  const savedOnly = useMemo(() => [saved], [saved]);
  const selection = usePickerSelection({
    initialIDs: request.initialIDs,
    sources: [members.items, friends.items, groups, conversations, savedOnly],
    settled,
    limit,
    locked: locked.ids,
  });
  const picked = selection.items;

  const toggle = (item: PickerItem) => {
    if (!selection.toggle(item)) showToast(t('uirPickerLimitReached', { v1: limit ?? 0 }), 'error');
  };
  const isAsking = useRef(false);
  /** Resolves with the one friend after a confirmation. */
  const choose = async (item: PickerItem) => {
    if (isAsking.current) return;
    isAsking.current = true;
    const isConfirmed = await showConfirm({
      title: t('uirForwardConfirmTitle'),
      content: `${item.name}\n${t('sendCarteConfirmHint')}`,
      okText: t('send'),
      dismissible: false,
    });
    isAsking.current = false;
    if (isConfirmed) resolvePickerRequest(requestID, [item]);
  };
  const confirm = async () => {
    if (isForChats && confirmDigest !== undefined) {
      const names = picked.map(({ name }) => name).join(t('domain.listSeparator'));
      const isConfirmed = await showConfirm({
        title: t('uirForwardConfirmTitle'),
        content: [names, confirmDigest.trim()].filter(Boolean).join('\n'),
        okText: t('send'),
        dismissible: false,
      });
      if (!isConfirmed) return;
    }
    resolvePickerRequest(requestID, picked);
  };

  const latestTap = useRef<(item: PickerItem) => void>(() => {});
  useEffect(() => {
    latestTap.current = (item) => {
      if (!multiSelect) void choose(item);
      else if (!isLocking) toggle(item);
    };
  });
  const onTap = useCallback((item: PickerItem) => latestTap.current(item), []);
  const { open: openSelected, panel } = useSelectedPanel({ items: picked, countKey, onRemove: onTap });
  const mustOpenSelected = useRef(request.openSelected);
  useEffect(() => {
    if (!mustOpenSelected.current || !settled || picked.length === 0) return;
    mustOpenSelected.current = false;
    openSelected();
  });

  const [query, setQuery] = useState('');
  const rows: PickerRows = { multiSelect, isPicked: selection.isPicked, locked: locked.ids, onTap };
  const search = (items: PickerItem[]) => items.filter((item) => pickerItemMatches(item, query));

  const listOf = () => {
    if (isForChats) {
      const all: PickerSection[] = [
        { id: 'saved', items: scene === 'forward' ? search(savedOnly) : [] },
        { id: 'recent', titleKey: 'recentConversations', items: search(conversations) },
        { id: 'friends', titleKey: 'globalSearchContacts', items: search(friends.items) },
        { id: 'groups', titleKey: 'globalSearchGroup', items: search(groups) },
      ];
      const sections = all.filter(({ items }) => items.length > 0);
      const emptyStatus = friends.status === 'loading' ? 'loading' : 'noMatch';
      return {
        status: sections.length > 0 ? 'data' : emptyStatus,
        list: <PickerSectionList sections={sections} rows={rows} />,
      } as const;
    }
    if (scene === 'removeMember') {
      const found = search(members.items);
      return {
        status: listStatusOf(members.status, members.items, found),
        list: <PickerSectionList sections={[{ id: 'members', items: found }]} rows={rows} />,
        retry: members.retry,
      };
    }
    const found = search(friends.items);
    return {
      status: isLocking ? 'loading' : listStatusOf(friends.status, friends.items, found),
      list: <PickerFriendList items={found} rows={rows} indexBar={query === ''} />,
      retry: friends.retry,
    } as const;
  };
  const { status, list, retry } = listOf();

  return (
    <>
      <TopBar back title={t(titleKey)} />
      <PickerShell
        search={<SearchField placeholder={t(searchKey)} debounceMs={SEARCH_PAUSE_MS} onQuery={setQuery} />}
        selected={multiSelect && <PickerSelectedStrip items={picked} onRemove={onTap} />}
        status={status}
        noMatchKey={noMatchKey}
        onRetry={retry}
        confirm={
          multiSelect
            ? {
                count: picked.length,
                countKey,
                labelKey: confirmKey,
                danger: scene === 'removeMember',
                onOpenSelected: openSelected,
                onConfirm: () => void confirm(),
              }
            : undefined
        }
      >
        {list}
      </PickerShell>
      {panel}
    </>
  );
}
