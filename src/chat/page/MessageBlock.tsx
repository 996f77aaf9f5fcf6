import { memo, type Ref } from 'react';
import { afterFrames } from '@/base/timers';
import type { ImMessage } from '@/im/types';
import { MessageRow, type RenderMessage, type RowSelection } from './MessageRow';
import type { RowBlock } from './rowBlocks';
import type { ListLayout } from './rowLayout';

interface MessageBlockProps {
  block: RowBlock;
  /** these two are of the whole list */
  layout: ListLayout;
  /** by the first picture of each group */
  imageGroups: ReadonlyMap<string, ImMessage[]>;
  selfID: string;
  isGroupChat: boolean;
  /** the lit message, and how often it was looked for */
  highlight?: { id: string; count: number };
  unreadID: string;
  unreadText?: string;
  /** of each row */
  addedRef: Ref<HTMLDivElement>;
  /** while messages are chosen */
  selection?: RowSelection;
  renderMessage: RenderMessage;
}

/** With every page the list has another layout, but most rows keep theirs. */
function isSameBlock(before: MessageBlockProps, now: MessageBlockProps): boolean {
  const { layout, imageGroups, ...others } = now;
  const keys = Object.keys(others) as (keyof typeof others)[];
  return (
    keys.every((key) => before[key] === now[key]) &&
    now.block.rows.every(
      ({ clientMsgID: id }) =>
        before.layout.get(id) === layout.get(id) && before.imageGroups.get(id) === imageGroups.get(id),
    )
  );
}

/** Marks a block once its rows have been laid out in a frame: from then on the browser knows its height. */
function watchHeight(block: HTMLDivElement | null) {
  if (!block) return;
  let cancel: (() => void) | undefined;
  const observer = new ResizeObserver(() => {
    if (block.clientHeight === 0) return;
    observer.disconnect();
    cancel = afterFrames(1, () => block.setAttribute('data-measured', ''));
  });
  observer.observe(block);
  return () => {
    observer.disconnect();
    cancel?.();
  };
}

export const MessageBlock = memo(function MessageBlock(props: MessageBlockProps) {
  const { block, layout, imageGroups, highlight, unreadID, selection } = props;
  return (
    <div ref={watchHeight} className="vq-mlist__block">
      {block.rows.map((message) => {
        const { clientMsgID, sendID } = message;
        const rowLayout = layout.get(clientMsgID);
        return (
          rowLayout && (
            <MessageRow
              key={clientMsgID}
              ref={props.addedRef}
              message={message}
              isSelf={sendID === props.selfID}
              isGroupChat={props.isGroupChat}
              layout={rowLayout}
              imageGroup={imageGroups.get(clientMsgID)}
              highlight={highlight?.id === clientMsgID ? highlight.count : undefined}
              unreadText={clientMsgID === unreadID ? props.unreadText : undefined}
              checked={selection?.canSelect(message) ? selection.selected.has(clientMsgID) : undefined}
              onToggle={selection?.onToggle}
              renderMessage={props.renderMessage}
            />
          )
        );
      })}
    </div>
  );
}, isSameBlock);
