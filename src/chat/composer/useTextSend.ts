import { messageTextOf } from '@/chat/bubbles/RichText';
import type { SendTarget } from '@/conversations/buildMessages';
import { addMentions, forgetMentions, mentionsOf } from '@/conversations/draftContext';
import { type EditResult, editChatMessage } from '@/conversations/messageChanges';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { reportTyping } from '@/conversations/typing';
import { t, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showToast } from '@/ui/feedback';
import { confirmReplacing } from '@/ui/useTextEdit';
import { finishEdit, isEditOvertaken, keepEdit } from './unfinishedEdits';
import type { useComposerDraft } from './useComposerDraft';

function showEditResult(result: EditResult): void {
  if (result.ok) showToast(t('composer.editSuccess'), 'success');
  else if (result.reason === 'notEditable') showToast(t('composer.notEditable'), 'error');
  else if (result.reason === 'syncing') showToast(tMobile('chat.retryLater'), 'error');
  else showToast(t('composer.editFailed'), 'error');
}

interface TextSendOptions {
  target: SendTarget;
  draft: ReturnType<typeof useComposerDraft>;
  replyTo?: ImMessage;
  onCancelReply: () => void;
  editing?: ImMessage;
  onCancelEdit: () => void;
  onSent: () => void;
}

/** What the send button does with the text: a message of its own, an answer, or the new text of the edited one. */
export function useTextSend(options: TextSendOptions): (content: string) => Promise<void> {
  const { target, draft, replyTo, onCancelReply, editing, onCancelEdit, onSent } = options;
  const { conversationID } = target;

  const sendEdit = async (message: ImMessage, content: string) => {
    const isChanged = keepEdit(message, content);
    if (isEditOvertaken(message) && !(await confirmReplacing(messageTextOf(message)))) {
      draft.resumeEdit();
      return;
    }
    onCancelEdit();
    if (!isChanged) return;
    const result = await editChatMessage(conversationID, message, content);
    if (result.ok) finishEdit(message);
    showEditResult(result);
  };
  const sendText = async (content: string) => {
    onCancelReply();
    const atUsers = mentionsOf(conversationID);
    forgetMentions(conversationID);
    const sending = sendChatMessage(target, { kind: 'text', text: content, atUsers, quote: replyTo });
    // Kept as a sent text from here on: were the draft still there, it could be sent twice.
    draft.clearSent();
    const result = await sending;
    if (!result.ok) {
      draft.giveBack(content);
      addMentions(conversationID, atUsers);
      showToast(tMobile('chat.sendFailed'), 'error');
    }
    onSent();
    reportTyping(conversationID, false);
  };
  return (content) => (editing ? sendEdit(editing, content) : sendText(content));
}
