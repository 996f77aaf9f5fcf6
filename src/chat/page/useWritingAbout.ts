import { useState } from 'react';
import type { ImMessage } from '@/im/types';
import { isDeletedMessage } from '@/messages/messageOrder';
import { useMessageStore } from '@/messages/useMessageStore';

/** The message that is being answered or changed: one at a time. */
interface WritingAbout {
  replyTo?: ImMessage;
  editing?: ImMessage;
}

export const ABOUT_NOTHING: WritingAbout = {};

/** Ends when the message is deleted: its text must not go out again as a quote. */
export function useWritingAbout() {
  const [about, setAbout] = useState(ABOUT_NOTHING);
  const message = about.editing ?? about.replyTo;
  const isDeleted = useMessageStore(() => message !== undefined && isDeletedMessage(message.clientMsgID));
  if (isDeleted) setAbout(ABOUT_NOTHING);
  return [about, setAbout] as const;
}
