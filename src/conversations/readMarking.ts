import { useEffect, useRef } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { forgetReadWatermark, readWatermark } from '@/diagnostics/readWatermark';
import { IMSDK } from '@/im/imsdk';
import { CHAT_CONTENT_TYPES, FIRST_NOTICE_TYPE, type ImMessage } from '@/im/types';
import type { UnreadFacts } from '@/messages/unreadDivider';
import { useMessageStore } from '@/messages/useMessageStore';
import { onVoicePlayed } from '@/messages/voiceWaveform';
import { updateConversationNotification } from '@/notifications/conversationNotifications';
import { forgetUnreadMark } from '@/store/unreadMarks';
import { findConversation, useConversationStore, useKnownConversation } from '@/store/useConversationStore';
import { useSelfUserID } from '@/store/useUserStore';
import { fetchHasReadSeq } from './firstUnread';

const isOpenAndVisible = (conversationID: string) =>
  useMessageStore.getState().activeConversationID === conversationID && !document.hidden;

/** Tells the server and the other person that the open chat has been read. Never fails. */
export async function markConversationRead(conversationID: string): Promise<void> {
  if (!conversationID) return;
  // The read position decides where the unread divider stands: it is read before the mark moves it.
  await readWatermark(conversationID, fetchHasReadSeq);
  if (!isOpenAndVisible(conversationID)) return;
  const conversation = findConversation(conversationID);
  if (conversation && conversation.unreadCount > 0) {
    forgetUnreadMark(conversationID);
    useConversationStore.getState().updateConversationList([{ ...conversation, unreadCount: 0 }], 'push');
  }
  try {
    await IMSDK.markConversationMessageAsRead(conversationID);
    await updateConversationNotification(conversationID);
  } catch (error) {
    diagLog(`messages: 标已读失败 conv=${conversationID.slice(-6)} ${describeError(error)}`, 'warn');
  }
}

/** Voice stays unheard until it is played, and notices count as nobody's message. */
const asksForReading = ({ isRead, sendID, contentType = 0 }: ImMessage, selfID: string) =>
  !isRead &&
  Boolean(sendID) &&
  sendID !== selfID &&
  contentType !== CHAT_CONTENT_TYPES.voice &&
  contentType < FIRST_NOTICE_TYPE;

/** Opening a chat reads it; while it is open, only a message that was seen does. */
const shouldMarkRead = (chat: {
  isWatched: boolean;
  isEntry: boolean;
  unreadCount: number;
  /** the chats list says that one was named, or that there is a new announcement */
  isCalled: boolean;
  selfID: string;
  items: readonly ImMessage[];
}): boolean =>
  chat.isWatched &&
  (chat.unreadCount > 0
    ? chat.isEntry || chat.items.some((message) => asksForReading(message, chat.selfID))
    : chat.isCalled);

interface ReadChat {
  active: boolean;
  visible: boolean;
  items: readonly ImMessage[];
  markUnread(unread: UnreadFacts): void;
}

/** Marks a chat as read while the person looks at it. */
export function useReadMarking(conversationID: string, { active, visible, items, markUnread }: ReadChat): void {
  const isWatched = active && visible;
  const selfID = useSelfUserID();
  const { unreadCount = 0, groupAtType = 0 } = useKnownConversation(conversationID) ?? {};

  const lastLook = useRef({ conversationID: '', isWatched: false });
  useEffect(() => {
    const previous = lastLook.current;
    lastLook.current = { conversationID, isWatched };
    if (previous.conversationID !== conversationID || previous.isWatched === isWatched) return;
    if (!isWatched) forgetReadWatermark(conversationID);
    else if (unreadCount > 0) {
      // Whoever comes back finds the line above what has arrived meanwhile.
      void readWatermark(conversationID, fetchHasReadSeq).then((readSeq) =>
        markUnread({ readSeq, count: unreadCount }),
      );
    }
  }, [conversationID, isWatched, unreadCount, markUnread]);

  const enteredID = useRef('');
  const isEntry = enteredID.current !== conversationID;
  const isDue = shouldMarkRead({ isWatched, isEntry, unreadCount, isCalled: groupAtType !== 0, selfID, items });
  // biome-ignore lint/correctness/useExhaustiveDependencies: every message that arrives is a reason to mark again
  useEffect(() => {
    if (isWatched) enteredID.current = conversationID;
    if (isDue) void markConversationRead(conversationID);
  }, [conversationID, isWatched, isDue, items.length]);

  // Voice that has arrived in the open chat is read once it is heard.
  useEffect(() => {
    if (!isWatched) return;
    return onVoicePlayed((heardID) => {
      const { hasReadSeq = 0 } = findConversation(conversationID) ?? {};
      const heard = items.find(({ clientMsgID }) => clientMsgID === heardID);
      // an old one says nothing about what has come since
      if (heard && heard.sendID !== selfID && heard.seq > hasReadSeq) void markConversationRead(conversationID);
    });
  }, [conversationID, isWatched, items, selfID]);
}
