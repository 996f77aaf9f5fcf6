import { ArrowDown } from 'lucide-react';
import { memo, type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { readCssTime } from '@/base/cssValues';
import { afterFrames } from '@/base/timers';
import { useLatest } from '@/base/useLatest';
import { noteReadingPlace, type ReadingPlace } from '@/diagnostics/preventiveRestore';
import { isBadgeOverflow } from '@/format/fileSize';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { findConversation } from '@/store/useConversationStore';
import { Spinner } from '@/ui/Spinner';
import { ArrivalVoice } from './ArrivalVoice';
import { MessageBlock } from './MessageBlock';
import './messageList.css';
import type { RowRange, SoughtMessage } from './listState';
import type { RenderMessage, RowSelection } from './MessageRow';
import { moveAmongMessages } from './messageKeys';
import { blocksOf, type RowBlock } from './rowBlocks';
import { type ListLayout, layoutMessages, layoutOlder, type RowKind } from './rowLayout';
import { type ListScrollOptions, useListScroll } from './useListScroll';
import { watchUserScroll } from './userScroll';

export interface MessageListHandle {
  scrollToBottom(): void;
  /** What this gives tells later whether the reader has scrolled on since, and is to be called in any case. */
  noteReader(): () => boolean;
}

interface MessageListProps extends ListScrollOptions {
  ref?: Ref<MessageListHandle>;
  isGroupChat: boolean;
  loadingOld: boolean;
  rowKindOf: (message: ImMessage) => RowKind;
  /** by the first picture of each group */
  imageGroups: ReadonlyMap<string, ImMessage[]>;
  /** while messages are chosen */
  selection?: RowSelection;
  renderMessage: RenderMessage;
  /** unread messages beyond the old place that is shown */
  newerCount: number;
  /** messages that follow those that are loaded */
  leftCount: number;
  onShowNewest: () => void;
}

const NONE: readonly ImMessage[] = [];

function noteReader(scroller: HTMLElement | null): () => boolean {
  let hasScrolled = false;
  const stopWatching =
    scroller &&
    watchUserScroll(scroller, () => {
      hasScrolled = true;
    });
  return () => {
    stopWatching?.();
    return hasScrolled;
  };
}

/** The row that shows a message, the first picture's for one of a group. */
function useSoughtRow({ sought, imageGroups }: Pick<MessageListProps, 'sought' | 'imageGroups'>) {
  const holdsIt = ([, members]: [string, ImMessage[]]) => members.some(({ clientMsgID }) => clientMsgID === sought?.id);
  const id = [...imageGroups].find(holdsIt)?.[0] ?? sought?.id ?? '';
  const count = sought?.count ?? 0;
  return useMemo(() => (count ? { id, count } : undefined), [id, count]);
}

/** Lights the row that was looked for, for a moment or until the person scrolls on; not one that is only read on at. */
function useLitRow(
  sought: SoughtMessage | undefined,
  { scroller, isReadOn }: { scroller: { current: HTMLElement | null }; isReadOn: boolean },
) {
  const [endedCount, setEndedCount] = useState(isReadOn ? sought?.count : 0);
  const count = sought?.count ?? 0;
  useEffect(() => {
    if (!count) return;
    const end = () => setEndedCount(count);
    const timer = setTimeout(end, readCssTime('--vrel-duration-highlight', 1500));
    const stopWatching = scroller.current ? watchUserScroll(scroller.current, end) : undefined;
    return () => {
      clearTimeout(timer);
      stopWatching?.();
    };
  }, [count, scroller]);
  return count === endedCount ? undefined : sought;
}

/** An iPhone's page begins anew before it is looked at again: the next one goes on where the person is reading now. */
function useReadingNote(conversationID: string, read: () => ReadingPlace): void {
  const isShown = usePageVisible();
  const latest = useLatest(read);
  useEffect(() => {
    if (!isShown) return;
    return () => {
      const place = latest.current();
      noteReadingPlace(conversationID, place.messageID ? place : undefined);
    };
  }, [conversationID, isShown]);
}

interface KnownLayout {
  messages: readonly ImMessage[];
  layout: ListLayout;
  /** once there are rows above this one, which was the oldest */
  later?: { rowID: string; layout: ListLayout };
}

/**
 * The layout follows the messages and remembers what it decided before. The oldest row keeps its time until the rows
 * that came above it show: a list that gets shorter moves under a reader at its end.
 */
function useListLayout(
  messages: readonly ImMessage[],
  rowKindOf: (message: ImMessage) => RowKind,
  firstDrawn: ImMessage | undefined,
): ListLayout {
  const [known, setKnown] = useState<KnownLayout>(() => ({ messages, layout: layoutMessages(messages, rowKindOf) }));
  const { later } = known;
  const isCovered = later !== undefined && firstDrawn?.clientMsgID !== later.rowID;
  useEffect(() => {
    if (!isCovered) return;
    return afterFrames(1, () => flushSync(() => setKnown({ messages: known.messages, layout: later.layout })));
  }, [known.messages, later, isCovered]);

  if (known.messages === messages) return known.layout;
  const count = messages.length - known.messages.length;
  const isOlderPage = count > 0 && known.messages.every((message, index) => message === messages[index + count]);
  const next = isOlderPage
    ? layoutOlder(messages, count, rowKindOf, later?.layout ?? known.layout)
    : layoutMessages(messages, rowKindOf, known.layout);
  const rowID = known.messages[0]?.clientMsgID ?? '';
  const oldest = known.layout.get(rowID);
  const isFinal = !oldest || firstDrawn?.clientMsgID !== rowID || messages[0]?.clientMsgID === rowID;
  const layout = isFinal ? next : new Map(next).set(rowID, oldest);
  setKnown({ messages, layout, later: isFinal ? undefined : { rowID, layout: next } });
  return layout;
}

function useRowBlocks(messages: readonly ImMessage[], { start, end }: RowRange): RowBlock[] {
  const known = useRef<RowBlock[]>([]);
  return useMemo(() => {
    known.current = blocksOf(messages.slice(start, end), known.current);
    return known.current;
  }, [messages, start, end]);
}

/** Says that nothing came before; a chat that fits on the screen shows it by itself. */
function ChatStart({ text }: { text: string }) {
  const line = useRef<HTMLSpanElement>(null);
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    const view = line.current?.closest('.vq-scroll');
    const rows = view?.querySelector('.vq-mlist__rows');
    if (!view || !rows) return;
    const observer = new ResizeObserver(() => setIsLong(view.scrollHeight > view.clientHeight));
    observer.observe(rows);
    return () => observer.disconnect();
  }, []);
  return (
    <span ref={line} className="vq-mlist__no-more">
      {isLong && text}
    </span>
  );
}

