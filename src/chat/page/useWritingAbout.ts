import { useCallback, useEffect, useState } from 'react';
import { noteReply, replyOfDraft } from '@/conversations/draftContext';
import { findLocalMessage } from '@/conversations/sendPrepared';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import { isDeletedMessage } from '@/messages/messageOrder';
import { useMessageStore } from '@/messages/useMessageStore';

/** The message that is being answered or changed: one at a time. */
interface WritingAbout {
  replyTo?: ImMessage;
  editing?: ImMessage;
}

export const ABOUT_NOTHING: WritingAbout = {};

/** Ends when the message is deleted: its text must not go out again as a quote. */
export function useWritingAbout(conversationID: string) {
  const [about, setAbout] = useState<WritingAbout>(() => {
    const replyTo = replyOfDraft(conversationID);
    return replyTo ? { replyTo } : ABOUT_NOTHING;
  });
  const message = about.editing ?? about.replyTo;
  const isDeleted = useMessageStore(() => message !== undefined && isDeletedMessage(message.clientMsgID));
  if (isDeleted) setAbout(ABOUT_NOTHING);
  const write = useCallback(
    (next: WritingAbout) => {
      noteReply(conversationID, next.replyTo);
      setAbout(next);
    },
    [conversationID],
  );

  const repliedID = about.replyTo?.clientMsgID;
  // It may have been deleted since the draft was left.
  useEffect(() => {
    let isAnswered = repliedID !== undefined;
    if (repliedID) {
      void findLocalMessage(conversationID, repliedID).then((stored) => {
        if (isAnswered && stored?.status === MESSAGE_STATUS.deleted) write(ABOUT_NOTHING);
      });
    }
    return () => {
      isAnswered = false;
    };
  }, [conversationID, repliedID, write]);
  return [about, write] as const;
}
