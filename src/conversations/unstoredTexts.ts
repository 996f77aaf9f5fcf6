import { getUserID } from '@/api/credentials';
import { randomUuid } from '@/base/ids';
import { isRecord } from '@/base/records';
import { readLocalList, removeLocal, writeLocal } from '@/base/storage';
import type { ImMessage } from '@/im/types';
import type { SendTarget, TextInput } from './buildMessages';

/** A text that was sent and that the IM core has not written down yet: it would go with the page. */
export interface UnstoredText {
  id: string;
  /** the page that it was written on */
  pageID: string;
  sentAt: number;
  target: SendTarget;
  input: TextInput;
  /** as the core has built it; sent again it stays one message */
  message?: ImMessage;
}

export interface HeldText {
  builtAs(message: ImMessage): void;
  /** The core has it, or the person. */
  release(): void;
}

const PAGE_ID = randomUuid();

const storageKey = () => `vrel:unstoredtexts:${getUserID()}`;

const isUnstoredText = (value: unknown): value is UnstoredText => isRecord(value) && typeof value.id === 'string';
const readAll = () => readLocalList(storageKey()).filter(isUnstoredText);

/** Read anew for every change: other windows of the same person write here too. */
function replace(id: string, text?: UnstoredText): void {
  const others = readAll().filter((other) => other.id !== id);
  const texts = text ? [...others, text] : others;
  if (texts.length > 0) writeLocal(storageKey(), JSON.stringify(texts));
  else removeLocal(storageKey());
}

/** Keeps a text beyond the page until the core does. */
export function holdText(target: SendTarget, input: TextInput): HeldText {
  const text: UnstoredText = { id: randomUuid(), pageID: PAGE_ID, sentAt: Date.now(), target, input };
  replace(text.id, text);
  return {
    builtAs: (message) => replace(text.id, { ...text, message }),
    release: () => replace(text.id),
  };
}

/** What earlier pages have left, oldest first. */
export const leftTexts = (): UnstoredText[] => readAll().filter(({ pageID }) => pageID !== PAGE_ID);
export const forgetLeftText = ({ id }: UnstoredText): void => replace(id);
