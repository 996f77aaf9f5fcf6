/*
 * Runs one picking from request to answer. The request is found by the ID in the route, and its
 * scene decides the texts, the limit and whether several items can be picked. One hook supplies
 * the lists and locked IDs, another keeps the selection. A tap toggles an item or, for a card,
 * leads straight to a question; the confirm button answers the request, after a question where
 * chats are about to receive something.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useReloadHold } from '@/store/reloadHold';
import { showConfirm, showToast } from '@/ui/feedback';
import { SearchField } from '@/ui/SearchField';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { PickerList } from './PickerList';
import { PickerSelectedStrip, useSelectedPanel } from './PickerSelected';
import { PickerShell } from './PickerShell';
import {
  cancelPickerRequest,
  getPickerRequest,
  type PickerItem,
  type PickerRequest,
  resolvePickerRequest,
} from './pickerRegistry';
import { PICKER_TARGET_MAX } from './pickerRules';
import { PICKER_SCENES, picksChats } from './pickerScenes';
import { usePickerContent } from './usePickerContent';
import { usePickerSelection } from './usePickerSelection';

const PICKER_BARS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-composer' } as const;
const SEARCH_PAUSE_MS = 150;
/** A page that was opened by its address alone offers the friends. */
const UNKNOWN_REQUEST: PickerRequest = { scene: 'createGroup' };

/** Lets the user choose people or chats for whoever asked. */
export default function PickerPage() {
  const { requestID } = useRouteParams();
  const t = useTexts();
  // Looked up at the first render and then kept, so the page works with the same request for as
  // long as it is shown.
  const [request] = useState(() => getPickerRequest(requestID) ?? UNKNOWN_REQUEST);
  const [query, setQuery] = useState('');
  const { scene, initialIDs, confirmDigest, cardReceiver } = request;
  const { titleKey, searchKey, noMatchKey, confirmKey, countKey, emptyTitleKey } = PICKER_SCENES[scene];
  const isForChats = picksChats(scene);
  const multiSelect = scene !== 'card';
  // A chat scene ignores the limit of the request: one that says 20 still gets 9.
  const limit = isForChats ? PICKER_TARGET_MAX : request.limit;
  const { groups, status, retry, sources, settled, lockedIDs, isLocking } = usePickerContent(request, query);
  const selection = usePickerSelection({ initialIDs, sources, settled, limit, locked: lockedIDs });
  const picked = selection.items;
  useBarColors(PICKER_BARS);
  // Who asked is waiting on this page.
  useReloadHold(true);
  // The cleanup runs when the page goes away, by whichever way the user left it, so whoever asked
  // is not kept waiting.
  useEffect(() => () => cancelPickerRequest(requestID), [requestID]);

  // A ref and not state, because a second tap can come before the next render and must already see
  // it set.
  const isAsking = useRef(false);
  /** What is picked goes out at once, so the person is asked, and only once however often they tap. */
  const send = async (items: PickerItem[], what: string, receivers = items.map(({ name }) => name)) => {
    if (isAsking.current) return;
    isAsking.current = true;
    const isConfirmed = await showConfirm({
      title: t('uirForwardConfirmTitle'),
      content: [receivers.join(t('domain.listSeparator')), what.trim()].filter(Boolean).join('\n'),
      okText: t('send'),
      dismissible: false,
    });
    // Cleared after a yes and a no alike, so that a person who declined can change the picks and
    // send again.
    isAsking.current = false;
    if (isConfirmed) resolvePickerRequest(requestID, items);
  };
  // Without `cardReceiver` the tapped person receives the card. With it, the tapped person is what
  // gets sent: the question names the receiver, while the answer still carries the tapped person.
  const sendCard = (person: PickerItem) =>
    cardReceiver === undefined
      ? send([person], t('sendCarteConfirmHint'))
      : send([person], t('messageDescription.cardMessageWithName', { nickname: person.name }), [cardReceiver]);
  const confirm = () => {
    // An empty digest still leads to the question, which then shows just the names; only an
    // undefined one skips it.
    if (isForChats && confirmDigest !== undefined) void send(picked, confirmDigest);
    else resolvePickerRequest(requestID, picked);
  };

  const latestTap = useLatest((item: PickerItem) => {
    if (!multiSelect) void sendCard(item);
    else if (!isLocking && !selection.toggle(item)) {
      showToast(t('uirPickerLimitReached', { v1: limit ?? 0 }), 'error');
    }
  });
  // The memoised rows need a callback that never changes, while a tap needs the newest selection
  // and limit. The callback therefore stays the same and looks up the current handler when it is
  // called.
  const onTap = useCallback((item: PickerItem) => latestTap.current(item), []);

  const { open: openSelected, panel } = useSelectedPanel({ items: picked, countKey, onRemove: onTap });
  // The effect below has no dependency list: it looks after every render whether the sources are
  // settled and something is picked, then clears this flag, so the sheet opens by itself just
  // once.
  const mustOpenSelected = useRef(request.openSelected);
  useEffect(() => {
    if (!mustOpenSelected.current || !settled || picked.length === 0) return;
    mustOpenSelected.current = false;
    openSelected();
  });

  return (
    <>
      <TopBar back title={t(titleKey)} />
      <PickerShell
        search={<SearchField placeholder={t(searchKey)} debounceMs={SEARCH_PAUSE_MS} onQuery={setQuery} />}
        selected={multiSelect && <PickerSelectedStrip items={picked} onRemove={onTap} />}
        status={status}
        noMatchKey={noMatchKey}
        emptyTitleKey={emptyTitleKey}
        onRetry={retry}
        confirm={
          multiSelect
            ? {
                count: picked.length,
                countKey,
                labelKey: confirmKey,
                danger: scene === 'removeMember',
                onOpenSelected: openSelected,
                onConfirm: confirm,
              }
            : undefined
        }
      >
        <PickerList
          groups={groups}
          query={query}
          heads={isForChats}
          indexBar={!isForChats && scene !== 'removeMember' && query === ''}
          multiSelect={multiSelect}
          isPicked={selection.isPicked}
          locked={lockedIDs}
          onTap={onTap}
        />
      </PickerShell>
      {panel}
    </>
  );
}
