import { getUserID } from '@/api/credentials';
import { isRecord, parseRecord } from '@/base/records';
import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import { messageTextOf } from '@/chat/bubbles/RichText';
import type { ImMessage } from '@/im/types';

interface UnfinishedEdit {
  text: string;
  /** what the message said when it was begun */
  madeOf: string;
}

const KEPT_MAX = 20;
const storedKey = () => `vrel:unfinishededits:${getUserID()}` as const;

const isEdit = (value: unknown): value is UnfinishedEdit =>
  isRecord(value) && typeof value.text === 'string' && typeof value.madeOf === 'string';

/** Edits that were not stored, by message: left with the chat, or refused. They are there at the next try. */
const readEdits = () =>
  new Map(
    Object.entries(parseRecord(readLocal(storedKey())) ?? {}).filter((entry): entry is [string, UnfinishedEdit] =>
      isEdit(entry[1]),
    ),
  );

function writeEdits(edits: Map<string, UnfinishedEdit>): void {
  if (edits.size === 0) removeLocal(storedKey());
  else writeLocal(storedKey(), JSON.stringify(Object.fromEntries([...edits].slice(-KEPT_MAX))));
}

export function finishEdit({ clientMsgID }: ImMessage): void {
  const edits = readEdits();
  if (edits.delete(clientMsgID)) writeEdits(edits);
}

export const unfinishedEditOf = (clientMsgID: string): string | undefined => readEdits().get(clientMsgID)?.text;

/** False when the text is what the message says anyway: there is nothing to keep, or to send. */
export function keepEdit(message: ImMessage, text: string): boolean {
  const said = messageTextOf(message);
  const isChanged = text.trim() !== said.trim();
  if (!isChanged) {
    finishEdit(message);
    return false;
  }
  const edits = readEdits();
  const { madeOf } = edits.get(message.clientMsgID) ?? { madeOf: said };
  edits.delete(message.clientMsgID);
  writeEdits(edits.set(message.clientMsgID, { text, madeOf }));
  return true;
}

/** Somebody has changed the message since the edit was begun. */
export function isEditOvertaken(message: ImMessage): boolean {
  const edit = readEdits().get(message.clientMsgID);
  return edit !== undefined && edit.madeOf !== messageTextOf(message);
}
