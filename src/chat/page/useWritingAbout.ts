import { useCallback, useState } from 'react';
import { draftTextOf } from '@/conversations/draftSaver';
import type { ImMessage } from '@/im/types';
import { isDeletedMessage } from '@/messages/messageOrder';
import { useMessageStore } from '@/messages/useMessageStore';

/** The message that is being answered or changed: one at a time. */
interface WritingAbout {
  replyTo?: ImMessage;
  editing?: ImMessage;
}

export const ABOUT_NOTHING: WritingAbout = {};

/** What the unsent text of each chat answers. */
const answered = new Map<string, ImMessage>();

function answeredByDraft(conversationID: string): WritingAbout {
  if (!draftTextOf(conversationID)) answered.delete(conversationID);
  const replyTo = answered.get(conversationID);
  return replyTo ? { replyTo } : ABOUT_NOTHING;
}

/** Ends when the message is deleted: its text must not go out again as a quote. */
export function useWritingAbout(conversationID: string) {
  const [about, setAbout] = useState(() => answeredByDraft(conversationID));
  const message = about.editing ?? about.replyTo;
  const isDeleted = useMessageStore(() => message !== undefined && isDeletedMessage(message.clientMsgID));
  if (isDeleted) setAbout(ABOUT_NOTHING);
  const write = useCallback(
    (next: WritingAbout) => {
      if (next.replyTo) answered.set(conversationID, next.replyTo);
      else answered.delete(conversationID);
      setAbout(next);
    },
    [conversationID],
  );
  return [about, write] as const;
}
