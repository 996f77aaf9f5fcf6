import { CloudOff, RotateCw } from 'lucide-react';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { afterFrames } from '@/base/timers';
import { type MessageMenuContext, openFailedMessageMenu } from '@/chat/actions/messageMenu';
import { usePins } from '@/chat/actions/pins';
import { MessageBubble } from '@/chat/bubbles/MessageBubble';
import { ChatComposerArea, type ChatComposerHandle } from '@/chat/composer/ChatComposerArea';
import { voicePlayer } from '@/chat/voice/voicePlayer';
import { ConnectionBar } from '@/components/ConnectionBar';
import { replyOfDraft } from '@/conversations/draftContext';
import { isBeingResent } from '@/conversations/messageChanges';
import { PageHistory } from '@/conversations/pageHistory';
import { markConversationRead, useReadMarking } from '@/conversations/readMarking';
import { type ChatSubject, useChatSubject } from '@/conversations/useChatSubject';
import { type ConversationMessages, useConversationMessages } from '@/conversations/useConversationMessages';
import { isAnnounced, noteReadingPlace, placeLeftIn } from '@/diagnostics/preventiveRestore';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { usePageContext, usePageVisible, useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useCapabilities, useGroupRoleFlags } from '@/store/useCapabilities';
import { useSelfUserID } from '@/store/useUserStore';
import { EmptyBlock, type EmptyBlockProps } from '@/ui/EmptyBlock';
import { SkeletonBubbles } from '@/ui/Skeleton';
import './chatPage.css';
import { ChatPins } from './ChatPins';
import { ChatTopBar } from './ChatTopBar';
import { rowKindOf, useListedMessages } from './listedMessages';
import { MessageList, type MessageListHandle } from './MessageList';
import type { RenderMessage } from './MessageRow';
import { useLocate } from './useLocate';
import { useMessageActions } from './useMessageActions';
import { useMessageMenu } from './useMessageMenu';
import { useMessageSelection } from './useMessageSelection';
import { ABOUT_NOTHING, useWritingAbout } from './useWritingAbout';

const CHAT_BARS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-composer' } as const;
const COMPOSE_BLOCKED_BARS = { top: '--vrel-surface-bar', bottom: '--vrel-bg-disabled' } as const;

function emptyTextsOf({ kind, title, composeBlocked }: ChatSubject): EmptyBlockProps {
  if (kind === 'official') {
    return { art: 'notification', titleKey: 'uirOfficialEmptyTitle', descriptionKey: 'uirOfficialEmptyDesc' };
  }
  if (kind === 'saved') return { art: 'saved', titleKey: 'uirSavedEmptyTitle', descriptionKey: 'uirSavedEmptyDesc' };
  if (composeBlocked) return { art: 'conversation', titleKey: 'uirChatEmptyTitle' };
  const values = { v1: title };
  return { art: 'conversation', titleKey: 'uirChatEmptyTitle', descriptionKey: 'uirChatEmptyDesc', values };
}

/**
 * Marks the chat as read while it is looked at, also when no loaded message accounts for its unread count. Whoever looks
 * at an old message (`isFarUp`) has not seen the new ones.
 */
function useReading(
  subject: ChatSubject,
  { phase, markUnread }: ConversationMessages,
  { items, isFarUp }: { items: ImMessage[]; isFarUp: boolean },
): void {
  const { conversationID, conversation } = subject;
  const { active } = usePageContext();
  const isShown = usePageVisible();
  const visible = isShown && !isFarUp;
  const selfID = useSelfUserID();
  useReadMarking(conversationID, { active, visible, items, markUnread });
  const isStray =
    visible &&
    phase === 'ready' &&
    (conversation?.unreadCount ?? 0) > 0 &&
    !items.some(({ isRead, sendID }) => !isRead && sendID && sendID !== selfID);
  useEffect(() => {
    if (isStray) void markConversationRead(conversationID);
  }, [isStray, conversationID]);
}

