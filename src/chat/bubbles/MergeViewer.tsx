/*
 * Shows the messages that were forwarded as one, in an overlay, and lets the reader step into
 * further merged messages among them. openMergedMessages opens the overlay and closes it again
 * before a profile is shown. Inside it MergeViewerStack loads the rest of the history, keeps the
 * list of nested messages and hands the topmost to MergeViewer, which draws a row for each entry.
 * A tap on a nested merge travels back up through onOpenNested and grows the stack. The scroll
 * place must be kept before the stack grows, because the lists share one scrolling sheet.
 */
import { ChevronLeft } from 'lucide-react';
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLatest } from '@/base/useLatest';
import { voicePlayer } from '@/chat/voice/voicePlayer';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { formatListTime } from '@/format/time';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { groupImageMessages } from '@/messages/messageMedia';
import { senderDisplayName } from '@/messages/senderName';
import { isShortHistory, withWholeHistory } from '@/messages/wholeHistory';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useKnowing, useNamesVersion } from '@/store/displayNames';
import { showOverlay } from '@/ui/feedback';
import { isInTopLayer } from '@/ui/layerStack';
import { PagedFooter, type PagedStatus } from '@/ui/PagedFooter';
import { mergedMessagesOf, mergeTitleOf, sendersOf } from './cardData';
import { EnclosedMessage } from './MessageBubble';
import './mergeViewer.css';

interface MergeActions {
  /** receives the picture or video, and all messages beside it */
  onOpenImage: (messages: ImMessage[], message: ImMessage) => void;
  onOpenProfile: (userID: string) => void;
}

interface MergeViewerProps extends MergeActions {
  message: ImMessage;
  onOpenNested: (message: ImMessage) => void;
}

/** What plays in here could be paused nowhere else. */
function useVoicesWhileOpen(messages: readonly ImMessage[]): void {
  // The cleanup below is created once, at mount, so without this ref it would search the first,
  // perhaps shorter, list instead of the one shown last.
  const latest = useLatest(messages);
  useEffect(
    () => () => {
      const isPlaying = ({ clientMsgID }: ImMessage) =>
        ['loading', 'playing'].includes(voicePlayer.sliceOf(clientMsgID).status);
      // The player is shared with the rest of the app: a voice that belongs to none of these
      // messages plays on.
      if (latest.current.some(isPlaying)) voicePlayer.stop();
    },
    [],
  );
}

function MergeViewer({ message, onOpenImage, onOpenProfile, onOpenNested }: MergeViewerProps) {
  const { t } = useTranslation(MOBILE_NS);
  const messages = mergedMessagesOf(message);
  useKnowing(sendersOf(messages));
  // a name has changed
  useNamesVersion();
  useVoicesWhileOpen(messages);
  // This return has to stay below the hooks. The same instance can go from no messages to some
  // when the history arrives, and React needs the same hooks in each render.
  if (messages.length === 0) {
    return (
      <p className="vq-merge__empty" data-vq-role="merge-empty">
        {t('uirChatMergeForwardEmpty')}
      </p>
    );
  }
  // Rows come from list, but a tap on a picture passes on messages, so the receiver gets the
  // ungrouped set. Groups are looked up by clientMsgID; a row without an ID falls back to its
  // index as key.
  const { list, groups } = groupImageMessages(messages);
  return (
    <ul className="vq-merge">
      {list.map((item, index) => (
        <li key={item.clientMsgID || index} className="vq-merge__row">
          <span className="vq-merge__name vq-cut">{senderDisplayName(item)}</span>
          <span className="vq-merge__time vq-num">{formatListTime(item.sendTime)}</span>
          <div className="vq-merge__content">
            <EnclosedMessage
              message={item}
              imageGroup={groups.get(item.clientMsgID)}
              onOpenImage={(picture) => onOpenImage(messages, picture)}
              onOpenProfile={onOpenProfile}
              onOpenMerge={onOpenNested}
            />
          </div>
        </li>
      ))}
    </ul>
  );
}

