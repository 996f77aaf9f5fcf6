/*
 * Carries out what a person does to a message that is already in the chat: sending a failed one
 * again, deleting it, or editing a text. Outcomes come back as values for the caller to show. A
 * resend first takes the message's ID in a shared in-flight set, then either runs the kept rebuild
 * of a placeholder or checks the stored copy before it sends. An edit first needs the server's
 * number of the message, and changes the message store only once the server has accepted it.
 */
import { editMessageOnServer } from '@/api/messageApi';
import { createTurns } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { isLocalFailedID, setLocalFailedRebuild, takeLocalFailedRebuild } from '@/messages/localFailed';
import { updateStoredMessage } from '@/messages/useMessageStore';
import type { SendTarget } from './buildMessages';
import { messageDeletePath } from './deleteMessages';
import { createInflightSet } from './idempotency';
import { resolveMessageSeq } from './resolveMessageSeq';
import { findLocalMessage, isBeingSent, noteSendingStart, type SendOutcome, sendPrepared } from './sendPrepared';

/** Marks a text as edited, for everybody who reads it. */
const EDITED_EX = JSON.stringify({ edited: true });

const beingResent = createInflightSet();
export const isBeingResent = beingResent.has;

async function rebuildPlaceholder(clientMsgID: string): Promise<SendOutcome> {
  // Taken out while it runs and put back if it fails, so that the next tap can try again. Without
  // one the placeholder just stays failed.
  const rebuild = takeLocalFailedRebuild(clientMsgID);
  if (!rebuild) return { clientMsgID, status: 'failed' };
  noteSendingStart(clientMsgID);
  updateStoredMessage({ clientMsgID, status: MESSAGE_STATUS.sending });
  try {
    await rebuild();
    return { clientMsgID, status: 'pending' };
  } catch (error) {
    setLocalFailedRebuild(clientMsgID, rebuild);
    updateStoredMessage({ clientMsgID, status: MESSAGE_STATUS.failed });
    diagLog(`messages: text could still not be built ${describeError(error)}`, 'warn');
    return { clientMsgID, status: 'failed' };
  }
}

/** A message that failed at once has never been addressed. */
function addressOf({ recvID, groupID }: ImMessage, target: SendTarget): SendTarget {
  // A group wins over a receiver; when the message names neither, the target of the open chat is
  // used.
  const { conversationID } = target;
  if (groupID) return { conversationID, groupID };
  return recvID ? { conversationID, userID: recvID } : target;
}

async function resend(target: SendTarget, message: ImMessage): Promise<SendOutcome> {
  const { clientMsgID } = message;
  if (isLocalFailedID(clientMsgID)) return rebuildPlaceholder(clientMsgID);
  if (isBeingSent(clientMsgID)) return { clientMsgID, status: 'pending' };
  // The copy on screen may be out of date, so the stored status wins where there is one. A copy
  // that is neither sending nor failed counts as sent: the store takes it over and nothing goes
  // out twice.
  const stored = await findLocalMessage(target.conversationID, clientMsgID);
  const status = stored?.status ?? message.status;
  if (stored && status !== MESSAGE_STATUS.sending && status !== MESSAGE_STATUS.failed) {
    updateStoredMessage(stored);
    return { clientMsgID, status: 'sent' };
  }
  noteSendingStart(clientMsgID);
  updateStoredMessage({ ...message, status: MESSAGE_STATUS.sending });
  // A message already stored as sending is only shown as such again; handing it over once more
  // could deliver it twice.
  return status === MESSAGE_STATUS.sending
    ? { clientMsgID, status: 'pending' }
    : sendPrepared(addressOf(message, target), { ...message, status: MESSAGE_STATUS.sending });
}

/** Sends a failed message again, once however often it is tapped. Never fails: the outcome tells. */
export async function resendChatMessage(target: SendTarget, message: ImMessage): Promise<SendOutcome> {
  const { clientMsgID } = message;
  // Taken before the first await, so of two quick taps only one gets through; the other is told
  // "pending".
  if (!beingResent.begin(clientMsgID)) return { clientMsgID, status: 'pending' };
  try {
    return await resend(target, message);
  } finally {
    // Runs after a failure too; otherwise the message could not be sent again.
    beingResent.end(clientMsgID);
  }
}

export async function deleteFailedMessage(conversationID: string, message: ImMessage): Promise<'deleted' | 'failed'> {
  try {
    return (await messageDeletePath(conversationID, [message])) === 'done' ? 'deleted' : 'failed';
  } catch (error) {
    diagLog(`messages: 删除失败消息出错 ${describeError(error)}`, 'warn');
    return 'failed';
  }
}

/** `notEditable`: the server has no copy; `syncing`: it has not numbered the message yet. */
export type EditResult = { ok: true } | { ok: false; reason: 'empty' | 'notEditable' | 'syncing' | 'server' };

const inTurn = createTurns();

export async function editChatMessage(conversationID: string, message: ImMessage, text: string): Promise<EditResult> {
  const content = text.trim();
  if (!content) return { ok: false, reason: 'empty' };
  // Can take up to about a minute for a message that is still being sent, as its number is polled
  // for.
  const found = await resolveMessageSeq(conversationID, message);
  if (found.status === 'none') return { ok: false, reason: 'notEditable' };
  if (found.status === 'syncing') return { ok: false, reason: 'syncing' };
  const { seq } = found;
  try {
    await inTurn(message.clientMsgID, content, () => editMessageOnServer(conversationID, seq, content));
  } catch (error) {
    diagLog(`messages: 编辑失败 ${describeError(error)}`, 'warn');
    return { ok: false, reason: 'server' };
  }
  // Stores the trimmed text, just as the server got it, and replaces the whole `ex` with the
  // edited mark.
  updateStoredMessage({ clientMsgID: message.clientMsgID, seq, textElem: { content }, ex: EDITED_EX });
  return { ok: true };
}