/** The messages of a chat, the newest at the bottom. Lives as long as one visit of the chat. */
export const MessageList = memo(function MessageList(props: MessageListProps) {
  const { ref, conversationID, messages, selfID, isGroupChat, hasMoreOld, loadingOld, unreadID, selection } = props;
  const { t } = useTranslation(MOBILE_NS);
  const sought = useSoughtRow(props);
  const { state, refs, readID, scrollToBottom } = useListScroll({ ...props, sought });
  const highlight = useLitRow(sought, { scroller: refs.scroller, isReadOn: props.place !== undefined });
  const { range, isAtBottom } = state;
  /** Whoever begins at the first of hundreds of messages need not pass them all. */
  const leftCount = state.isWindow ? props.leftCount : 0;
  const unseenCount = leftCount + (isAtBottom && !selection ? 0 : state.newCount);
  const newCount = props.newerCount + unseenCount;
  const layout = useListLayout(messages, props.rowKindOf, messages[range.start]);
  const blocks = useRowBlocks(messages, range);

  useReadingNote(conversationID, () => {
    const messageID = readID();
    const readSeq = messages.find(({ clientMsgID }) => clientMsgID === messageID)?.seq ?? 0;
    const { maxSeq = 0, unreadCount = 0 } = findConversation(conversationID) ?? {};
    // Where the list ends earlier, the chat itself knows what lies beyond. Its unread ones still count as new later.
    const newestSeq = props.hasMoreNew ? maxSeq - unreadCount : (messages.findLast(({ seq }) => seq > 0)?.seq ?? 0);
    // some of those that the person had been told of may lie above by now
    return { messageID, unseenCount: Math.max(0, Math.min(unseenCount, newestSeq - readSeq)), newestSeq };
  });
  const latestScroll = useLatest(scrollToBottom);
  useImperativeHandle(
    ref,
    () => ({ scrollToBottom: () => latestScroll.current(), noteReader: () => noteReader(refs.scroller.current) }),
    [refs.scroller],
  );

  const unreadIndex = unreadID ? messages.findIndex(({ clientMsgID }) => clientMsgID === unreadID) : -1;
  /** Above the first words of a chat everything is new. */
  const isAllUnread =
    unreadIndex >= 0 &&
    !hasMoreOld &&
    messages.slice(0, unreadIndex).every((message) => props.rowKindOf(message) === 'line');

  return (
    <div className="vq-mlist" data-at-bottom={isAtBottom} data-conversation={conversationID}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: keys lead to the messages in it */}
      <div
        ref={refs.scroller}
        className="vq-scroll vq-mlist__scroller"
        data-vq-role="message-list-scroller"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the way into the messages for a keyboard
        tabIndex={0}
        onKeyDown={moveAmongMessages}
      >
        <div className="vq-mlist__edge" />
        <div ref={refs.content} className="vq-mlist__rows">
          {blocks.map((block) => (
            <MessageBlock
              key={block.key}
              block={block}
              layout={layout}
              imageGroups={props.imageGroups}
              selfID={selfID}
              isGroupChat={isGroupChat}
              highlight={highlight}
              unreadID={unreadID}
              unreadText={isAllUnread ? undefined : t('uirChatUnreadDivider')}
              addedRef={refs.added}
              selection={selection}
              renderMessage={props.renderMessage}
            />
          ))}
        </div>
        <div className="vq-mlist__head">
          {loadingOld ? (
            <span className="vq-mlist__loading" role="status" aria-label={t('messageList.loadingOlder')}>
              <Spinner size="sm" />
            </span>
          ) : (
            range.start === 0 && !hasMoreOld && <ChatStart text={t('uirChatNoMoreHistory')} />
          )}
        </div>
      </div>
      {newCount > 0 && (
        <button
          type="button"
          className="vq-mlist__new-chip"
          data-vq-role="new-messages-chip"
          onClick={props.onShowNewest}
        >
          <ArrowDown className="vq-icon vq-icon--sm" />
          {/* alone in its element, for translated pages */}
          <span>{t('uirChatNewMessages', { v1: isBadgeOverflow(newCount) ? '99+' : newCount, count: newCount })}</span>
        </button>
      )}
      <ArrivalVoice messages={props.hasMoreNew ? NONE : messages} selfID={selfID} />
    </div>
  );
});
