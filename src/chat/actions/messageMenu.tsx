import {
  Bookmark,
  Copy,
  Download,
  Forward,
  Heart,
  ListChecks,
  type LucideIcon,
  Pencil,
  Pin,
  PinOff,
  Reply,
  RotateCw,
  Send,
  Trash2,
} from 'lucide-react';
import { saveToAlbumWithToast } from '@/chat/bubbles/saveMessageMedia';
import { addStickerFromMessage } from '@/chat/stickers/favorites';
import type { SendTarget } from '@/conversations/buildMessages';
import { deleteMessagesWithConfirm } from '@/conversations/deleteMessages';
import { deleteFailedMessage, resendChatMessage } from '@/conversations/messageChanges';
import { failedAsTooLarge, failureTextOf, isRefusedFile } from '@/conversations/sendPrepared';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { t, tMobile } from '@/i18n/i18n';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { senderDisplayName } from '@/messages/senderName';
import { renderMessageSummary, summaryContext } from '@/messages/summary';
import { selfUserID } from '@/store/useUserStore';
import { copyWithToast } from '@/ui/copyWithToast';
import { showMenuGrid, showToast } from '@/ui/feedback';
import { collectWithToast, forwardWithPicker } from './forward';
import {
  canUnpin,
  copyTextOf,
  isMenuMediaExpired,
  type MessageAction,
  type MessageMenuInput,
  messageMenuActions,
} from './messageRules';
import { type PinnedMessage, pinWithDialog, unpinWithToast } from './pins';

interface MenuItem {
  labelKey: string;
  Icon: LucideIcon;
  danger?: boolean;
}

const MESSAGE_MENU_ITEMS: Record<MessageAction, MenuItem> = {
  copy: { labelKey: 'copyMessage', Icon: Copy },
  reply: { labelKey: 'uirChatMenuReply', Icon: Reply },
  forward: { labelKey: 'uirChatMenuForward', Icon: Forward },
  collect: { labelKey: 'collectMessage', Icon: Bookmark },
  addToStickers: { labelKey: 'addToStickers', Icon: Heart },
  pin: { labelKey: 'pinMessage', Icon: Pin },
  unpin: { labelKey: 'unpinMessage', Icon: PinOff },
  save: { labelKey: 'uirChatMenuSave', Icon: Download },
  select: { labelKey: 'uirChatMenuSelect', Icon: ListChecks },
  edit: { labelKey: 'editMessage', Icon: Pencil },
  silentForward: { labelKey: 'silentForward', Icon: Send },
  delete: { labelKey: 'delete', Icon: Trash2, danger: true },
  deleteBoth: { labelKey: 'uirChatMenuDeleteBoth', Icon: Trash2, danger: true },
};

export interface MessageMenuContext {
  subject: ChatSubject;
  /** the signed-in user is an operator */
  privileged: boolean;
  /** and owner or admin of the chat's group */
  groupManager: boolean;
  pins: readonly PinnedMessage[];
  onReply: (message: ImMessage) => void;
  onEdit: (message: ImMessage) => void;
  onSelect: (messages: readonly ImMessage[]) => void;
}

/** A non-empty list: several pictures that were sent together and share a bubble. */
type PressedMessages = readonly [ImMessage, ...ImMessage[]];

function previewOf(message: ImMessage, isSelf: boolean): string {
  const summary = renderMessageSummary(message, summaryContext());
  return isSelf ? summary : `${senderDisplayName(message)} · ${summary}`;
}

/** Says how it went once for all of them. */
async function addToStickers(conversationID: string, messages: PressedMessages): Promise<void> {
  const results = [];
  for (const message of messages) results.push(await addStickerFromMessage(conversationID, message));
  const told = results.find(({ ok }) => !ok) ?? results[0];
  if (told) showToast(told.text, told.ok ? 'success' : 'error');
}

