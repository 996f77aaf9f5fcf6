/*
 * Draws a message by its kind, as a row of a chat or, through EnclosedMessage, as bare content
 * inside a merge. For a chat, MessageContent first unwraps a saved message, then sends tips and
 * genuine notices their own way and looks up the rest in CONTENT_OF_KIND. The function found there
 * returns content, frame and tap action, which BubbleRow puts together with name, avatar and
 * gestures. Where nothing is returned, a card with the message's summary takes its place; where
 * drawing throws, an error boundary shows a plain card.
 */
import { MessageSquareText } from 'lucide-react';
import type { ReactNode } from 'react';
import type { CallMediaType } from '@/call/callState';
import { PersonAvatar } from '@/components/PersonAvatar';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { t, tMobile } from '@/i18n/i18n';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import type { ChatKind } from '@/messages/chatKind';
import { expandCollected } from '@/messages/collectedMessage';
import { collectedOriginalOf } from '@/messages/customPayload';
import { imageCaptionOf } from '@/messages/messageMedia';
import { type BubbleKind, bubbleKindOf, messageTypeEntryOf } from '@/messages/registry';
import { renderMessageSummary, useMessageSummary, useSummaryContext } from '@/messages/summary';
import { useDisplayName } from '@/store/displayNames';
import { useSelfUserID } from '@/store/useUserStore';
import { useVerified } from '@/store/useVerifiedStore';
import { ErrorBoundary } from '@/ui/ErrorBoundary';
import { NameWithBadge } from '@/ui/NameWithBadge';
import { FinanceCardBubble } from '@/wallet/FinanceCardBubble';
import './messageBubble.css';
import { type BubbleFrame, BubbleRow, type MessageLayout } from './BubbleRow';
import { callRecordOf, groupInviteOf } from './cardData';
import { FileMessage } from './FileMessage';
import { GameBubble } from './GameBubble';
import { groupCaptionOf, ImageBubbleMedia, ImageGroupFromMembers, VideoBubbleMedia } from './ImageBubbles';
import {
  CallRecordView,
  CollectedCard,
  ContactCard,
  GroupInviteCardView,
  LocationRecord,
  MergeCard,
} from './MessageCards';
import { OfficialNotice } from './NoticeCards';
import { QuoteBubble } from './QuoteBubble';
import { isBigEmojiText, isEditedMessage, MessageText, mentionNamesOf, messageTextOf } from './RichText';
import { StickerBubble, VoiceMessage } from './VoiceMessage';

/** What a tap on a part of a message does; a part without its action cannot be tapped. */
export interface MessageActions {
  /** receives what could not be sent: several pictures when they were sent together */
  onRetry?: (failed: ImMessage[]) => void;
  /** a picture or video */
  onOpenImage?: (message: ImMessage) => void;
  /**
   * Receives the message as drawn: for a saved one this is the original, so its author and not
   * whoever saved it.
   */
  onTapAvatar?: (message: ImMessage) => void;
  /** receives the pressed bubble too */
  onLongPressMessage?: (message: ImMessage, bubble: HTMLElement) => void;
  onOpenQuote?: (quoted: ImMessage, reply: ImMessage) => void;
  onSendFriendVerification?: () => void;
  onOpenProfile?: (userID: string) => void;
  onOpenGroupInvite?: (token: string) => void;
  /** messages that were forwarded together */
  onOpenMerge?: (message: ImMessage) => void;
  onOpenVerification?: () => void;
  onOpenPacket?: (message: ImMessage) => void;
  /** from the record of a call: another one of its kind */
  onCallBack?: (mediaType: CallMediaType) => void;
}

interface MessageBubbleProps extends MessageActions {
  message: ImMessage;
  /**
   * Replaced by a layout of its own when a saved message is unwrapped.
   */
  layout: MessageLayout;
  conversationKind: ChatKind;
  selfUserID: string;
  groupID?: string;
  /** the pictures that this message leads, itself among them */
  imageGroup?: ImMessage[];
}

// Who wrote it

function SenderName({ message, groupID }: { message: ImMessage; groupID?: string }) {
  const { sendID, senderNickname } = message;
  const name = useDisplayName(sendID, { groupID, copy: senderNickname });
  return <NameWithBadge name={name} verified={useVerified(sendID)} />;
}

/**
 * A component of its own, like SenderName, so that the lookups by hook run just for the rows that
 * show an avatar.
 */