/** The first of the forwarded messages are here at once, the rest in a moment. */
function useWholeHistory(message: ImMessage) {
  const [shown, setShown] = useState(message);
  const [isFailed, setIsFailed] = useState(false);
  const load = useCallback(() => {
    // Takes the status from "error" back to "loading" when the footer calls load again.
    setIsFailed(false);
    withWholeHistory(message).then(setShown, (error) => {
      diagLog(`history: ${describeError(error)}`, 'warn');
      setIsFailed(true);
    });
  }, [message]);
  useEffect(load, [load]);
  // Completeness is asked first, so an earlier failure no longer counts once the whole history is
  // shown. A short history gives "error" after a failure and "loading" otherwise.
  const status: PagedStatus = !isShortHistory(shown) ? 'end' : isFailed ? 'error' : 'loading';
  return { shown, status, load };
}

/**
 * Gives undefined before mount or outside a sheet; the callers then skip scrolling or note 0.
 */
const sheetOf = (content: Element | null) => content?.closest('.vq-panel__body');

/** All lists scroll in the same sheet: a nested one begins at its top, and the one below is found where it was left. */
function useListPlaces(depth: number) {
  const content = useRef<HTMLDivElement>(null);
  // The entry at index i is the scroll place of the list at depth i, kept while a deeper list
  // covers it.
  const places = useRef<number[]>([]);
  useLayoutEffect(() => {
    // With the first list at 400, opening a nested one makes places [400] and depth 1: splice(1)
    // removes nothing, so place is 0. Going back makes depth 0: splice(0) takes out 400 and the
    // sheet returns there.
    const [place = 0] = places.current.splice(depth);
    sheetOf(content.current)?.scrollTo(0, place);
  }, [depth]);
  return { content, keepPlace: () => places.current.push(sheetOf(content.current)?.scrollTop ?? 0) };
}

interface MergeViewerStackProps extends MergeActions {
  message: ImMessage;
  /** receives the title of the messages that are shown */
  onTitle: (title: string) => void;
}

/** Merged messages, and on top of them those merged in between. */
export function MergeViewerStack({ message, onTitle, ...actions }: MergeViewerStackProps) {
  const { shown, status, load } = useWholeHistory(message);
  const [nested, setNested] = useState<ImMessage[]>([]);
  // The bottom entry is derived in each render, so the loaded history replaces the short one
  // without touching what is nested.
  const stack = [shown, ...nested];
  const top = stack.at(-1) ?? shown;
  const below = stack.at(-2);
  const title = mergeTitleOf(top);
  const reportTitle = useLatest(onTitle);
  // Depends on the title alone; a new onTitle function does not report the same title again.
  useEffect(() => reportTitle.current(title), [title]);
  const { content, keepPlace } = useListPlaces(nested.length);
  const goBack = () => setNested((current) => current.slice(0, -1));
  const openNested = (opened: ImMessage) => {
    // what is nested comes with the rest
    if (status !== 'end') return;
    // Must come before the state change, while the sheet still has the scroll position of the list
    // being left.
    keepPlace();
    setNested([...nested, opened]);
  };
  // before the overlay, which would close, but after a photo, question or call that lies over it
  const goBackInSight = () => (isInTopLayer(content.current) ? goBack() : false);
  useBackHandler(BACK_PRIORITY.overlay + 1, goBackInSight, below !== undefined);
  // The key changes with the depth, so each step mounts a new MergeViewer, and the unmounting one
  // stops its own voices.
  return (
    <div ref={content}>
      {below && (
        <button type="button" className="vq-merge__back" onClick={goBack}>
          <ChevronLeft className="vq-icon vq-icon--sm" />
          <span className="vq-cut">{mergeTitleOf(below)}</span>
        </button>
      )}
      <MergeViewer key={stack.length} message={top} {...actions} onOpenNested={openNested} />
      <PagedFooter status={status} paging={!below && status !== 'end'} onLoadMore={load} />
    </div>
  );
}

export function openMergedMessages(message: ImMessage, { onOpenImage, onOpenProfile }: MergeActions): void {
  const openProfile = (userID: string) => {
    overlay.close();
    onOpenProfile(userID);
  };
  // The callbacks here and above read overlay when they run, not when they are created. One that
  // ran before showOverlay returned would throw, as the constant is not yet assigned.
  const overlay = showOverlay({
    title: tMobile('uirChatMergeForwardCard'),
    closeLabel: tMobile('uirClose'),
    narrow: 'sheet',
    content: (
      <MergeViewerStack
        message={message}
        onTitle={(title) => overlay.update({ title })}
        onOpenImage={onOpenImage}
        onOpenProfile={openProfile}
      />
    ),
  });
}
