import { Check, CheckCheck, Clock } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatClock, formatListTime } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { senderNameOrEmpty } from '@/messages/senderName';
import { avatarPalette, avatarPaletteSlot } from '@/ui/avatarLook';
import { onPressKey } from '@/ui/pressKeys';
import { useLongPress } from '@/ui/pressShield';
import './bubbleRow.css';
import { type SendState, useSendState } from './sendState';

/** Where a message stands among those of its sender. */
export interface MessageLayout {
  isSelf: boolean;
  isGroupChat: boolean;
  /** the first of a run of one sender */
  isGroupHead: boolean;
  /** the last of it */
  isGroupTail: boolean;
}

/** "media": the picture is the bubble; "bare": the content stands alone, with the time below. */
export type BubbleFrame = 'bubble' | 'media' | 'bare';

interface BubbleRowProps {
  message: ImMessage;
  layout: MessageLayout;
  frame?: BubbleFrame;
  senderName?: ReactNode;
  avatar?: ReactNode;
  onTapAvatar?: () => void;
  /** receives the pressed bubble */
  onLongPress?: (bubble: HTMLElement) => void;
  /** for an own message that could not be sent */
  onRetry?: () => void;
  /** the day beside the clock time */
  detailedTime?: boolean;
  /** makes the bubble a button; what it does can't be taken back */
  onTap?: () => void;
  children: ReactNode;
}

const flag = (value: boolean | undefined) => (value ? 'true' : undefined);

const STATE_ICONS = { sending: Clock, sent: Check, read: CheckCheck };

function SendStateIcon({ state, groupReadCount }: SendState) {
  if (state === 'failed') return null;
  const Icon = STATE_ICONS[state];
  return (
    <>
      <Icon className="vq-icon" role="img" aria-label={tMobile(`bubble.status.${state}`)} data-state={state} />
      {groupReadCount !== null && (
        <span data-vq-role="bubble-read-count">
          <span className="vq-sr-only">{tMobile('uirReadByCount', { v1: groupReadCount })}</span>
          <span aria-hidden="true">{groupReadCount}</span>
        </span>
      )}
    </>
  );
}

/** As wide as the icon and its count. */
const SendStateRoom = ({ state, groupReadCount }: SendState) =>
  state !== 'failed' && (
    <>
      <i />
      {groupReadCount}
    </>
  );

interface BubbleMetaProps {
  time: string;
  /** nothing for messages of others */
  sendState?: SendState;
  /** "spacer": unseen, keeps the last line of a text clear of the floating one */
  place: 'float' | 'pill' | 'below' | 'spacer';
}

function BubbleMeta({ time, sendState, place }: BubbleMetaProps) {
  const isSpacer = place === 'spacer';
  return (
    <span
      className={`vq-bubble__meta vq-bubble__meta--${place}`}
      data-vq-role="bubble-meta"
      data-place={isSpacer ? undefined : place}
      aria-hidden={isSpacer || undefined}
    >
      {time}
      {sendState && (isSpacer ? <SendStateRoom {...sendState} /> : <SendStateIcon {...sendState} />)}
    </span>
  );
}

/** The dye of the sender's avatar. */
const nameColor = ({ sendID }: ImMessage) => avatarPalette(avatarPaletteSlot(sendID)).text;

/** The frame that all messages share: avatar, name, bubble, time and how far the message has come. */
export function BubbleRow(props: BubbleRowProps) {
  const { message, layout, frame = 'bubble', senderName, avatar, onTapAvatar, onLongPress, onRetry, onTap } = props;
  const { isSelf, isGroupChat, isGroupHead, isGroupTail } = layout;
  const sendState = useSendState(message, isSelf);
  const longPress = useLongPress(onLongPress);
  const isForeignInGroup = isGroupChat && !isSelf;
  const time = props.detailedTime ? formatListTime(message.sendTime) : formatClock(message.sendTime);
  const meta = { time, sendState: isSelf ? sendState : undefined };

  const name = isForeignInGroup && isGroupHead && senderName && (
    <div className="vq-bubble__name" data-vq-role="bubble-name" style={{ color: nameColor(message) }}>
      {senderName}
    </div>
  );
  const tappable = onTap && {
    role: 'button',
    tabIndex: 0,
    onClick: onTap,
    onKeyDown: onPressKey(onTap),
  };

  return (
    <div
      className="vq-brow"
      data-vq-role="message-row"
      data-self={flag(isSelf)}
      data-head={flag(isGroupHead)}
      data-tail={flag(isGroupTail)}
    >
      {!name && (
        // the side and the colour say it to those who see them
        <span className="vq-sr-only">{isSelf ? tMobile('you') : senderNameOrEmpty(message)}</span>
      )}
      {isForeignInGroup && (
        <div className="vq-brow__av">
          {isGroupTail && avatar && onTapAvatar ? (
            <button type="button" aria-label={tMobile('bubble.openProfile')} onClick={onTapAvatar}>
              {avatar}
            </button>
          ) : (
            isGroupTail && avatar
          )}
        </div>
      )}
      <div className="vq-brow__col" data-vq-role="brow-col">
        {frame === 'media' && name}
        <div
          className="vq-bubble"
          data-vq-role="message-bubble"
          data-kind={frame}
          data-tail={flag(isGroupTail)}
          data-tappable={flag(onTap !== undefined)}
          data-danger={flag(onTap !== undefined)}
          {...tappable}
          {...(onLongPress ? longPress : { onContextMenu: longPress.onContextMenu })}
        >
          {frame !== 'media' && name}
          {frame === 'bubble' ? (
            <div className="vq-bubble__text" data-vq-role="message-bubble-text">
              {props.children}
              <BubbleMeta {...meta} place="spacer" />
            </div>
          ) : (
            props.children
          )}
          <BubbleMeta {...meta} place={frame === 'bubble' ? 'float' : frame === 'media' ? 'pill' : 'below'} />
        </div>
      </div>
      {isSelf && sendState.state === 'failed' && (
        <button
          type="button"
          className="vq-brow__failed"
          data-vq-role="brow-failed"
          aria-label={tMobile('uirChatSendFailed')}
          onClick={onRetry}
        >
          !
        </button>
      )}
    </div>
  );
}