function SenderAvatar({ message, groupID }: { message: ImMessage; groupID?: string }) {
  const { sendID, senderNickname, senderFaceUrl } = message;
  const name = useDisplayName(sendID, { groupID, copy: senderNickname });
  return <PersonAvatar id={sendID} name={name} copy={senderFaceUrl} size="md" />;
}

// Content by kind

interface BubbleContent {
  /** "bubble" when absent */
  frame?: BubbleFrame;
  /**
   * Goes inside BubbleRow for a chat; EnclosedMessage uses this part and drops the other two.
   */
  content: ReactNode;
  /** makes the whole bubble a button; what it does can't be taken back */
  onTap?: () => void;
}

function textContent({ message, groupID, onOpenQuote }: MessageBubbleProps): BubbleContent {
  const text = messageTextOf(message);
  const isReply = bubbleKindOf(message) === 'quote';
  const isEdited = isEditedMessage(message);
  // A reply needs room for its quote and an edited text for its mark, so both keep the bubble even
  // when they consist of emoji alone.
  if (!isReply && !isEdited && isBigEmojiText(text)) {
    return { frame: 'bare', content: <span className="vq-bigemoji">{text.trim()}</span> };
  }
  return {
    content: (
      <>
        {isReply && <QuoteBubble message={message} groupID={groupID} onOpen={onOpenQuote} />}
        <MessageText text={text} mentions={mentionNamesOf(message)} />
        {isEdited && <span className="vq-edited">{tMobile('edited')}</span>}
      </>
    ),
  };
}

function imageContent({ message, imageGroup = [], onOpenImage }: MessageBubbleProps): BubbleContent {
  // A group of one is drawn like a single picture. For several, onOpenImage is passed on unbound,
  // since the group has to say which member was tapped.
  if (imageGroup.length > 1) {
    const frame = groupCaptionOf(imageGroup) ? 'bubble' : 'media';
    return { frame, content: <ImageGroupFromMembers members={imageGroup} onOpen={onOpenImage} /> };
  }
  // Stays undefined without an action, which keeps the picture from being tappable. The other
  // content functions bind their actions in the same way.
  const onOpen = onOpenImage && (() => onOpenImage(message));
  // A caption needs the bubble around it; a picture alone fills the frame.
  const frame = imageCaptionOf(message) ? 'bubble' : 'media';
  return { frame, content: <ImageBubbleMedia message={message} onOpen={onOpen} /> };
}

function videoContent({ message, onOpenImage }: MessageBubbleProps): BubbleContent {
  const onOpen = onOpenImage && (() => onOpenImage(message));
  return { frame: 'media', content: <VideoBubbleMedia message={message} onOpen={onOpen} /> };
}

function groupInviteContent({ message, onOpenGroupInvite }: MessageBubbleProps): BubbleContent | undefined {
  const invite = groupInviteOf(message);
  // Returning nothing makes the callers fall back to the summary card.
  if (!invite) return undefined;
  // The token is kept out of the view's props and reaches just the callback.
  const { token, ...group } = invite;
  const onOpen = onOpenGroupInvite && (() => onOpenGroupInvite(token));
  return { frame: 'bare', content: <GroupInviteCardView {...group} onOpen={onOpen} /> };
}

/**
 * The tap repeats the kind of call: a video record calls back with "video", any other with
 * "audio". Since onTap belongs to the bubble, a record inside a merge cannot be tapped.
 */
function callContent({ message, layout, onCallBack }: MessageBubbleProps): BubbleContent {
  const { isVideo } = callRecordOf(message, layout.isSelf);
  return {
    content: <CallRecordView message={message} isSelf={layout.isSelf} />,
    onTap: onCallBack && (() => onCallBack(isVideo ? 'video' : 'audio')),
  };
}

/**
 * Serves packets and transfers alike. That the money may be shown at all is decided by the
 * callers, through isForgedMoney.
 */
const moneyContent = ({ message, layout, onOpenPacket }: MessageBubbleProps): BubbleContent => ({
  frame: 'bare',
  content: <FinanceCardBubble message={message} isSelf={layout.isSelf} onOpenPacket={onOpenPacket} />,
});

const gameContent = ({ message }: MessageBubbleProps): BubbleContent => ({
  frame: 'bare',
  content: <GameBubble message={message} />,
});

