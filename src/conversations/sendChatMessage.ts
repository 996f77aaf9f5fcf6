import { isPageExitError } from '@/api/toast';
import { createLanes } from '@/base/lane';
import { raceWithDefault } from '@/base/timers';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { isMessageCreateFailed } from '@/im/guardCreateMessage';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { addLocalFailedPlaceholder, forgetLocalFailedPlaceholder, setLocalFailedRebuild } from '@/messages/localFailed';
import { removeStoredMessage } from '@/messages/useMessageStore';
import { holdReload } from '@/store/reloadHold';
import { useConnectionStore, whenSyncSettled } from '@/store/useConnectionStore';
import {
  buildLocalFailedMessage,
  createTextKindMessage,
  type SendTarget,
  type TextContent,
  type TextInput,
  textContentOf,
} from './buildMessages';
import { membersCalledIn } from './calledMembers';
import { createIdempotencyRegistry } from './idempotency';
import { createMediaMessages, ImagesTooLargeError, type MediaInput } from './mediaMessages';
import { resendChatMessage } from './messageChanges';
import { echoMessage, findLocalMessage, type SendOutcome, sendPrepared } from './sendPrepared';
import { type HeldMedia, holdMedia } from './unstoredMedia';
import { type HeldText, holdText, isTextWaiting } from './unstoredTexts';

export type SendInput = TextInput | MediaInput;

type SendResult =
  | {
      ok: true;
      /** in the order in which they are sent */
      messages: ImMessage[];
      /** how each of them went, once all have been tried */
      settled: Promise<SendOutcome[]>;
    }
  | { ok: false; reason: 'noConversation' | 'empty' | 'duplicate' }
  | { ok: false; reason: 'tooLarge'; tooLargeCount: number }
  /** `restoreText` goes back into the input; a failed message stands in the chat for the text */
  | { ok: false; reason: 'createFailed'; restoreText?: string };

/** A start that does not come to its end holds up nothing for longer. */
const WAITS_FOR_EARLIER_MS = 20_000;

const idempotency = createIdempotencyRegistry();

const isEmpty = (input: SendInput) =>
  (input.kind === 'text' && input.text.trim() === '') || (input.kind === 'image' && input.files.length === 0);

const areAllSent = (outcomes: readonly SendOutcome[]) =>
  outcomes.length > 0 && outcomes.every(({ status }) => status !== 'failed');

/** Sends a text that outlives the page, and the core's database too: that may not answer the next page. */
export async function sendHeld(target: SendTarget, message: ImMessage, held: HeldText): Promise<SendOutcome> {
  const outcome = await sendPrepared(target, message);
  // A page that goes away counts what it was sending as failed: the next one has to see to it.
  const { conversationID } = target;
  if (outcome.status === 'sent' || (await findLocalMessage(conversationID, message.clientMsgID))) held.release();
  return outcome;
}

/** Ends when the core has all that was written before it had started. */
let sendingEarlyTexts: Promise<unknown> = Promise.resolve();

/** Sends what waits for the core once that has started, in the order of the calls. */
export function sendInOrderAfterStart<T>(send: () => Promise<T>): Promise<T> {
  const sending = sendingEarlyTexts.then(whenSyncSettled).then(send);
  sendingEarlyTexts = sending.catch(() => {});
  return sending;
}

const leaveInOrder = createLanes();

/** Resolves when the core has what was written before in this chat. */
function whenItsTurn(conversationID: string): Promise<unknown> {
  // The time of each runs from here on, not from the turn of the one before it.
  const earlier = isTextWaiting(conversationID)
    ? raceWithDefault(sendingEarlyTexts, WAITS_FOR_EARLIER_MS, undefined)
    : undefined;
  return leaveInOrder(conversationID, () => earlier);
}

/** A chat that is opened before its turn comes does not find it in the core. */
function listUntilSent(conversationID: string, message: ImMessage): void {
  echoMessage(conversationID, message);
  addLocalFailedPlaceholder(conversationID, message);
}

/** Sends what was listed until its turn came. */
async function unlessDeleted({ clientMsgID }: ImMessage, send: () => Promise<SendOutcome>): Promise<SendOutcome> {
  return forgetLocalFailedPlaceholder(clientMsgID) ? send() : { clientMsgID, status: 'failed' };
}

/**
 * Shows a text that could not be built as a failed message, which a tap builds and sends.
 * When the core has only not started yet, it is on its way and goes out by itself.
 */
