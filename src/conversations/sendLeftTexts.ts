import { emitDraftEvent } from '@/im/appEvents';
import { useConnectionStore } from '@/store/useConnectionStore';
import { draftTextOf, flushAllDrafts, saveDraft } from './draftSaver';
import { sendChatMessage, sendHeld, sendInOrderAfterStart } from './sendChatMessage';
import { echoMessage } from './sendPrepared';
import { forgetLeftText, holdText, leftTexts, type UnstoredText } from './unstoredTexts';

/** As long as the IM core sends by itself what a page has left on its way. */
const SEND_WITHIN_MS = 5 * 60_000;

/** Hours later it may no longer be true: the person sends it, or does not. */
function giveBack({ target: { conversationID }, input }: UnstoredText): void {
  const text = [input.text, draftTextOf(conversationID)].filter(Boolean).join('\n');
  saveDraft(conversationID, text);
  void flushAllDrafts();
  emitDraftEvent('DRAFT_LEDGER_CHANGED', { conversationID, text });
}

async function sendAll(): Promise<void> {
  if (useConnectionStore.getState().state === 'sessionInvalid') return;
  for (const left of await leftTexts()) {
    const { target, input, message, sentAt } = left;
    if (Date.now() - sentAt > SEND_WITHIN_MS) giveBack(left);
    else if (message) {
      echoMessage(target.conversationID, message);
      void sendHeld(target, message, holdText(target, input));
    } else if (!(await sendChatMessage(target, input)).ok) giveBack(left);
    forgetLeftText(left);
  }
}

/** Sends the texts that the end of an earlier page has caught on their way to the IM core, before all that is written now. */
export const sendLeftTexts = (): Promise<void> => sendInOrderAfterStart(sendAll);