/** One conversation. */
export default function ChatPage() {
  const { conversationID, clientMsgID: linkedID } = useRouteParams();
  const [place] = useState(() => (linkedID ? undefined : placeLeftIn(conversationID)));
  const { active } = usePageContext();
  const { i18n } = useTranslation();
  const subject = useChatSubject(conversationID);
  const { kind, targetUserID: userID, groupID } = subject;
  const selfUserID = useSelfUserID();
  const history = useConversationMessages(conversationID, { active });
  const { phase, isOpened } = history;
  const { items, rows, imageGroups } = useListedMessages(history.items, kind);
  const list = useRef<MessageListHandle>(null);
  const composer = useRef<ChatComposerHandle>(null);
  const [writingAbout, setWritingAbout] = useWritingAbout(conversationID);
  /** As it reads now: it may have been edited since it was chosen. */
  const asItReads = (chosen: ImMessage | undefined) =>
    items.find(({ clientMsgID }) => clientMsgID === chosen?.clientMsgID) ?? chosen;
  const [isPanelOpen, setIsPanelOpen] = useState(false);
  const target = useMemo(() => ({ conversationID, userID, groupID }), [conversationID, userID, groupID]);
  const { sought, locate, find } = useLocate({
    messages: items,
    isListed: phase !== 'loading',
    load: history.locate,
  });
  const { privileged } = useCapabilities();
  const { groupManager } = useGroupRoleFlags(groupID);
  const pins = usePins(conversationID);
  const selection = useMessageSelection({ conversationID, messages: items, imageGroups, privileged });
  const menu: MessageMenuContext = {
    subject,
    privileged,
    groupManager,
    pins: pins.items,
    onReply: (replyTo) => setWritingAbout({ replyTo }),
    onEdit: (editing) => setWritingAbout({ editing }),
    onSelect: selection.start,
  };
  const { store, showNewest: loadNewest } = history;
  const showNewest = useCallback(async () => {
    await loadNewest();
    afterFrames(1, () => list.current?.scrollToBottom());
  }, [loadNewest]);
  const onRetry = useCallback(
    async (failed: ImMessage[], opener?: Element) => {
      const hasReadOn = list.current?.noteReader();
      const isSent = await openFailedMessageMenu(target, failed, opener);
      if (hasReadOn?.() || !isSent) return;
      // It stands at the end now: whoever still looks at the place where it stood goes there with it. Who has others to
      // send again finds the next one here.
      const isLeft = ({ clientMsgID, status }: ImMessage) =>
        status === MESSAGE_STATUS.failed || isBeingResent(clientMsgID);
      if (!store.getState().messageList.some(isLeft)) void showNewest();
    },
    [target, store, showNewest],
  );
  const onLongPressMessage = useMessageMenu({ menu, onRetry, imageGroups });
  const actions = useMessageActions(subject, { store, locate }, { onRetry, onLongPressMessage });
  useBarColors(subject.composeBlocked ? COMPOSE_BLOCKED_BARS : CHAT_BARS);

  useEffect(() => () => voicePlayer.stop(), []);
  // Whoever closes the chat before it has loaded finds its newest end when they open it again.
  useEffect(() => noteReadingPlace(conversationID, place), [conversationID, place]);

  /** the message that the page was opened for is there, or cannot be found */
  const [isLinkServed, setIsLinkServed] = useState(!linkedID && !place);
  useEffect(() => {
    if (isLinkServed || !isOpened) return;
    const show = async () => {
      // A message that was only read on at may be gone without a word.
      if (!place) await locate(linkedID);
      else if (!isAnnounced(conversationID)) await find(place.messageID);
      setIsLinkServed(true);
    };
    void show();
  }, [conversationID, linkedID, place, isLinkServed, isOpened, locate, find]);
  const isFarUp = !isLinkServed || (sought !== undefined && history.hasMoreNew);
  useReading(subject, history, { items, isFarUp });

  // What could not be sent has no number. Counted beside the newest, each message would draw the list twice.
  const lastSeq = items.findLast(({ seq }) => seq > 0)?.seq ?? 0;
  // Below an old message that was looked for, most has been read before.
  const hasUnreadBelow = history.hasMoreNew && !isFarUp;
  const leftCount = hasUnreadBelow ? Math.max(0, (subject.conversation?.maxSeq ?? 0) - lastSeq) : 0;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another language writes every row anew
  const renderMessage = useCallback<RenderMessage>(
    (message, layout, imageGroup) => (
      <MessageBubble
        message={message}
        layout={layout}
        imageGroup={imageGroup}
        conversationKind={kind}
        selfUserID={selfUserID}
        groupID={groupID}
        {...actions}
      />
    ),
    [kind, selfUserID, groupID, actions, i18n.language],
  );

  const body = () => {
    if (phase === 'loading' || !isLinkServed) {
      return (
        <div className="vq-chatp__state" aria-busy="true">
          <SkeletonBubbles />
        </div>
      );
    }
    if (rows.length > 0) {
      return (
        <MessageList
          key={conversationID}
          ref={list}
          conversationID={conversationID}
          messages={rows}
          selfID={selfUserID}
          isGroupChat={kind === 'group'}
          rowKindOf={rowKindOf}
          imageGroups={imageGroups}
          unreadID={history.unreadDividerID}
          hasMoreOld={history.hasMoreOld}
          loadingOld={history.loadingOld}
          hasMoreNew={history.hasMoreNew}
          onLoadOld={history.loadOlder}
          onLoadNewer={history.loadNewer}
          sought={sought}
          place={place}
          selection={selection.rows}
          renderMessage={renderMessage}
          newerCount={isFarUp ? (subject.conversation?.unreadCount ?? 0) : 0}
          leftCount={leftCount}
          onShowNewest={showNewest}
        />
      );
    }
    if (phase === 'failed') {
      return (
        <EmptyBlock
          icon={<CloudOff className="vq-icon" />}
          titleKey="uirChatMessagesLoadFailed"
          descriptionKey="uirLoadFailedDesc"
          action={{
            labelKey: 'retry',
            icon: <RotateCw className="vq-icon" />,
            onClick: () => void history.retry(),
          }}
          centerIn="remaining"
        />
      );
    }
    return <EmptyBlock {...emptyTextsOf(subject)} centerIn="remaining" />;
  };

  return (
    <>
      {selection.topBar ?? (
        <>
          <ChatTopBar subject={subject} />
          <ConnectionBar />
          <ChatPins
            menu={menu}
            isFailed={pins.isFailed}
            onReload={() => void pins.refresh()}
            messages={items}
            find={find}
          />
        </>
      )}
      <main className="vq-chatp__body" data-vq-role="chat-body">
        <PageHistory value={store}>{body()}</PageHistory>
        {isPanelOpen && (
          <button
            type="button"
            className="vq-chatp__panel-shield"
            data-vq-role="panel-shield"
            aria-hidden="true"
            tabIndex={-1}
            onClick={() => composer.current?.closePanel()}
          />
        )}
      </main>
      {selection.bottomBar ?? (
        <ChatComposerArea
          ref={composer}
          subject={subject}
          target={target}
          replyTo={asItReads(writingAbout.replyTo)}
          onCancelReply={() => setWritingAbout(ABOUT_NOTHING)}
          onDraftReply={(replyTo) => setWritingAbout({ replyTo })}
          editing={asItReads(writingAbout.editing)}
          onCancelEdit={() => setWritingAbout({ replyTo: replyOfDraft(conversationID) })}
          onSent={showNewest}
          onPanelChange={setIsPanelOpen}
        />
      )}
    </>
  );
}
