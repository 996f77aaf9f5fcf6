import { readErrCode } from '@/api/errorText';
import { silentForward } from '@/api/messageApi';
import { isEditedMessage } from '@/chat/bubbles/RichText';
import { openPicker, type PickerItem } from '@/components/picker/pickerRegistry';
import { PICKER_TARGET_MAX } from '@/components/picker/pickerRules';
import { echoMessage, sendPrepared } from '@/conversations/sendPrepared';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { t, tMobile } from '@/i18n/i18n';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import { IMSDK } from '@/im/imsdk';
import { type ImMessage, MERGED_MESSAGES_MAX } from '@/im/types';
import { collectedOriginalOf } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { isMediaOnDevice } from '@/messages/mediaExpiry';
import {
  countMessages,
  imageGroupIDOf,
  newImageGroupID,
  withImageGroupID,
  withoutImageGroup,
} from '@/messages/messageMedia';
import { renderMessagePreview, renderMessageSummary, summaryContext } from '@/messages/summary';
import { asListedNow } from '@/messages/useMessageStore';
import { withWholeHistory } from '@/messages/wholeHistory';
import { publicNameOf } from '@/store/displayNames';
import { findConversation } from '@/store/useConversationStore';
import { selfUserID } from '@/store/useUserStore';
import { showToast } from '@/ui/feedback';
import { isMenuMediaExpired, isMoneyOrInviteMessage } from './messageRules';

type ForwardTarget = { userID: string; groupID?: undefined } | { groupID: string; userID?: undefined };

interface ForwardOptions {
  /** as one message that holds them all */
  merge?: boolean;
  /** as a new voice message of one's own, without a trace of where it came from */
  silent?: boolean;
}

interface ForwardOutcome {
  /** how many targets received everything */
  sent: number;
  failed: ForwardTarget[];
  /** messages left out because their file is gone */
  skippedExpired: number;
  toast: 'sent' | 'partial' | 'failed' | 'tooLarge' | 'allExpired' | 'none';
}

/** What the server answers to a message that holds too much. */
const TOO_LARGE = 1409;

const bySendTime = (messages: readonly ImMessage[]) =>
  [...messages].sort((a, b) => (a.sendTime ?? 0) - (b.sendTime ?? 0));

// Building

/** Others read it. */
const writerOf = ({ sendID, senderNickname }: ImMessage) => publicNameOf({ userID: sendID, nickname: senderNickname });

/** Within another message a file is not uploaded. */
function refuseUnsentFiles(messages: readonly ImMessage[]): void {
  if (messages.some(isMediaOnDevice)) throw { errMsg: 'not uploaded yet' };
}

/** "Chat history with Ann and Ben"; messages of a group are named after it. */
function mergeTitleFor(messages: readonly ImMessage[]): string {
  const groupID = messages[0]?.groupID;
  const group = groupID ? findConversation(groupConversationID(groupID)) : undefined;
  if (group) return t('placeholder.mergeTitleGroup', { name: group.showName });
  const [first, second, ...others] = new Set(messages.map(writerOf));
  if (!first || others.length > 0) return t('placeholder.messageHistory');
  return second
    ? t('placeholder.mergeTitlePair', { first, second })
    : t('placeholder.mergeTitleSingle', { name: first });
}

async function buildMerged(messages: ImMessage[]): Promise<ImMessage> {
  if (messages.length > MERGED_MESSAGES_MAX) throw { errCode: TOO_LARGE, errMsg: 'too many messages' };
  refuseUnsentFiles(messages);
  const messageList = await Promise.all(messages.map(withWholeHistory));
  const context = { ...summaryContext(), nameOf: publicNameOf };
  const summaryList = messageList.map((message) => `${writerOf(message)}: ${renderMessagePreview(message, context)}`);
  return (await IMSDK.createMergerMessage({ messageList, title: mergeTitleFor(messageList), summaryList })).data;
}

