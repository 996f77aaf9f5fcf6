import { groupNameFromDismissNotice, isDeletedUserName } from '@/format/names';
import { formatListDay } from '@/format/time';
import { t } from '@/i18n/i18n';
import { latestMessageOf } from '@/im/latestMessage';
import { type ImConversation, type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { type ChatKind, chatKindOf } from '@/messages/chatKind';
import { messageTypeEntryOf } from '@/messages/registry';
import { senderDisplayName } from '@/messages/senderName';
import { renderMessagePreview, summaryContext, whoSeparator } from '@/messages/summary';
import type { SummaryContext } from '@/messages/summaryDescriptor';
import { type DraftTag, draftTagOf } from '@/store/draftText';
import { groupNameCache } from '@/store/groupNameCache';
import { selfUserID } from '@/store/useUserStore';
import { trimmedDraftTextOf } from './draftSaver';

export const conversationKind = (conversation: ImConversation | undefined): ChatKind =>
  chatKindOf(conversation, selfUserID());
const isGroupConversation = (conversation: ImConversation): boolean => conversationKind(conversation) === 'group';

export const isConversationMuted = ({ recvMsgOpt }: Pick<ImConversation, 'recvMsgOpt'>): boolean => Boolean(recvMsgOpt);

/** The name of a chat by its record; `isDeletedAccount` is what the record itself may not know yet. */
export function resolveConversationTitle(
  conversation: ImConversation,
  selfUserID: string,
  isDeletedAccount = false,
): string {
  const { showName = '', groupID, latestMsg } = conversation;
  switch (chatKindOf(conversation, selfUserID)) {
    case 'official':
      return t('placeholder.officialAccountName');
    case 'saved':
      return t('placeholder.savedMessages');
    case 'single':
      if (isDeletedAccount || isDeletedUserName(showName)) return t('chatGone.deletedAccountName');
      return showName.trim() || t('placeholder.unknownUser');
    case 'group':
      return (
        showName.trim() ||
        groupNameCache.lookup(groupID) ||
        groupNameFromDismissNotice(latestMsg) ||
        t('placeholder.groupChat')
      );
  }
}

export const conversationTitle = (conversation: ImConversation): string =>
  resolveConversationTitle(conversation, selfUserID());

/** One message as the line under a chat's name; '' for one that no list shows. */
export function conversationPreviewText(
  message: ImMessage,
  options: { isGroup: boolean; selfUserID: string; senderName: () => string },
  context: SummaryContext,
): string {
  const { bubble, hiddenWhen } = messageTypeEntryOf(message);
  if (bubble === 'none' || hiddenWhen?.(message)) return '';
  const summary = renderMessagePreview(message, context);
  const isOwn = Boolean(message.sendID) && message.sendID === options.selfUserID;
  if (!options.isGroup || isOwn || bubble === 'systemTip' || bubble === 'localHint') return summary;
  return options.senderName() + whoSeparator(context.locale) + summary;
}

/** Being called is told before the words of others only. */
export function conversationTag(conversation: ImConversation): DraftTag | undefined {
  const { conversationID, groupAtType } = conversation;
  const isCalled = Boolean(groupAtType) && latestMessageOf(conversation)?.sendID !== selfUserID();
  return draftTagOf({ groupAtType: isCalled ? groupAtType : 0, draftText: trimmedDraftTextOf(conversationID) });
}

/** The line under a chat's name: its draft where the tag before it says so, else its latest message. */
export function conversationPreview(conversation: ImConversation): string {
  const { conversationID, latestMsg } = conversation;
  if (conversationTag(conversation) === 'draft') return trimmedDraftTextOf(conversationID);
  if (!latestMsg) return '';
  const message = latestMessageOf(conversation);
  if (!message) return t('messageDescription.catchMessage');
  const senderName = () => senderDisplayName(message);
  const options = { isGroup: isGroupConversation(conversation), selfUserID: selfUserID(), senderName };
  return conversationPreviewText(message, options, summaryContext());
}

/** The chat ends with a message that this device could not send. */
export const endsUnsent = (conversation: Pick<ImConversation, 'latestMsg'>): boolean =>
  latestMessageOf(conversation)?.status === MESSAGE_STATUS.failed;

export const conversationTimeText = ({ latestMsgSendTime }: ImConversation): string => formatListDay(latestMsgSendTime);
