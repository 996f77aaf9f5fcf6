/** One chat drawn as bare lines: what its screen stands on, driven and read by the tests. */
import { type ReactNode, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { messageDeletePath } from '@/conversations/deleteMessages';
import { draftTextOf, saveDraft } from '@/conversations/draftSaver';
import { editChatMessage, resendChatMessage } from '@/conversations/messageChanges';
import { useReadMarking } from '@/conversations/readMarking';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { reportTyping, useTypingIndicator } from '@/conversations/typing';
import { type ChatSubject, useChatSubject } from '@/conversations/useChatSubject';
import { type ConversationMessages, useConversationMessages } from '@/conversations/useConversationMessages';
import '../../session/page/main';

/**
 * What a test reads back from an open chat: all that useConversationMessages returns, plus the
 * subject and the typing flag, as one snapshot.
 */
interface OpenChat extends ConversationMessages {
  subject: ChatSubject;
  isPeerTyping: boolean;
}

/**
 * Set by every render of Chat and not cleared by close(), so after closing it still holds the last
 * snapshot.
 */
let current: OpenChat | undefined;

function Chat({ conversationID }: { conversationID: string }) {
  // Follows the tab's real visibility, so hiding the page changes what useReadMarking is told
  // while `active` stays true.
  const [visible, setVisible] = useState(!document.hidden);
  useEffect(() => {
    const update = () => setVisible(!document.hidden);
    document.addEventListener('visibilitychange', update);
    return () => document.removeEventListener('visibilitychange', update);
  }, []);
  const messages = useConversationMessages(conversationID);
  const subject = useChatSubject(conversationID);
  const isPeerTyping = useTypingIndicator(conversationID);
  useReadMarking(conversationID, { active: true, visible, ...messages });
  // Assigned during render: a test that asks again after an update gets the newest values, while
  // an object it took earlier stays as it was.
  current = { ...messages, subject, isPeerTyping };
  return (
    <ol>
      {messages.items.map(({ clientMsgID, textElem }) => (
        <li key={clientMsgID}>{textElem?.content}</li>
      ))}
    </ol>
  );
}

const root = createRoot(document.getElementById('root') ?? document.body);

/** At once and with its effects, as after a tap. */
const show = (chat: ReactNode) => flushSync(() => root.render(chat));

const page = {
  // The key makes a different conversation mount a fresh Chat, with no hook state carried over.
  // Opening the same ID twice only renders it again; call close() in between for a new mount.
  open: (conversationID: string) => show(<Chat key={conversationID} conversationID={conversationID} />),
  close: () => show(null),
  current: () => current,
  sendChatMessage,
  resendChatMessage,
  editChatMessage,
  messageDeletePath,
  reportTyping,
  saveDraft,
  draftTextOf,
};
export type ChatPage = typeof page;

Object.assign(window, { chat: page });