async function buildCollected(message: ImMessage): Promise<ImMessage> {
  refuseUnsentFiles([message]);
  const originalMsg = await withWholeHistory(message);
  const data = JSON.stringify({ customType: CUSTOM_MESSAGE_TYPE.Collected, originalMsg });
  const description = t('messageDescription.collectedMessage');
  return (await IMSDK.createCustomMessage({ data, extension: '', description })).data;
}

// Forwarding

/** How many messages may wait for the server's answer: what waits too long counts as failed. */
const UNANSWERED_MAX = 200;

/** The chat that it goes to may be the open one. */
async function sendTo(target: ForwardTarget, message: ImMessage): Promise<void> {
  const { userID, groupID } = target;
  const conversationID = groupID ? groupConversationID(groupID) : pairConversationID(selfUserID(), userID ?? '');
  echoMessage(conversationID, message);
  const { status, errCode } = await sendPrepared({ conversationID, ...target }, message);
  if (status === 'failed') throw { errCode, errMsg: 'not sent' };
}

/**
 * The new ID of each album among the forwarded pictures. A picture that goes alone leaves the album's words behind,
 * which its last one carries.
 */
function renewAlbums(messages: readonly ImMessage[]): ImMessage[] {
  const albums = new Map<string, string>();
  return messages.map((message) => {
    const known = imageGroupIDOf(message);
    const isAlone = messages.every((other) => other === message || imageGroupIDOf(other) !== known);
    if (known && isAlone) return withoutImageGroup(message);
    if (!albums.has(known)) albums.set(known, newImageGroupID());
    return withImageGroupID(message, albums.get(known) ?? '');
  });
}

async function buildCopy(message: ImMessage): Promise<ImMessage> {
  // the copy was never changed
  const original = isEditedMessage(message) ? { ...message, ex: '' } : await withWholeHistory(message);
  return (await IMSDK.createForwardMessage(original)).data;
}

async function silentForwardVoice({ userID, groupID }: ForwardTarget, message: ImMessage): Promise<void> {
  if (!userID || groupID) throw new Error('silent forward: group target');
  if (!message.soundElem) throw new Error('silent forward: not voice');
  const { sourceUrl = '', duration = 0, dataSize = 0, uuid = '' } = message.soundElem;
  await silentForward(userID, message.contentType, { sourceUrl, duration, dataSize, uuid });
}

function toastOf(payload: ImMessage[], skippedExpired: number, sent: number, failed: number): ForwardOutcome['toast'] {
  if (payload.length === 0) return skippedExpired > 0 ? 'allExpired' : 'none';
  if (failed > 0) return sent > 0 ? 'partial' : 'failed';
  return sent > 0 ? 'sent' : 'none';
}

/** Every chat gets the messages in their order. */
export async function forwardMessages(
  messages: readonly ImMessage[],
  targets: readonly ForwardTarget[],
  { merge, silent }: ForwardOptions = {},
): Promise<ForwardOutcome> {
  const originals = bySendTime(messages.map(asListedNow)).map((message) => collectedOriginalOf(message) ?? message);
  const payload = originals.filter((message) => !isMenuMediaExpired(message));
  const skippedExpired = originals.length - payload.length;

  const failed = new Set<ForwardTarget>();
  let isTooLarge = false;
  const noteFailure = (target: ForwardTarget) => (error: unknown) => {
    diagLog(`forward: ${describeError(error)}`, 'warn');
    failed.add(target);
    isTooLarge ||= merge === true && readErrCode(error) === TOO_LARGE;
  };
  if (silent) {
    for (const message of payload) {
      for (const target of targets) await silentForwardVoice(target, message).catch(noteFailure(target));
    }
  } else if (payload.length > 0) {
    const copies = merge
      ? [() => buildMerged(payload)]
      : renewAlbums(payload).map((message) => () => buildCopy(message));
    // None waits for the one before it: what the core does not have yet would go with the page.
    const sends: Promise<void>[] = [];
    for (const build of copies) {
      for (const target of targets) {
        const copy = await build().catch(noteFailure(target));
        if (copy) sends.push(sendTo(target, copy).catch(noteFailure(target)));
        if (sends.length % UNANSWERED_MAX === 0) await Promise.all(sends);
      }
    }
    await Promise.all(sends);
  }
  const sent = payload.length > 0 ? targets.length - failed.size : 0;
  const toast = isTooLarge ? 'tooLarge' : toastOf(payload, skippedExpired, sent, failed.size);
  return { sent, failed: [...failed], skippedExpired, toast };
}

