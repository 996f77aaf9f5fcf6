import { messageTextOf } from '@/chat/bubbles/RichText';
import type { ImMessage } from '@/im/types';

interface UnfinishedEdit {
  text: string;
  /** what the message said when it was begun */
  madeOf: string;
}

/** Edits that were not stored, by message: left with the chat, or refused. They are there at the next try. */
const edits = new Map<string, UnfinishedEdit>();

export const finishEdit = ({ clientMsgID }: ImMessage): void => void edits.delete(clientMsgID);
export const unfinishedEditOf = (clientMsgID: string): string | undefined => edits.get(clientMsgID)?.text;

/** False when the text is what the message says anyway: there is nothing to keep, or to send. */
export function keepEdit(message: ImMessage, text: string): boolean {
  const said = messageTextOf(message);
  const isChanged = text.trim() !== said.trim();
  if (isChanged) edits.set(message.clientMsgID, { madeOf: said, ...edits.get(message.clientMsgID), text });
  else finishEdit(message);
  return isChanged;
}

/** Somebody has changed the message since the edit was begun. */
export function isEditOvertaken(message: ImMessage): boolean {
  const edit = edits.get(message.clientMsgID);
  return edit !== undefined && edit.madeOf !== messageTextOf(message);
}