/** The look of every kind of message that has one of its own; nothing where a payload does not suffice for it. */
const CONTENT_OF_KIND: Record<BubbleKind, ((props: MessageBubbleProps) => BubbleContent | undefined) | undefined> = {
  text: textContent,
  quote: textContent,
  image: imageContent,
  video: videoContent,
  voice: ({ message, layout }) => ({ content: <VoiceMessage message={message} isSelf={layout.isSelf} /> }),
  file: ({ message }) => ({ content: <FileMessage message={message} /> }),
  sticker: ({ message }) => ({ frame: 'bare', content: <StickerBubble message={message} /> }),
  card: ({ message, onOpenProfile }) => ({
    frame: 'bare',
    content: <ContactCard message={message} onOpen={onOpenProfile} />,
  }),
  groupInvite: groupInviteContent,
  merge: ({ message, onOpenMerge }) => ({
    frame: 'bare',
    content: <MergeCard message={message} onOpen={onOpenMerge} />,
  }),
  // Reached in a chat when expandCollected gave nothing, for instance for somebody else's wrapper,
  // and inside a merge, where saved messages are not unwrapped. Without an original the result is
  // empty and the summary card follows.
  collected: ({ message }) =>
    collectedOriginalOf(message) && { frame: 'bare', content: <CollectedCard message={message} /> },
  call: callContent,
  location: ({ message }) => ({ content: <LocationRecord message={message} /> }),
  dice: gameContent,
  rps: gameContent,
  redPacket: moneyContent,
  transfer: moneyContent,
  // lines and cards that stand by themselves
  systemTip: undefined,
  localHint: undefined,
  officialNotice: undefined,
  none: undefined,
  unsupported: undefined,
};

/** Pictures that were sent together share one mark: on their way while one of them is, sent when all are. */
const tellingMemberOf = (group: readonly ImMessage[]) =>
  group.find(({ status }) => status === MESSAGE_STATUS.sending) ??
  group.find(({ status }) => status === MESSAGE_STATUS.failed) ??
  group.at(-1);

/** Anybody can send the payload of an official notice; only the official account's own looks like one. */
export const isGenuineNotice = (conversationKind: ChatKind, stored: ImMessage): boolean =>
  conversationKind === 'official' || stored.sendID === OFFICIAL_ACCOUNT_ID;

/**
 * Needs no more than a text, so the error fallbacks can use it without reading the message that
 * just failed.
 */
const RecordCard = ({ text }: { text: string }) => (
  <span className="vq-record" data-kind="unknown">
    <MessageSquareText className="vq-icon" />
    <span>{text}</span>
  </span>
);

/**
 * Has to be rendered as a component, because it calls a hook and is shown only for some messages.
 * It reads the message again, which is why the error fallbacks do not use it.
 */
const TypeCard = ({ message }: { message: ImMessage }) => (
  <RecordCard text={renderMessageSummary(message, useSummaryContext())} />
);

/** A line in the middle that nobody wrote. */
function MessageTip({ message, onSendFriendVerification }: MessageBubbleProps) {
  // An empty summary counts as missing too, so the line is never blank.
  const text = useMessageSummary(message) || tMobile('bubble.removedPlaceholder');
  // The button needs both the matching type and a handler; without the handler the tip is text
  // alone.
  const offersRequest = onSendFriendVerification && messageTypeEntryOf(message).id === 'deletedByFriend';
  return (
    <div className="vq-tip" role="note" data-vq-role="message-tip">
      <span>{text}</span>
      {offersRequest && (
        <button type="button" className="vq-tip__action" onClick={onSendFriendVerification}>
          {tMobile('sendFriendVerification')}
        </button>
      )}
    </div>
  );
}

/** The server alone posts money; what comes wrapped in another message was written by a peer. */
const isForgedMoney = (kind: BubbleKind) => kind === 'redPacket' || kind === 'transfer';

interface EnclosedMessageProps extends MessageActions {
  message: ImMessage;
  imageGroup?: ImMessage[];
}

/** What a message that came inside another one holds, without a bubble of its own. */
export function EnclosedMessage(props: EnclosedMessageProps) {
  const { message } = props;
  // Taken from the store, as the props of an enclosed message do not include it.
  const selfUserID = useSelfUserID();
  const kind = bubbleKindOf(message);
  // Of this layout the content functions read just isSelf. There is no row here, so the list
  // around it has to show name and time.
  const layout = { isSelf: message.sendID === selfUserID, isGroupChat: false, isGroupHead: true, isGroupTail: true };
  // Money inside another message gets no drawing function and so ends as a summary card.
  const draw = isForgedMoney(kind) ? undefined : CONTENT_OF_KIND[kind];
  // The drawing function is called directly, not rendered as a component. It must not use hooks
  // itself, since their order would change with the kind; the components it returns may.
  return (
    <ErrorBoundary of={message} fallback={<RecordCard text={t('messageDescription.unknownMessage')} />}>
      {draw?.({ ...props, layout, selfUserID, conversationKind: 'single' })?.content ?? <TypeCard message={message} />}
    </ErrorBoundary>
  );
}

