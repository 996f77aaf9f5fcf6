import { readErrCode } from '@/api/errorText';
import { deleteMessagesOnServer } from '@/api/messageApi';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { IMSDK } from '@/im/imsdk';
import type { ImMessage } from '@/im/types';
import { forgetLocalFailedPlaceholder, isLocalFailedID, takeLocalFailedRebuild } from '@/messages/localFailed';
import { countMessages } from '@/messages/messageMedia';
import { removeStoredMessage } from '@/messages/useMessageStore';
import { showConfirm, showToast } from '@/ui/feedback';
import { resolveMessageSeq } from './resolveMessageSeq';
import { noteDeletedMedia } from './unstoredMedia';
import { forgetDeletedText } from './unstoredTexts';

/** What the core has not stored waits in other places to be sent, by this page or by the next one. */
function dropUnsent(clientMsgID: string): void {
  forgetLocalFailedPlaceholder(clientMsgID);
  takeLocalFailedRebuild(clientMsgID);
  forgetDeletedText(clientMsgID);
  noteDeletedMedia(clientMsgID);
}

/** Deletes by the server's numbers, and locally what never reached it. Fails as the server or the core fails. */
export async function messageDeletePath(
  conversationID: string,
  messages: readonly ImMessage[],
  forEveryone?: boolean,
): Promise<'done' | 'syncing'> {
  const seqs: number[] = [];
  const localOnly: ImMessage[] = [];
  for (const message of messages) {
    // The core has never heard of it. What a peer has sent under such an ID has a number.
    if (message.seq === 0 && isLocalFailedID(message.clientMsgID)) continue;
    const result = await resolveMessageSeq(conversationID, message);
    if (result.status === 'syncing') return 'syncing';
    if (result.status === 'ok') seqs.push(result.seq);
    else localOnly.push(message);
  }
  if (seqs.length > 0) await deleteMessagesOnServer(conversationID, seqs, forEveryone);
  for (const { clientMsgID } of localOnly) await IMSDK.deleteMessage({ conversationID, clientMsgID });
  for (const { clientMsgID } of messages) {
    dropUnsent(clientMsgID);
    removeStoredMessage(clientMsgID);
  }
  return 'done';
}

const NOT_ALLOWED = 1002;

const CONFIRM_KEYS = {
  own: { one: 'uirChatDeleteDesc', several: 'uirChatDeleteDescPlural' },
  both: { one: 'uirChatDeleteBothDesc', several: 'uirChatDeleteBothDescPlural' },
} as const;

/** Asks, deletes and tells how it went; true when the messages are gone. */
export async function deleteMessagesWithConfirm(
  conversationID: string,
  messages: readonly ImMessage[],
  forEveryone: boolean,
): Promise<boolean> {
  if (messages.length === 0) return false;
  const count = countMessages(messages);
  const isOne = count === 1;
  const contentKeys = CONFIRM_KEYS[forEveryone ? 'both' : 'own'];
  const isConfirmed = await showConfirm({
    title: isOne ? tMobile('uirChatDeleteTitle') : tMobile('uirChatDeleteTitlePlural', { v1: count }),
    content: tMobile(isOne ? contentKeys.one : contentKeys.several),
    okText: tMobile('delete'),
    danger: true,
  });
  if (!isConfirmed) return false;
  try {
    const outcome = await messageDeletePath(conversationID, messages, forEveryone);
    if (outcome === 'done') showToast(tMobile('uirChatMessageDeleted'), 'success');
    else showToast(tMobile('messageSeqSyncing'), 'error');
    return outcome === 'done';
  } catch (error) {
    // the right is gone, or the two have parted: one's own copy can still be deleted
    if (forEveryone && readErrCode(error) === NOT_ALLOWED) {
      return deleteMessagesWithConfirm(conversationID, messages, false);
    }
    diagLog(`messages: 删除失败 ${describeError(error)}`, 'warn');
    showToast(tMobile('uirChatDeleteFailed'), 'error');
    return false;
  }
}
