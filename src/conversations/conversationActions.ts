import { toast } from '@/api/toast';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { t, tMobile } from '@/i18n/i18n';
import { IMSDK } from '@/im/imsdk';
import { type ImConversation, RECEIVE_OPTION } from '@/im/types';
import { clearStoredConversation } from '@/messages/useMessageStore';
import { updateConversationNotification } from '@/notifications/conversationNotifications';
import { writeDeletionTombstone } from '@/store/deletionTombstone';
import { forgetUnreadMark, markAsUnread } from '@/store/unreadMarks';
import { findConversation, useConversationStore } from '@/store/useConversationStore';
import { isGroupEnd, useMembershipStore } from '@/store/useMembershipStore';
import { showConfirm, showToast } from '@/ui/feedback';
import { readUnlisted, reloadConversationList } from './conversationList';
import { conversationKind, isConversationMuted } from './conversationTexts';
import { draftTextOf, saveDraft } from './draftSaver';

/* Every action fails with the error of the core; who started it reports that. */

export async function setConversationPinned(conversationID: string, isPinned: boolean): Promise<void> {
  await IMSDK.pinConversation({ conversationID, isPinned });
  await reloadConversationList();
  await readUnlisted(conversationID);
}

export const togglePinConversation = ({ conversationID }: ImConversation, isPinned: boolean): Promise<void> =>
  setConversationPinned(conversationID, isPinned);

export async function setConversationMuted(conversationID: string, muted: boolean): Promise<void> {
  await IMSDK.setConversationRecvMessageOpt({
    conversationID,
    opt: muted ? RECEIVE_OPTION.silently : RECEIVE_OPTION.notify,
  });
  await readUnlisted(conversationID);
}

export const toggleConversationMute = (conversation: ImConversation): Promise<void> =>
  setConversationMuted(conversation.conversationID, !isConversationMuted(conversation));

/** Marking as unread is a mark on this device alone; it stays until the next message or until the chat is read. */
export async function toggleReadState(conversation: ImConversation): Promise<void> {
  const { conversationID, unreadCount } = conversation;
  const { updateConversationList } = useConversationStore.getState();
  if (!unreadCount) {
    markAsUnread(conversation);
    updateConversationList([{ ...conversation, unreadCount: 1 }], 'push');
    return;
  }
  forgetUnreadMark(conversationID);
  const marked = findConversation(conversationID);
  await IMSDK.markConversationMessageAsRead(conversationID);
  // The core has nothing to tell of a chat that was only marked here.
  if (marked && findConversation(conversationID) === marked) {
    updateConversationList([{ ...marked, unreadCount: 0 }], 'push');
  }
  await updateConversationNotification(conversationID);
}

/** Up to the newest message of `conversation`, which is the chat as the person was asked about it. */
export async function clearConversationHistory({ conversationID, maxSeq }: ImConversation): Promise<void> {
  await IMSDK.clearConversationAndDeleteAllMsg(conversationID, undefined, maxSeq);
  clearStoredConversation(conversationID, maxSeq, true);
}

/** The same for the whole chat. It stays when something has come since. */
export async function deleteConversation(conversation: ImConversation): Promise<void> {
  const { conversationID, maxSeq } = conversation;
  await IMSDK.deleteConversationAndDeleteAllMsg(conversationID, undefined, maxSeq);
  // or it would stand in the row again with the next message
  if (draftTextOf(conversationID)) saveDraft(conversationID, '');
  if ((findConversation(conversationID)?.maxSeq ?? 0) > maxSeq) return;
  void writeDeletionTombstone(conversation, {
    setEx: (id, ex) => IMSDK.setConversation({ conversationID: id, ex }),
    onError: (id, error) =>
      diagLog(`deleteConversation: 墓碑写入失败 conv=${id.slice(-6)} ${describeError(error)}`, 'warn'),
  });
  useConversationStore.getState().removeConversationsFromList([conversationID]);
}

const isGoneGroup = ({ groupID }: ImConversation) => isGroupEnd(useMembershipStore.getState().memberships[groupID]);

/** `gone`: a group that the user no longer belongs to, as far as is known when absent. */
export function deleteConversationConfirmTexts(
  conversation: ImConversation,
  { gone = isGoneGroup(conversation) }: { gone?: boolean } = {},
): { title: string; content: string; okText: string } {
  const kind = conversationKind(conversation);
  if (kind === 'saved') {
    return {
      title: t('placeholder.deleteSavedMessagesTitle'),
      content: t('placeholder.deleteSavedMessagesConfirm'),
      okText: t('placeholder.deleteSavedMessagesButton'),
    };
  }
  const contents = {
    group: gone ? tMobile('uirDeleteDeadGroupConversationConfirm') : t('placeholder.deleteGroupConversationConfirm'),
    official: t('placeholder.deleteOfficialConversationConfirm'),
    single: t('placeholder.deleteConversationConfirm'),
  };
  return {
    title: t('placeholder.deleteConversationTitle'),
    content: contents[kind],
    okText: t('placeholder.deleteConversation'),
  };
}

/** A failure shows in the dialog, which stays open. */
export async function confirmDeleteConversation(conversation: ImConversation, successText: string): Promise<void> {
  const isDeleted = await showConfirm({
    ...deleteConversationConfirmTexts(conversation),
    danger: true,
    onConfirm: () => deleteConversation(conversation),
  });
  if (isDeleted) showToast(successText, 'success');
}

export function reportConversationActionFailure(error: unknown): void {
  console.warn('[conversation] action failed', error);
  toast.error(tMobile('operationFailed'));
}
