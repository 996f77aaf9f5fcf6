/*
 * Hands built messages to the IM core and keeps the open chat's copy in step with the result.
 * sendPrepared claims the message ID, notes the start time, runs send and gives the claim back;
 * send turns the core's answer or error into a SendOutcome. The error code of a failure is
 * remembered, so that its text or the kind of refusal can be asked for later. The claims, start
 * times and codes live in module variables and end with the page.
 */
import { NETWORK_TEXT_KEY, readErrCode } from '@/api/errorText';
import { SERVER_ERROR_TEXT_KEYS } from '@/api/serverErrorKeys';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { t, tMobile } from '@/i18n/i18n';
import { emitDraftEvent } from '@/im/appEvents';
import { IMSDK } from '@/im/imsdk';
import { CHAT_CONTENT_TYPES, type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { pushStoredMessage, updateStoredMessage } from '@/messages/useMessageStore';
import { holdReload } from '@/store/reloadHold';
import { selfUserID } from '@/store/useUserStore';
import type { SendTarget } from './buildMessages';
import { createInflightSet } from './idempotency';
import { readStoredMessage } from './readHistory';
import { resolveMessageSeq } from './resolveMessageSeq';

/** `pending`: the core is still sending it. */
export interface SendOutcome {
  clientMsgID: string;
  status: 'sent' | 'pending' | 'failed';
  /**
   * Missing also on a failure, when no code could be read from the error.
   */
  errCode?: number;
}

const ALREADY_SENDING = 10204;
const NO_CONNECTION = 90004;
const TOO_LARGE = 1702;
const REFUSED_FILE = [TOO_LARGE, 1703];
const NOT_FRIENDS = 1303;
const FAILURE_CODES_MAX = 200;
/** Pictures that are on the screen still show their local copy for a moment after the server has theirs. */
const LOCAL_URL_KEPT_MS = 60_000;

/** What the chat itself says about a refusal. */
const PERSON_HINTS: Readonly<Record<number, number>> = {
  1302: CUSTOM_MESSAGE_TYPE.BlockedByFriend,
  [NOT_FRIENDS]: CUSTOM_MESSAGE_TYPE.DeletedByFriend,
};
const GROUP_HINTS: Readonly<Record<number, number>> = {
  1203: CUSTOM_MESSAGE_TYPE.RemovedFromGroup,
  1204: CUSTOM_MESSAGE_TYPE.GroupDisbanded,
};

const WITH_FILE: readonly number[] = [
  CHAT_CONTENT_TYPES.picture,
  CHAT_CONTENT_TYPES.voice,
  CHAT_CONTENT_TYPES.video,
  CHAT_CONTENT_TYPES.file,
];
const hasFile = ({ contentType }: ImMessage) => WITH_FILE.includes(contentType);

// What is known of messages on their way

const inFlight = createInflightSet();
/**
 * An entry goes once its message is sent or has failed. After a pending outcome it stays, so
 * sendingSinceOf can still tell the time.
 */
const startedAt = new Map<string, number>();
/** oldest first */
const failureCodes = new Map<string, number>();

export const isBeingSent = inFlight.has;

export function noteSendingStart(clientMsgID: string): void {
  startedAt.set(clientMsgID, Date.now());
}

/** Since when a message counts as being sent. The time of an upload does not run, however long it takes. */
export function sendingSinceOf(message: ImMessage): number | undefined {
  const { clientMsgID, createTime } = message;
  // The core takes up what an earlier page had begun to send.
  const isTakenUp = createTime < performance.timeOrigin;
  // Gives the present moment at each call, so the age that a caller computes for an upload stays
  // near zero.
  if (hasFile(message) && (isTakenUp || isBeingSent(clientMsgID))) return Date.now();
  // A text taken up from an earlier page counts from the load of this page, not from its older
  // createTime. One made on this page and never started gives undefined.
  return startedAt.get(clientMsgID) ?? (isTakenUp ? performance.timeOrigin : undefined);
}

export const failedAsTooLarge = (clientMsgID: string): boolean => failureCodes.get(clientMsgID) === TOO_LARGE;

/** The same file would be refused again. */
export const isRefusedFile = (clientMsgID: string): boolean =>
  REFUSED_FILE.includes(failureCodes.get(clientMsgID) ?? 0);

/** Why a message was not sent, as far as that is known. */
export function failureTextOf(clientMsgID: string): string | undefined {
  // A message without a remembered code is looked up under 0, and gives undefined if the table has
  // no text there.
  const errCode = failureCodes.get(clientMsgID);
  if (errCode === NO_CONNECTION) return tMobile(NETWORK_TEXT_KEY);
  const key = SERVER_ERROR_TEXT_KEYS[errCode ?? 0];
  return key && t(key);
}

function rememberFailure(clientMsgID: string, code: number): void {
  // Setting a key that a Map already has leaves it in its old place. Deleting it first moves a
  // repeated failure to the end, so it is not dropped as the oldest.
  failureCodes.delete(clientMsgID);
  failureCodes.set(clientMsgID, code);
  for (const oldest of failureCodes.keys()) {
    // With 201 entries the first key is deleted, the size is 200 and the next turn ends the loop.
    if (failureCodes.size <= FAILURE_CODES_MAX) break;
    failureCodes.delete(oldest);
  }
}

// Local copies

export async function findLocalMessage(conversationID: string, clientMsgID: string): Promise<ImMessage | undefined> {
  try {
    // The await keeps a rejection inside this try; a bare return would hand it to the caller.
    return await readStoredMessage(conversationID, clientMsgID);
  } catch (error) {
    diagLog(`messages: 点查本地消息失败 ${clientMsgID.slice(-6)} ${describeError(error)}`, 'warn');
    // To callers a failed read looks the same as a message that is not stored.
    return undefined;
  }
}

/** Lists a message at once, where its chat is open. */
export const echoMessage = (conversationID: string, message: ImMessage): void =>
  pushStoredMessage(message, (openID) => openID === conversationID);

function releaseLocalUrls({ pictureElem, videoElem, soundElem, fileElem }: ImMessage): void {
  const urls = [
    pictureElem?.sourcePicture.url,
    videoElem?.videoUrl,
    videoElem?.snapshotUrl,
    soundElem?.sourceUrl,
    fileElem?.sourceUrl,
  ];
  // Only object URLs made in the browser can be revoked; server addresses and absent elements drop
  // out here.
  const local = urls.filter((url) => url?.startsWith('blob:'));
  if (local.length === 0) return;
  setTimeout(() => {
    for (const url of local) URL.revokeObjectURL(url ?? '');
  }, LOCAL_URL_KEPT_MS);
}

/** Writes into the chat why nothing more can be sent to it; the hint never leaves this device. */
async function insertLocalHint({ conversationID, userID = '', groupID = '' }: SendTarget, code: number): Promise<void> {
  // The group table is used whenever a groupID is set. Code 1204 gives a hint in a group, but
  // finds nothing in a chat with one person.
  const customType = (groupID ? GROUP_HINTS : PERSON_HINTS)[code];
  if (customType === undefined) return;
  try {
    const data = JSON.stringify({ customType, data: {} });
    const built = await IMSDK.createCustomMessage({ data, extension: '', description: '' });
    const message: ImMessage = { ...built.data, status: MESSAGE_STATUS.sent, isRead: true };
    // Shown before it is stored, so the hint appears in an open chat even if the insert below
    // fails.
    echoMessage(conversationID, message);
    const sendID = selfUserID();
    if (groupID) await IMSDK.insertGroupMessageToLocalStorage({ message, groupID, sendID });
    else await IMSDK.insertSingleMessageToLocalStorage({ message, recvID: userID, sendID });
  } catch (error) {
    diagLog(
      `messages: 本地提示 ${customType} 写入失败 conv=${conversationID.slice(-6)} ${describeError(error)}`,
      'warn',
    );
  }
}

// Sending

async function settleAlreadySending({ conversationID }: SendTarget, message: ImMessage): Promise<SendOutcome> {
  const { clientMsgID } = message;
  // The core's refusal does not say how the first attempt went, so the stored copy decides.
  // Anything but a stored "sent", a failed read included, counts as still on its way.
  const stored = await findLocalMessage(conversationID, clientMsgID);
  if (stored?.status === MESSAGE_STATUS.sent) {
    updateStoredMessage(stored);
    return { clientMsgID, status: 'sent' };
  }
  updateStoredMessage({ ...message, status: MESSAGE_STATUS.sending });
  return { clientMsgID, status: 'pending' };
}

function settleFailure(target: SendTarget, message: ImMessage, error: unknown): SendOutcome {
  const { clientMsgID, contentType } = message;
  const { conversationID, userID, groupID } = target;
  const errCode = readErrCode(error);
  updateStoredMessage({ ...message, status: MESSAGE_STATUS.failed });
  diagLog(`messages: 发送失败 ${clientMsgID.slice(-6)} type=${contentType} code=${errCode ?? '-'}`, 'warn');
  // Without a code there is no hint, and nothing new is remembered for failureTextOf.
  if (errCode !== undefined) {
    rememberFailure(clientMsgID, errCode);
    // Not awaited: the outcome does not wait for the hint, which logs its own write errors.
    void insertLocalHint(target, errCode);
    if (errCode === NOT_FRIENDS && userID && !groupID)
      emitDraftEvent('FRIEND_GATE_BLOCKED', { conversationID, userID });
  }
  return { clientMsgID, status: 'failed', errCode };
}

async function send(target: SendTarget, message: ImMessage): Promise<SendOutcome> {
  const { conversationID, userID = '', groupID = '' } = target;
  const { clientMsgID } = message;
  try {
    const { data: sent } = await IMSDK.sendMessage({ recvID: groupID ? '' : userID, groupID, message });
    // A retry that succeeds drops the code of the earlier failure.
    failureCodes.delete(clientMsgID);
    updateStoredMessage(sent);
    // Takes the message that was passed in, as that is the one holding the local URLs, not the
    // core's answer.
    releaseLocalUrls(message);
    // Written as a negation so that a missing seq is resolved too, not just zero; `undefined <= 0`
    // would be false.
    if (!(sent.seq > 0)) void resolveMessageSeq(conversationID, sent);
    return { clientMsgID, status: 'sent' };
  } catch (error) {
    // This code means that an earlier attempt is under way, so the message must not be marked as
    // failed.
    if (readErrCode(error) === ALREADY_SENDING) return settleAlreadySending(target, message);
    return settleFailure(target, message, error);
  }
}

/** Sends a built message and keeps the chat's copy in step. Never fails: the outcome tells. */
export async function sendPrepared(target: SendTarget, message: ImMessage): Promise<SendOutcome> {
  const { clientMsgID } = message;
  // A second call for the same ID stops here. It neither sends again nor resets the start time of
  // the first.
  if (!inFlight.begin(clientMsgID)) return { clientMsgID, status: 'pending' };
  noteSendingStart(clientMsgID);
  // Only messages with a file hold back a reload while they are being sent.
  const releaseReload = hasFile(message) ? holdReload() : undefined;
  try {
    const outcome = await send(target, message);
    if (outcome.status !== 'pending') startedAt.delete(clientMsgID);
    return outcome;
  } finally {
    // Runs on every way out; an ID left in the set would turn each later attempt into "pending".
    inFlight.end(clientMsgID);
    releaseReload?.();
  }
}
