/*
 * Draws one chat of the list and offers the same actions by swipe and by long press. The
 * conversation record goes through `useConversationRow` into a model, and that model feeds the
 * texts, the mark at the end of the row and the labels of the actions. The swipe buttons and the
 * menu take their actions from one builder, so a label and what it does agree in both places. A
 * plain tap opens the chat.
 */
import { Bell, BellOff, Bookmark, Mail, MailCheck, Pin, PinOff, Trash2 } from 'lucide-react';
import { memo } from 'react';
import {
  confirmDeleteConversation,
  reportConversationActionFailure,
  toggleConversationMute,
  togglePinConversation,
  toggleReadState,
} from '@/conversations/conversationActions';
import { openChat } from '@/conversations/openChat';
import { tMobile } from '@/i18n/i18n';
import type { ImConversation } from '@/im/types';
import { Avatar } from '@/ui/Avatar';
import { showActionSheet } from '@/ui/feedback';
import { ListRow } from '@/ui/ListRow';
import { SwipeRow } from '@/ui/SwipeRow';
import { UnreadBadge } from '@/ui/UnreadBadge';
import { UnreadDot } from '@/ui/UnreadDot';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import { type ConversationRowModel, useConversationRow } from './useConversationRow';

/** What can be done with a chat from its row. */
function rowActions(conversation: ImConversation, { unread, muted, pinned }: ConversationRowModel) {
  // Nobody waits for these promises, so a rejection is handed to the reporter here instead of
  // ending as an unhandled one.
  const run = (action: Promise<void>) => void action.catch(reportConversationActionFailure);
  return {
    pin: {
      label: tMobile(pinned ? 'cancelTop' : 'top'),
      icon: pinned ? <PinOff className="vq-icon" /> : <Pin className="vq-icon" />,
      // The wanted state is passed along, taken from the model the row was drawn with: a pinned
      // chat shows `cancelTop` and calls with `false`.
      run: () => run(togglePinConversation(conversation, !pinned)),
    },
    mute: {
      label: tMobile(muted ? 'uirUnmute' : 'messageNotDisturb'),
      icon: muted ? <Bell className="vq-icon" /> : <BellOff className="vq-icon" />,
      // Unlike pinning, this passes no wanted state: `muted` from the model decides the label and
      // icon, not the call.
      run: () => run(toggleConversationMute(conversation)),
    },
    read: {
      label: tMobile(unread > 0 ? 'uirMarkAsRead' : 'uirMarkAsUnread'),
      icon: unread > 0 ? <MailCheck className="vq-icon" /> : <Mail className="vq-icon" />,
      // The label follows the count in the model: with 3 unread it offers to mark as read, with 0
      // to mark as unread.
      run: () => run(toggleReadState(conversation)),
    },
    remove: {
      icon: <Trash2 className="vq-icon" />,
      // This entry has no label because its two users word it differently: the swipe button says
      // `delete`, the menu `uirDeleteConversation`.
      run: () => void confirmDeleteConversation(conversation, tMobile('uirConversationDeleted')),
    },
  };
}

/**
 * The menu is built from the row as it was last drawn, so its labels match what the person saw
 * when holding it.
 */
function showRowMenu(conversation: ImConversation, row: ConversationRowModel): void {
  const { pin, mute, read, remove } = rowActions(conversation, row);
  // The saved chat gets no mute entry. Deleting is added below for both cases, apart from the
  // others, because it is marked as dangerous.
  const shown = row.kind === 'saved' ? [pin, read] : [pin, mute, read];
  showActionSheet({
    title: row.title,
    items: [
      ...shown.map(({ label, icon, run }) => ({ label, icon, onSelect: run })),
      { label: tMobile('uirDeleteConversation'), icon: remove.icon, danger: true, onSelect: remove.run },
    ],
  });
}

/**
 * Unread messages win over a failed one: failed with 2 unread shows the count, failed with 0 shows
 * the "!". The "!" also takes the place of the mute bell.
 */
function RowMark({ unread, muted, failed }: ConversationRowModel) {
  const label = tMobile('uirTabUnreadSemantics', { v1: unread });
  if (failed && unread === 0) {
    return (
      <span className="vq-badge" data-vq-role="row-failed" role="img" aria-label={tMobile('sendFailed')}>
        !
      </span>
    );
  }
  // The row draws this mark only when it is muted, failed or unread, and the failed case without
  // unread has returned above, so the count is over 0 here. A muted chat gets a dot without a
  // number, and the count stays in its spoken label.
  if (!muted) return <UnreadBadge count={unread} label={label} />;
  return (
    <>
      <BellOff className="vq-icon vq-icon--xs vq-icon--mute" role="img" aria-label={tMobile('messageNotDisturb')} />
      {unread > 0 && <UnreadDot muted label={label} />}
    </>
  );
}

/** One chat of the list: swipe it or hold it for what can be done with it. */
export const ConversationRow = memo(function ConversationRow({ conversation }: { conversation: ImConversation }) {
  // `memo` compares the conversation by identity, so an unchanged record skips the redraw when the
  // list scrolls. Changes from the stores still arrive, because the hook subscribes inside the
  // row.
  const row = useConversationRow(conversation);
  const { kind, title, tag, preview, avatar, unread, failed, muted, pinned } = row;
  const { pin, read, remove } = rowActions(conversation, row);
  return (
    <SwipeRow
      rowKey={conversation.conversationID}
      actions={[
        { key: 'pin', label: pin.label, icon: pin.icon, onPress: pin.run },
        { key: 'read', label: read.label, icon: read.icon, tone: 'brand', onPress: read.run },
        { key: 'delete', label: tMobile('delete'), icon: remove.icon, tone: 'danger', onPress: remove.run },
      ]}
    >
      <div data-vq-role="conversation-row" data-conversation-id={conversation.conversationID}>
        <ListRow
          size="lg"
          testId="conversation-row"
          pinned={pinned}
          leading={
            <Avatar
              {...avatar}
              size="lg"
              icon={kind === 'saved' ? <Bookmark className="vq-icon" /> : undefined}
              logo={kind === 'official'}
              online={row.online}
              ring={pinned ? 'pinned' : 'page'}
            />
          }
          title={title}
          titleEmphasis={unread > 0}
          titleAdornment={row.verified && <VerifiedBadge />}
          meta={row.time}
          subtitle={
            <>
              {tag && (
                <span className="vq-tag" data-tone={tag.kind === 'draft' ? 'draft' : undefined}>
                  {tag.text}
                </span>
              )}{' '}
              {/* Alone in its element: the browser's translation takes any other text out of React's hands. */}
              <span>{preview}</span>
            </>
          }
          trailing={(muted || failed || unread > 0) && <RowMark {...row} />}
          onClick={() => openChat(conversation)}
          onLongPress={() => showRowMenu(conversation, row)}
        />
      </div>
    </SwipeRow>
  );
});
