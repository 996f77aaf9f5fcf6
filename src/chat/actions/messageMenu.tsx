import { RotateCw, Trash2 } from 'lucide-react';
import type { SendTarget } from '@/conversations/buildMessages';
import { deleteFailedMessage, resendChatMessage } from '@/conversations/messageChanges';
import { failedAsTooLarge } from '@/conversations/sendPrepared';
import { t, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showMenuGrid, showToast } from '@/ui/feedback';

/** Says why a message was not sent, and offers to send it again or to drop it; several when they belong together. */
export async function openFailedMessageMenu(
  target: SendTarget,
  messages: readonly ImMessage[],
  opener?: Element,
): Promise<void> {
  const isTooLarge = messages.some(({ clientMsgID }) => failedAsTooLarge(clientMsgID));
  const choice = await showMenuGrid({
    preview: tMobile(isTooLarge ? 'imageSend.failedTooLarge' : 'sendFailed'),
    items: [
      { id: 'resend', label: tMobile('uirChatResend'), icon: <RotateCw className="vq-icon" /> },
      { id: 'delete', label: tMobile('delete'), icon: <Trash2 className="vq-icon" />, danger: true },
    ],
    opener,
  });
  // One after the other: they keep their order.
  if (choice === 'resend') for (const message of messages) await resendChatMessage(target, message);
  if (choice !== 'delete') return;
  const outcomes = [];
  for (const message of messages) outcomes.push(await deleteFailedMessage(target.conversationID, message));
  if (outcomes.includes('failed')) showToast(t('toast.messageDeleteFailed'), 'error');
}