function MessageContent(props: MessageBubbleProps) {
  // Two messages are in play from here on: stored is the one the chat holds, message the one that
  // is drawn. They differ only for a saved message that could be unwrapped. A long press acts on
  // stored, because that is what exists in the chat.
  const { message: stored, conversationKind, selfUserID, groupID, onRetry, onTapAvatar, onLongPressMessage } = props;
  // Lets retry treat a single message as a group of one.
  const { imageGroup = [stored] } = props;
  const expanded = bubbleKindOf(stored) === 'collected' ? expandCollected(stored) : undefined;
  const message = expanded ?? stored;
  // For a saved message this asks who wrote the original. Words of somebody else get the layout of
  // a group chat, with name and avatar; one's own are drawn as sent by oneself.
  const isOwn = message.sendID === selfUserID;
  // Among what one has saved only the name tells whose words these are.
  const layout = expanded ? { isSelf: isOwn, isGroupChat: !isOwn, isGroupHead: true, isGroupTail: true } : props.layout;
  // The content functions get the unwrapped message and its layout in place of those in the props.
  const drawn = { ...props, message, layout };

  // Asked again after unwrapping: a saved picture was "collected" above and is "image" here.
  const kind = bubbleKindOf(message);
  if (kind === 'none') return null;
  if (kind === 'systemTip' || kind === 'localHint') return <MessageTip {...drawn} />;
  // Checks the sender of stored, not of the unwrapped message, whose sendID is part of a payload
  // that its sender wrote. A notice that fails goes on to the table, finds no entry and becomes a
  // summary card.
  if (kind === 'officialNotice' && isGenuineNotice(conversationKind, stored)) {
    return <OfficialNotice message={message} onOpenVerification={props.onOpenVerification} />;
  }
  // Money that comes directly is drawn as such; the same kind out of a wrapper is not.
  const isForged = expanded !== undefined && isForgedMoney(kind);
  // Both ways of having nothing end in the summary card: false for forged money, undefined for a
  // kind without an entry or with too little payload. Otherwise look carries frame and onTap to
  // the row.
  const { content, ...look } = (!isForged && CONTENT_OF_KIND[kind]?.(drawn)) || {
    content: <TypeCard message={message} />,
  };

  // In a run of three messages by one person, the name stands at the first and the avatar at the
  // last; a message on its own has both.
  const isForeignInGroup = layout.isGroupChat && !layout.isSelf;
  // The row's mark follows one member of a group: with one sent, one sending and one failed it is
  // the sending one, with one sent and one failed the failed one. The test is on props.imageGroup,
  // since the default group holds stored and would displace an unwrapped message.
  return (
    <BubbleRow
      message={props.imageGroup ? (tellingMemberOf(imageGroup) ?? message) : message}
      layout={layout}
      detailedTime={expanded !== undefined}
      senderName={isForeignInGroup && layout.isGroupHead && <SenderName message={message} groupID={groupID} />}
      avatar={isForeignInGroup && layout.isGroupTail && <SenderAvatar message={message} groupID={groupID} />}
      onTapAvatar={onTapAvatar && (() => onTapAvatar(message))}
      onLongPress={onLongPressMessage && ((bubble) => onLongPressMessage(stored, bubble))}
      onRetry={onRetry && (() => onRetry(imageGroup.filter(({ status }) => status !== MESSAGE_STATUS.sent)))}
      {...look}
    >
      {content}
    </BubbleRow>
  );
}

/** What cannot be drawn is still a message that can be deleted. */
function UndrawnMessage({ message, layout, onLongPressMessage }: MessageBubbleProps) {
  // Uses the message and layout as they came, without unwrapping or looking up the kind, so the
  // step that threw is not repeated. The long press stays, and with it the way to the message's
  // actions.
  return (
    <BubbleRow
      message={message}
      layout={layout}
      onLongPress={onLongPressMessage && ((bubble) => onLongPressMessage(message, bubble))}
    >
      <RecordCard text={t('messageDescription.unknownMessage')} />
    </BubbleRow>
  );
}

/** One message of a chat, whatever its kind. */
export const MessageBubble = (props: MessageBubbleProps) => (
  <ErrorBoundary of={props.message} fallback={<UndrawnMessage {...props} />}>
    <MessageContent {...props} />
  </ErrorBoundary>
);
