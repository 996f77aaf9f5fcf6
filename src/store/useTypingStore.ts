import { create } from 'zustand';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';

const TYPING_SHOWN_MS = 5000;

interface TypingState {
  /** conversations that show "typing" */
  typingMap: Record<string, true>;
  isTyping(conversationID: string): boolean;
  signalTyping(conversationID: string): void;
  clearTyping(conversationID: string): void;
}

const timers = new Map<string, ReturnType<typeof setTimeout>>();

function stopTimer(conversationID: string): void {
  clearTimeout(timers.get(conversationID));
  timers.delete(conversationID);
}

export const useTypingStore = create<TypingState>()((set, get) => ({
  typingMap: {},
  isTyping: (id) => id !== '' && get().typingMap[id] === true,
  signalTyping: (id) => {
    if (!id) return;
    stopTimer(id);
    timers.set(
      id,
      setTimeout(() => get().clearTyping(id), TYPING_SHOWN_MS),
    );
    if (!get().typingMap[id]) set(({ typingMap }) => ({ typingMap: { ...typingMap, [id]: true } }));
  },
  clearTyping: (id) => {
    if (!id) return;
    stopTimer(id);
    if (get().typingMap[id]) set(({ typingMap: { [id]: _, ...typingMap } }) => ({ typingMap }));
  },
}));

export function isPeerTypingMessage(message: ImMessage, selfUserID: string): boolean {
  if (message.contentType !== CHAT_CONTENT_TYPES.typing || message.sessionType !== 1) return false;
  const sender = message.sendID?.trim();
  return Boolean(sender) && sender !== selfUserID;
}