function runAction(action: MessageAction, context: MessageMenuContext, messages: PressedMessages): unknown {
  const { subject, privileged, pins, onReply, onEdit, onSelect } = context;
  const { conversationID } = subject;
  const [message] = messages;
  switch (action) {
    case 'copy':
      return copyWithToast(copyTextOf(message, privileged), 'uirChatCopied');
    case 'reply':
      return onReply(message);
    case 'forward':
      return forwardWithPicker(messages);
    case 'collect':
      return collectWithToast(messages);
    case 'addToStickers':
      return addToStickers(conversationID, messages);
    case 'pin':
      return pinWithDialog(subject, message, pins);
    case 'unpin':
      return unpinWithToast(conversationID, message.clientMsgID);
    case 'save':
      return saveToAlbumWithToast(messages);
    case 'select':
      return onSelect(messages);
    case 'edit':
      return onEdit(message);
    case 'silentForward':
      return forwardWithPicker(messages, { silent: true });
    case 'delete':
    case 'deleteBoth':
      return deleteMessagesWithConfirm(conversationID, messages, action === 'deleteBoth');
  }
}

/** The server refuses some, and an answer needs a field to write it in. */
function leadsSomewhere(action: MessageAction, { subject, groupManager }: MessageMenuContext): boolean {
  if (action === 'unpin') return canUnpin(subject.kind, groupManager);
  return !subject.composeBlocked || (action !== 'reply' && action !== 'edit');
}

/** Offers what can be done with a message and does what is chosen. */
export async function openMessageMenu(
  context: MessageMenuContext,
  messages: PressedMessages,
  bubble: HTMLElement,
  surface?: MessageMenuInput['surface'],
): Promise<void> {
  const [message] = messages;
  const { subject, privileged, groupManager, pins } = context;
  const isSelf = message.sendID === selfUserID();
  const actions = messageMenuActions({
    msg: message,
    kind: subject.kind,
    isSelf,
    isPersisted: message.status === MESSAGE_STATUS.sent,
    isPinned: pins.some(({ messageID }) => messageID === message.clientMsgID),
    caps: { privileged, groupManager },
    surface,
    mediaExpired: isMenuMediaExpired(message),
  }).filter((action) => leadsSomewhere(action, context));
  if (actions.length === 0) return;

  // Set on the element itself: drawing the list anew would hold up the menu.
  bubble.dataset.pressed = 'true';
  const chosen = await showMenuGrid({
    preview: previewOf(message, isSelf),
    items: actions.map((action) => {
      const { labelKey, Icon, danger } = MESSAGE_MENU_ITEMS[action];
      return { id: action, label: tMobile(labelKey), icon: <Icon className="vq-icon" />, danger };
    }),
    opener: bubble,
  });
  delete bubble.dataset.pressed;
  const action = actions.find((offered) => offered === chosen);
  if (action) await runAction(action, context, messages);
}

/**
 * Says why a message was not sent, and offers to send it again or to drop it; several when they belong together. Gives
 * whether any of them is sent now.
 */
export async function openFailedMessageMenu(
  target: SendTarget,
  messages: readonly ImMessage[],
  opener?: Element,
): Promise<boolean> {
  const isTooLarge = messages.some(({ clientMsgID }) => failedAsTooLarge(clientMsgID));
  const [reason] = messages.flatMap(({ clientMsgID }) => failureTextOf(clientMsgID) ?? []);
  const resend = { id: 'resend', label: tMobile('uirChatResend'), icon: <RotateCw className="vq-icon" /> };
  const isHopeless = messages.every((message) => isMenuMediaExpired(message) || isRefusedFile(message.clientMsgID));
  const choice = await showMenuGrid({
    preview: isTooLarge ? tMobile('imageSend.failedTooLarge') : (reason ?? tMobile('sendFailed')),
    items: [
      ...(isHopeless ? [] : [resend]),
      { id: 'delete', label: tMobile('delete'), icon: <Trash2 className="vq-icon" />, danger: true },
    ],
    opener,
  });
  if (choice === 'resend') {
    const outcomes = await Promise.all(messages.map((message) => resendChatMessage(target, message)));
    return outcomes.some(({ status }) => status === 'sent');
  }
  if (choice !== 'delete') return false;
  const outcomes = [];
  for (const message of messages) outcomes.push(await deleteFailedMessage(target.conversationID, message));
  if (outcomes.includes('failed')) showToast(t('toast.messageDeleteFailed'), 'error');
  return false;
}
