import { CloudOff, EllipsisVertical, Phone, RotateCw, Video } from 'lucide-react';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { afterFrames } from '@/base/timers';
import { callOrTell } from '@/call/callHost';
import type { CallMediaType } from '@/call/callState';
import { forwardWithPicker } from '@/chat/actions/forward';
import { type MessageMenuContext, openFailedMessageMenu } from '@/chat/actions/messageMenu';
import { usePins } from '@/chat/actions/pinsStore';
import { openMergedMessages } from '@/chat/bubbles/MergeViewer';
import { type MessageActions, MessageBubble } from '@/chat/bubbles/MessageBubble';
import { ChatComposerArea, type ChatComposerHandle } from '@/chat/composer/ChatComposerArea';
import { voicePlayer } from '@/chat/voice/voicePlayer';
import { ConnectionBar } from '@/components/ConnectionBar';
import { openProfile } from '@/contacts/profilePath';
import { useOpenMember } from '@/contacts/useOpenMember';
import type { SendTarget } from '@/conversations/buildMessages';
import { openChatInfo } from '@/conversations/openChat';
import { markConversationRead, useReadMarking } from '@/conversations/readMarking';
import { useTypingIndicator } from '@/conversations/typing';
import { type ChatSubject, useChatSubject } from '@/conversations/useChatSubject';
import { type ConversationMessages, useConversationMessages } from '@/conversations/useConversationMessages';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { getMessageShard } from '@/messages/useMessageStore';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { usePageContext, usePageVisible, useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useCapabilities, useGroupRoleFlags } from '@/store/useCapabilities';
import { useSelfUserID } from '@/store/useUserStore';
import { EmptyBlock, type EmptyBlockProps } from '@/ui/EmptyBlock';
import { showActionSheet, showToast } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { SkeletonBubbles } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { openRedPacket } from '@/wallet/openRedPacket';
import './chatPage.css';
import { ChatPins } from './ChatPins';
import { ChatTitle } from './ChatTitle';
import { openChatMediaViewer } from './chatMediaViewer';
import { rowKindOf, useListedMessages } from './listedMessages';
import { MessageList, type MessageListHandle } from './MessageList';
import type { RenderMessage } from './MessageRow';
import { useLocate } from './useLocate';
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

/** Marks the chat as read while it is looked at, also when no loaded message accounts for its unread count. */
function useReading(subject: ChatSubject, { phase }: ConversationMessages, items: ImMessage[]): void {
  const { conversationID, conversation } = subject;
  const { active } = usePageContext();
  const visible = usePageVisible();
  const selfID = useSelfUserID();
  useReadMarking(conversationID, { active, visible, items });
  const isStray =
    visible &&
    phase === 'ready' &&
    (conversation?.unreadCount ?? 0) > 0 &&
    !items.some(({ isRead, sendID }) => !isRead && sendID && sendID !== selfID);
  useEffect(() => {
    if (isStray) void markConversationRead(conversationID);
  }, [isStray, conversationID]);
}

const callPeer = ({ peerID = '', title, faceURL = '' }: ChatSubject, mediaType: CallMediaType) =>
  callOrTell({ userID: peerID, nickname: title, faceURL }, mediaType);

function openCallSheet(subject: ChatSubject): void {
  showActionSheet({
    title: tMobile('uirChatCallSheetTitle'),
    items: [
      {
        label: tMobile('uirChatVoiceCall'),
        icon: <Phone className="vq-icon" />,
        onSelect: () => callPeer(subject, 'audio'),
      },
      {
        label: tMobile('uirChatVideoCall'),
        icon: <Video className="vq-icon" />,
        onSelect: () => callPeer(subject, 'video'),
      },
    ],
  });
}

function useMessageActions(
  subject: ChatSubject,
  target: SendTarget,
  locate: (clientMsgID: string) => void,
  onLongPressMessage: MessageActions['onLongPressMessage'],
): MessageActions {
  const { peerID, groupID, canStartCall } = subject;
  const latestSubject = useRef(subject);
  useEffect(() => {
    latestSubject.current = subject;
  });
  const openMember = useOpenMember(groupID);
  return useMemo(
    () => ({
      onRetry: (failed) => void openFailedMessageMenu(target, failed),
      onOpenImage: (message) =>
        openChatMediaViewer(getMessageShard(target.conversationID).messageList, message, {
          onForward: (shown) => void forwardWithPicker([shown]),
        }),
      onLongPressMessage,
      onTapAvatar: ({ sendID }) => openMember(sendID),
      onOpenQuote: ({ clientMsgID }) => {
        if (clientMsgID) locate(clientMsgID);
        else showToast(tMobile('quoteMsgNotInHistory'), 'info');
      },
      // to oneself the other is still a friend: their profile would offer no request
      onSendFriendVerification: peerID ? () => pushPage(`/verify/friend/${encodeURIComponent(peerID)}`) : undefined,
      onOpenProfile: openProfile,
      onOpenGroupInvite: (token) => pushPage(`/join-group/${encodeURIComponent(token)}`),
      onOpenMerge: (merged) =>
        openMergedMessages(merged, (pictures, picture) => openChatMediaViewer(pictures, picture, { menu: false })),
      onOpenVerification: () => pushPage('/verification'),
      onOpenPacket: openRedPacket,
      onCallBack: canStartCall ? (mediaType) => callPeer(latestSubject.current, mediaType) : undefined,
    }),
    [target, openMember, locate, onLongPressMessage, peerID, canStartCall],
  );
}

