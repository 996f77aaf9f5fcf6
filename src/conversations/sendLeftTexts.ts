import { emitDraftEvent } from '@/im/appEvents';
import { useConnectionStore } from '@/store/useConnectionStore';
import { addMentions, noteReply } from './draftContext';
import { draftTextOf, flushAllDrafts, saveDraft } from './draftSaver';
import { findLeftMessages } from './findLeftMessages';
import { sendHeld, sendInOrderAfterStart, sendText } from './sendChatMessage';
import { echoMessage, findLocalMessage } from './sendPrepared';
import { forgetLeftText, holdLeftText, isStillLeft, keepLeftText, leftTexts, type UnstoredText } from './unstoredTexts';

/** As long as the IM core sends by itself what a page has left on its way. */
const SEND_WITHIN_MS = 5 * 60_000;

/** Hours later they may no longer be true: the person sends them, or does not. They stand above what was typed since. */
function giveBack(conversationID: string, texts: UnstoredText[]): void {
  const typed = draftTextOf(conversationID);
  const text = [...texts.map(({ input }) => input.text), typed].filter(Boolean).join('\n');
  const [{ quote } = {}, ...others] = texts.map(({ input }) => input);
  if (quote && others.length === 0 && !typed) noteReply(conversationID, quote);
  for (const { input } of texts) addMentions(conversationID, input.atUsers ?? []);
  saveDraft(conversationID, text);
  void flushAllDrafts();
  emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text });
}

/** Gives whether the text is taken care of. */
async function sendLeft(left: UnstoredText): Promise<boolean> {
  const { target, input, message, sentAt } = left;
  const { conversationID } = target;
  const isRecent = Date.now() - sentAt < SEND_WITHIN_MS;
  if (message) {
    const { clientMsgID, createTime } = message;
    // A recent one that the server has is sent as the same message once more.
    const stored = isRecent
      ? await findLocalMessage(conversationID, clientMsgID)
      : (await findLeftMessages(conversationID, [clientMsgID], createTime))[0];
    // The core has sent it, or shows that it could not.
    if (stored) {
      forgetLeftText(left);
      return true;
    }
  }
  if (!isRecent) return false;
  const held = holdLeftText(left);
  if (!message) {
    const { ok } = await sendText(target, input, held);
    if (!ok) keepLeftText(left);
    return ok;
  }
  echoMessage(conversationID, message);
  void sendHeld(target, message, held);
  return true;
}

async function sendAll(): Promise<void> {
  if (useConnectionStore.getState().state === 'sessionInvalid') return;
  const unsent = new Map<string, UnstoredText[]>();
  for (const left of await leftTexts()) {
    const { conversationID } = left.target;
    if (!(await sendLeft(left))) unsent.set(conversationID, [...(unsent.get(conversationID) ?? []), left]);
  }
  for (const [conversationID, texts] of unsent) {
    const left = texts.filter(isStillLeft);
    if (left.length === 0) continue;
    giveBack(conversationID, left);
    left.forEach(forgetLeftText);
  }
}

/** Sends the texts that the end of an earlier page has caught on their way to the IM core, before all that is written now. */
export const sendLeftTexts = (): Promise<void> => sendInOrderAfterStart(sendAll);