function placeUnbuiltText(target: SendTarget, content: TextContent, held: HeldText, error: unknown): SendResult {
  const { conversationID } = target;
  const isBroken = isMessageCreateFailed(error);
  const isEarly = !isBroken && !useConnectionStore.getState().firstSyncSettled;
  const placeholder = buildLocalFailedMessage(content, target);
  if (isEarly) placeholder.status = MESSAGE_STATUS.sending;
  const { clientMsgID } = placeholder;
  const cause = isBroken ? 'guard' : describeError(error);
  diagLog(
    `messages: text not built, shown as ${isEarly ? 'sending' : 'failed'} ${clientMsgID} create=${cause}`,
    'warn',
  );
  addLocalFailedPlaceholder(conversationID, placeholder);
  echoMessage(conversationID, placeholder);
  setLocalFailedRebuild(clientMsgID, async () => {
    const message = held.builtAs(await createTextKindMessage(content));
    forgetLocalFailedPlaceholder(clientMsgID);
    removeStoredMessage(clientMsgID);
    echoMessage(conversationID, message);
    // The next text only waits until the core has this one, not for the answer.
    void sendHeld(target, message, held);
  });
  if (!isEarly) {
    held.release();
    return { ok: false, reason: 'createFailed', restoreText: content.text };
  }
  held.standsAs(clientMsgID);
  const settled = sendInOrderAfterStart(() => resendChatMessage(target, placeholder));
  return { ok: true, messages: [placeholder], settled: settled.then((outcome) => [outcome]) };
}

/** Some texts wait for the names of a group: none may overtake another. */
const readInOrder = createLanes();

const readContent = (input: TextInput, { conversationID, groupID }: SendTarget): Promise<TextContent> =>
  readInOrder(conversationID, async () => {
    const { text, atUsers = [], quote } = input;
    if (!groupID || quote) return textContentOf(input, false);
    return textContentOf({ ...input, atUsers: [...atUsers, ...(await membersCalledIn(text, groupID, atUsers))] }, true);
  });

/** What an earlier page has `left` goes at once: all that is written now waits for it. */
export async function sendText(target: SendTarget, input: TextInput, left?: HeldText): Promise<SendResult> {
  const { conversationID } = target;
  const held = left ?? holdText(target, input);
  const content = await readContent(input, target);
  try {
    const message = held.builtAs(await createTextKindMessage(content));
    listUntilSent(conversationID, message);
    const send = () => unlessDeleted(message, () => sendHeld(target, message, held));
    const sending = left ? send() : whenItsTurn(conversationID).then(send);
    return { ok: true, messages: [message], settled: sending.then((outcome) => [outcome]) };
  } catch (error) {
    // The next page sends it.
    if (isPageExitError(error)) return { ok: true, messages: [], settled: new Promise(() => {}) };
    return placeUnbuiltText(target, content, held, error);
  }
}

/**
 * Hands them to the core all at once in their turn, so that none goes with the page: it sends them one after the other.
 */
export function sendHeldMedia(
  target: SendTarget,
  messages: readonly ImMessage[],
  held: HeldMedia,
): { settled: Promise<SendOutcome[]>; released: Promise<void> } {
  const { conversationID } = target;
  for (const message of messages) listUntilSent(conversationID, message);
  const turn = whenItsTurn(conversationID);
  const send = (message: ImMessage) => unlessDeleted(message, () => sendPrepared(target, message));
  const settled = turn.then(() => Promise.all(messages.map(send)));
  // Held from now on; while they are being sent they do it themselves.
  void turn.then(holdReload());
  const release = async () => {
    await turn;
    const stored = await Promise.all(messages.map(({ clientMsgID }) => findLocalMessage(conversationID, clientMsgID)));
    // A page that goes away counts what it was sending as failed: the next one has to see to it.
    if (stored.every(Boolean) || areAllSent(await settled)) await held.release();
  };
  return { settled, released: release() };
}

async function sendMedia(target: SendTarget, input: MediaInput): Promise<SendResult> {
  // A reload would begin anew with what is still being made ready.
  const releaseReload = holdReload();
  const held = holdMedia(target, input);
  try {
    const messages = await createMediaMessages(input);
    held.builtAs(messages);
    return { ok: true, messages, settled: sendHeldMedia(target, messages, held).settled };
  } catch (error) {
    if (isPageExitError(error)) return { ok: true, messages: [], settled: new Promise(() => {}) };
    void held.release();
    if (error instanceof ImagesTooLargeError) return { ok: false, reason: 'tooLarge', tooLargeCount: error.count };
    diagLog(`messages: 建媒体消息失败 kind=${input.kind} ${describeError(error)}`, 'warn');
    return { ok: false, reason: 'createFailed' };
  } finally {
    releaseReload();
  }
}

/**
 * The one way into a conversation: builds what the person wants to send, shows it at once and sends it.
 * Resolves when it is shown. Never fails: a refusal is a result.
 */
export async function sendChatMessage(
  target: SendTarget,
  input: SendInput,
  { idempotencyKey }: { idempotencyKey?: string } = {},
): Promise<SendResult> {
  const { conversationID, userID, groupID } = target;
  if (!conversationID || !(userID || groupID)) return { ok: false, reason: 'noConversation' };
  if (isEmpty(input)) return { ok: false, reason: 'empty' };
  const key = idempotencyKey && `${conversationID}:${idempotencyKey}`;
  if (key && !idempotency.begin(key)) return { ok: false, reason: 'duplicate' };

  const result = await (input.kind === 'text' ? sendText(target, input) : sendMedia(target, input));
  if (!key) return result;
  if (!result.ok) {
    idempotency.fail(key);
    return result;
  }
  const settled = result.settled.then((outcomes) => {
    idempotency[areAllSent(outcomes) ? 'succeed' : 'fail'](key);
    return outcomes;
  });
  return { ...result, settled };
}
