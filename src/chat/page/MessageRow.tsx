import { memo, type ReactNode, type Ref } from 'react';
import type { MessageLayout } from '@/chat/bubbles/BubbleRow';
import { messageTextOf } from '@/chat/bubbles/RichText';
import { PickerCheck } from '@/components/picker/PickerRow';
import { formatListTime } from '@/format/time';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { onPressKey } from '@/ui/pressKeys';
import { useDayTurn } from '@/ui/useDayTurn';
import type { RowLayout } from './rowLayout';

export type RenderMessage = (message: ImMessage, layout: MessageLayout, imageGroup?: ImMessage[]) => ReactNode;

/** Rows that are chosen by a tap. */
export interface RowSelection {
  selected: ReadonlySet<string>;
  canSelect: (message: ImMessage) => boolean;
  onToggle: (message: ImMessage) => void;
}

interface MessageRowProps {
  ref?: Ref<HTMLDivElement>;
  message: ImMessage;
  isSelf: boolean;
  isGroupChat: boolean;
  layout: RowLayout;
  /** the pictures that this row shows together */
  imageGroup?: ImMessage[];
  /** counts how often the row was looked for while it is lit */
  highlight?: number;
  /** only above the first unread message, and not where a chat begins */
  unreadText?: string;
  /** while messages are chosen; nothing for a row that cannot be */
  checked?: boolean;
  /** only while messages are chosen */
  onToggle?: (message: ImMessage) => void;
  renderMessage: RenderMessage;
}

const PILED_MARKS_RE = /[\p{M}\u200c\u200d]{4}/u;

/** Marks that a sender piles up on one letter stay within his message. To clip every row would cost a flick its pace. */
const isClipped = (message: ImMessage) =>
  message.contentType !== CHAT_CONTENT_TYPES.text || PILED_MARKS_RE.test(messageTextOf(message));

/** Makes a row a box to tick. */
const checkboxOf = (message: ImMessage, checked: boolean, onToggle: (message: ImMessage) => void) => ({
  role: 'checkbox',
  tabIndex: 0,
  'aria-checked': checked,
  'data-selectable': 'true',
  onClick: () => onToggle(message),
  onKeyDown: onPressKey(() => onToggle(message)),
});

function TimeDivider({ time }: { time: number }) {
  useDayTurn();
  return <div className="vq-mlist__divider">{formatListTime(time)}</div>;
}

/** One message with what stands above it: its time, and the line above the first unread one. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, isSelf, isGroupChat, layout, imageGroup, highlight, unreadText, renderMessage } = props;
  const { checked, onToggle } = props;
  const { divider, head, tail } = layout;
  return (
    <div ref={props.ref} className="vq-mlist__item">
      {divider && <TimeDivider time={message.sendTime} />}
      {unreadText && (
        // biome-ignore lint/a11y/useSemanticElements: a rule cannot hold words
        <div
          className="vq-mlist__unread"
          role="separator"
          data-vq="chat.new_messages_divider"
          data-vq-role="unread-divider"
        >
          {unreadText}
        </div>
      )}
      <div
        className="vq-mlist__row"
        data-vq-role="message-list-row"
        data-msg-id={message.clientMsgID}
        data-clipped={isClipped(message) ? 'true' : undefined}
        data-group-head={head ? 'true' : undefined}
        data-highlight={highlight}
        data-selecting={onToggle && 'true'}
        {...(onToggle && checked !== undefined && checkboxOf(message, checked, onToggle))}
      >
        {highlight !== undefined && <span key={highlight} className="vq-mlist__glow" />}
        {onToggle && (
          <span className="vq-mlist__check" data-vq-role="select-circle">
            <PickerCheck checked={checked === true} />
          </span>
        )}
        {renderMessage(message, { isSelf, isGroupChat, isGroupHead: head, isGroupTail: tail }, imageGroup)}
      </div>
    </div>
  );
});