const FORWARD_TOASTS = {
  sent: ['uirForwardSent', 'success'],
  partial: ['chat.forwardPartialFailed', 'error'],
  failed: ['uirForwardFailed', 'error'],
  tooLarge: ['chat.mergeTooLarge', 'error'],
  allExpired: ['uirForwardAllExpired', 'error'],
} as const;

const targetOf = ({ id, kind }: PickerItem): ForwardTarget => (kind === 'group' ? { groupID: id } : { userID: id });

/** What the person is about to send, in one line. */
function digestOf(messages: readonly [ImMessage, ...ImMessage[]], merge: boolean | undefined): string {
  if (merge) return `[${tMobile('uirChatMergeForwardCard')}]`;
  const count = countMessages(messages);
  if (count > 1) return tMobile('uirForwardDigestCount', { v1: count });
  const [message] = messages;
  return renderMessageSummary(collectedOriginalOf(message) ?? message, summaryContext());
}

/** Asks for the chats, forwards and tells how it went; true when at least one chat received the messages. */
export async function forwardWithPicker(
  messages: readonly ImMessage[],
  options: ForwardOptions = {},
): Promise<boolean> {
  const [first, ...others] = messages;
  if (!first) return false;
  if (options.merge && messages.length > MERGED_MESSAGES_MAX) {
    showToast(tMobile('chat.mergeTooLarge'), 'error');
    return false;
  }
  const picked = await openPicker({
    scene: options.silent ? 'silentForward' : 'forward',
    confirmDigest: digestOf([first, ...others], options.merge),
    limit: PICKER_TARGET_MAX,
  });
  if (!picked || picked.length === 0) return false;
  const { sent, toast } = await forwardMessages(messages, picked.map(targetOf), options);
  if (toast !== 'none') {
    const [key, kind] = FORWARD_TOASTS[toast];
    showToast(tMobile(key), kind);
  }
  return sent > 0;
}

// Saving for oneself

type CollectResult = { ok: true } | { ok: false; reason: 'empty' | 'financeOnly' | 'tooLarge' | 'server' };

/** Puts messages into the chat with oneself; money and invitations stay where they are. */
export async function collectMessages(messages: readonly ImMessage[]): Promise<CollectResult> {
  const kept = bySendTime(messages.map(asListedNow).filter((message) => !isMoneyOrInviteMessage(message)));
  const [first] = kept;
  if (!first) return { ok: false, reason: messages.length > 0 ? 'financeOnly' : 'empty' };
  try {
    const single = imageGroupIDOf(first) ? withoutImageGroup(first) : first;
    const message = kept.length === 1 ? await buildCollected(single) : await buildMerged(kept);
    await sendTo({ userID: selfUserID() }, message);
    return { ok: true };
  } catch (error) {
    diagLog(`collect: ${describeError(error)}`, 'warn');
    return { ok: false, reason: readErrCode(error) === TOO_LARGE ? 'tooLarge' : 'server' };
  }
}

export async function collectWithToast(messages: readonly ImMessage[]): Promise<void> {
  const result = await collectMessages(messages);
  if (result.ok) showToast(tMobile('collectSuccess'), 'success');
  else if (result.reason === 'financeOnly') showToast(tMobile('uirFinanceCardNotCollectable'), 'error');
  else if (result.reason === 'tooLarge') showToast(tMobile('chat.mergeTooLarge'), 'error');
  else if (result.reason === 'server') showToast(tMobile('collectFailed'), 'error');
}