function ChatTopBar({ subject }: { subject: ChatSubject }) {
  const { t } = useTranslation(MOBILE_NS);
  const typing = useTypingIndicator(subject.conversationID);
  const { canSeePresence } = useCapabilities();
  const { conversation, peerID, kind, hasTitleTarget } = subject;
  const openInfo = conversation ? () => openChatInfo(conversation) : undefined;
  const openPeer = peerID ? () => openProfile(peerID) : undefined;
  return (
    <TopBar
      back
      size="chat"
      center={
        <ChatTitle
          subject={subject}
          showsPresence={canSeePresence && kind === 'single'}
          typing={typing}
          onOpen={hasTitleTarget ? (openPeer ?? openInfo) : undefined}
        />
      }
      right={
        <>
          {subject.canStartCall && (
            <IconButton label={t('uirChatCallSheetTitle')} onClick={() => openCallSheet(subject)}>
              <Phone className="vq-icon" />
            </IconButton>
          )}
          {openInfo && (
            <IconButton label={t('uirChatInfo')} onClick={openInfo}>
              <EllipsisVertical className="vq-icon" />
            </IconButton>
          )}
        </>
      }
    />
  );
}

/** One conversation. */
export default function ChatPage() {
  const { conversationID, clientMsgID: linkedID } = useRouteParams();
  const { active } = usePageContext();
  const { i18n } = useTranslation();
  const subject = useChatSubject(conversationID);
  const { kind, targetUserID: userID, groupID } = subject;
  const selfUserID = useSelfUserID();
  const history = useConversationMessages(conversationID, { active });
  const { phase, loadNewer } = history;
  const { items, rows, imageGroups } = useListedMessages(history.items, kind);
  const list = useRef<MessageListHandle>(null);
  const composer = useRef<ChatComposerHandle>(null);
  const [writingAbout, setWritingAbout] = useWritingAbout();
  const [isPanelOpen, setIsPanelOpen] = useState(false);
  const target = useMemo(() => ({ conversationID, userID, groupID }), [conversationID, userID, groupID]);
  const { locate, find } = useLocate(list, { messages: items, imageGroups, load: history.locate });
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
  const actions = useMessageActions(subject, target, locate, useMessageMenu({ menu, target, imageGroups }));
  useReading(subject, history, items);
  useBarColors(subject.composeBlocked ? COMPOSE_BLOCKED_BARS : CHAT_BARS);

  useEffect(() => () => voicePlayer.stop(), []);

  const isLinkServed = useRef(false);
  useEffect(() => {
    if (!linkedID || phase !== 'ready' || isLinkServed.current) return;
    isLinkServed.current = true;
    void locate(linkedID);
  }, [linkedID, phase, locate]);

  /** What was sent lies behind all that has not been loaded yet. */
  const showNewest = useCallback(async () => {
    while (getMessageShard(conversationID).hasMoreNew && (await loadNewer()));
    afterFrames(1, () => list.current?.scrollToBottom());
  }, [conversationID, loadNewer]);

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
    if (phase === 'loading') {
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
          onLoadNewer={loadNewer}
          selection={selection.rows}
          renderMessage={renderMessage}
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
          <ChatPins menu={menu} loadFailed={pins.loadFailed} onReload={pins.refresh} messages={items} find={find} />
        </>
      )}
      <main className="vq-chatp__body" data-vq-role="chat-body">
        {body()}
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
          replyTo={writingAbout.replyTo}
          onCancelReply={() => setWritingAbout(ABOUT_NOTHING)}
          editing={writingAbout.editing}
          onCancelEdit={() => setWritingAbout(ABOUT_NOTHING)}
          onSent={() => void showNewest()}
          onPanelChange={setIsPanelOpen}
        />
      )}
    </>
  );
}
