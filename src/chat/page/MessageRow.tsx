import { memo, type ReactNode, type Ref } from 'react';
import type { MessageLayout } from '@/chat/bubbles/BubbleRow';
import { formatListTime } from '@/format/time';
import type { ImMessage } from '@/im/types';
import type { RowLayout } from './rowLayout';

export type RenderMessage = (message: ImMessage, layout: MessageLayout, imageGroup?: ImMessage[]) => ReactNode;

interface MessageRowProps {
  message: ImMessage;
  isSelf: boolean;
  isGroupChat: boolean;
  layout: RowLayout;
  /** the pictures that this row shows together */
  imageGroup?: ImMessage[];
  /** counts how often the row was looked for while it is lit */
  highlight?: number;
  /** only above the first unread message */
  unreadText?: string;
  unreadRef?: Ref<HTMLDivElement>;
  renderMessage: RenderMessage;
}

/** One message with what stands above it: its time, and the line above the first unread one. */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { message, isSelf, isGroupChat, layout, imageGroup, highlight, unreadText, unreadRef, renderMessage } = props;
  const { divider, head, tail } = layout;
  return (
    <div className="vq-mlist__item">
      {divider && <div className="vq-mlist__divider">{formatListTime(message.sendTime)}</div>}
      {unreadText !== undefined && (
        // biome-ignore lint/a11y/useSemanticElements: a rule cannot hold words
        <div
          ref={unreadRef}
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
        data-group-head={head ? 'true' : undefined}
        data-highlight={highlight}
      >
        {highlight !== undefined && <span key={highlight} className="vq-mlist__glow" />}
        {renderMessage(message, { isSelf, isGroupChat, isGroupHead: head, isGroupTail: tail }, imageGroup)}
      </div>
    </div>
  );
});
