/*
 * Tells the other side of a one-to-one chat when somebody starts and stops typing, and reads
 * whether they are typing themselves. The reporter keeps one announced conversation, the time of
 * its last notice and an idle timer; reportTyping feeds it after checking the kind of chat.
 */
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { findConversation, useKnownConversation } from '@/store/useConversationStore';
import { useTypingStore } from '@/store/useTypingStore';
import { conversationKind } from './conversationTexts';

const START_GAP_MS = 1000;
const IDLE_STOP_MS = 1000;

type SendTyping = (conversationID: string, isTyping: boolean) => void;

/** Tells the other person at most once a second that somebody types, and a second after the last key that it is over. */
export function createTypingReporter(send: SendTyping) {
  /** the conversation that shows "typing" to the other side */
  let announced = '';
  // Makes the first key of a conversation pass the gap check, whatever the clock says.
  let announcedAt = Number.NEGATIVE_INFINITY;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;

  function stop(): void {
    clearTimeout(idleTimer);
    if (!announced) return;
    const conversationID = announced;
    announced = '';
    announcedAt = Number.NEGATIVE_INFINITY;
    send(conversationID, false);
  }

  return {
    report(conversationID: string, isTyping: boolean): void {
      if (!conversationID) return;
      if (!isTyping) {
        // A stop for a conversation that is not announced is dropped, so the other side gets no
        // stop without a start.
        if (announced === conversationID) stop();
        return;
      }
      if (announced !== conversationID) stop();
      // Strictly more than the gap: a key exactly 1000 ms after the last notice sends nothing.
      if (Date.now() - announcedAt > START_GAP_MS) {
        announced = conversationID;
        announcedAt = Date.now();
        send(conversationID, true);
      }
      // Runs for keys that sent no notice too, so the stop counts from the last key.
      clearTimeout(idleTimer);
      idleTimer = setTimeout(stop, IDLE_STOP_MS);
    },
  };
}

const reporter = createTypingReporter((conversationID, focus) => {
  diagLog(`typing send ${focus ? 'start' : 'stop'} ${conversationID.slice(-6)}`);
  IMSDK.changeInputStates({ conversationID, focus }).catch((error) =>
    diagLog(`typing send failed: ${describeError(error)}`, 'warn'),
  );
});

export function reportTyping(conversationID: string, isTyping: boolean): void {
  // A stop needs no lookup: it gets through even if the conversation is no longer known, and the
  // reporter ignores it if nothing was announced.
  const conversation = isTyping ? findConversation(conversationID) : undefined;
  if (!isTyping || (conversation && conversationKind(conversation) === 'single')) {
    reporter.report(conversationID, isTyping);
  }
}

/** Whether the other person is typing. */
export function useTypingIndicator(conversationID: string): boolean {
  const isTyping = useTypingStore(({ typingMap }) => conversationID in typingMap);
  const conversation = useKnownConversation(conversationID);
  return isTyping && conversation !== undefined && conversationKind(conversation) === 'single';
}
