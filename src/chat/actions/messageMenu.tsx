import { RotateCw, Trash2 } from 'lucide-react';
import type { SendTarget } from '@/conversations/buildMessages';
import { deleteFailedMessage, resendChatMessage } from '@/conversations/messageChanges';
import { failedAsTooLarge } from '@/conversations/sendPrepared';
import { t, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showMenuGrid, showToast } from '@/ui/feedback';

/** Says why a message was not sent, and offers to send it again or to drop it. */
export async function openFailedMessageMenu(target: SendTarget, message: ImMessage, opener?: Element): Promise<void> {
  const choice = await showMenuGrid({
    preview: tMobile(failedAsTooLarge(message.clientMsgID) ? 'imageSend.failedTooLarge' : 'sendFailed'),
    items: [
      { id: 'resend', label: tMobile('uirChatResend'), icon: <RotateCw className="vq-icon" /> },
      { id: 'delete', label: tMobile('delete'), icon: <Trash2 className="vq-icon" />, danger: true },
    ],
    opener,
  });
  if (choice === 'resend') await resendChatMessage(target, message);
  if (choice === 'delete' && (await deleteFailedMessage(target.conversationID, message)) === 'failed') {
    showToast(t('toast.messageDeleteFailed'), 'error');
  }
}
